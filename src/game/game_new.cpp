/*
 * Builds a game that is ready for its first tick: it seeds the random numbers, scatters the stars,
 * links the shared content and lets sector_restart set up the sector last.
 */
#include <array>
#include <cmath>

#include "base/numbers.h"
#include "base/random.h"
#include "base/trig.h"
#include "game/game.h"
#include "game/sectors.h"
#include "game/settings.h"

namespace {

constexpr size_t STARS = 420;
constexpr auto STAR_COLOURS =
    std::to_array<uint32_t>({0xE8E8F4, 0xE8E8F4, 0x96B4FF, 0xFFCD96, 0x788296});

// Evenly over the sphere. The draws go on from here to the game's own.
std::vector<SkyStar> stars_new(uint32_t& rng) {
    std::vector<SkyStar> stars;
    for (size_t i = 0; i < STARS; ++i) {
        // An even draw of the height gives even areas on a sphere. A height of 0.6 leaves a radius
        // of 0.8, so the direction has length 1.
        const float y = 2 * random_unit(rng) - 1;
        const float angle = random_unit(rng) * TAU;
        const float radius = std::sqrt(1 - y * y);
        stars.push_back({
            {cosine(angle) * radius, y, sine(angle) * radius},
            STAR_COLOURS[i % STAR_COLOURS.size()]
        });
    }
    return stars;
}

}  // namespace

Game game_new(uint8_t local_id) {
    Game game;
    // Never 0, at which xorshift would stay: the id changes only the lowest byte.
    game.rng = uint32_t(local_id | 1) ^ 0xD00BEE;
    game.stars = stars_new(game.rng);
    game.models = models_shared();
    game.rigs = rigs_shared();
    game.particles.reserve(MAX_PARTICLES);
    game.predict.enabled = GAME_SWITCHES.predict;
    game.predict.log = GAME_SWITCHES.predict_log;
    game.local_id = local_id;
    sector_restart(game);
    return game;
}
