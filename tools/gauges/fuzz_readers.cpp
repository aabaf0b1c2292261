/*
 * Throws damaged input at the program's readers and, for several of them, puts what they accept to
 * work, so that a bad value that slips past a reader shows in the code behind it. `fuzz_readers`
 * pairs each reader with good examples; `fuzz_input` takes one of these, or noise, and spoils it
 * in a few random steps. The round number seeds all the draws, so a round can be repeated as long
 * as the examples and the spoils stay the same. Being refused is an ordinary result, not a
 * failure.
 */
#include "fuzz_readers.h"

#include <algorithm>
#include <array>

#include "base/bytes.h"
#include "base/embedded.h"
#include "base/fatal.h"
#include "base/random.h"
#include "full_fight.h"
#include "fuzz_net.h"
#include "game/game_snapshot.h"
#include "game/snapshot_blocks.h"
#include "levels/levels_parse.h"
#include "levels/world.h"
#include "net/codec.h"
#include "rigs/anim.h"
#include "rigs/mesh.h"
#include "rigs/rig.h"
#include "world_queries.h"

namespace {

void demand(bool holds, std::string_view what) {
    if (!holds) fatal(what);
}

// What was accepted can be sent on, and its blocks can be read.
bool snapshot_try(const std::string& bytes) {
    const auto snapshot = snapshot_decode(bytes_of(bytes));
    if (!snapshot) return false;
    std::vector<uint8_t> again;
    snapshot_encode(*snapshot, again);
    demand(snapshot_decode(again).has_value(), "an accepted snapshot is refused when sent on");
    Game game;
    Reader ending(snapshot->ending_block), stats(snapshot->stats_block);
    // The ending is optional in a game, so it is given a value here for the reader to fill.
    ending_bytes(ending, game.ending.emplace());
    stats_bytes(stats, game.stats, game.run);
    Reader hazards(snapshot->world_block);
    hazards_bytes(hazards, game.level.storm, game.level.loads, game.level.meteors);
    return true;
}

// Questions about an accepted level have answers.
bool level_try(const std::string& text) {
    const auto level = level_parse(text, 0);
    if (!level) return false;
    for (const auto& [from, to] : world_lines(*level, 20))
        for (const WorldQuery& query : world_queries()) query.ask(*level, from, to);
    return true;
}

// An accepted rig can be posed.
bool rig_try(const std::string& text) {
    const auto rig = rig_read(text);
    if (!rig) return false;
    std::vector<Vec3> positions, normals;
    for (size_t i = 0; i < rig->clips.size(); ++i) {
        // Each clip is posed alone, two fifths of the way in: one of 2 seconds at 0.8. A rig
        // without clips is accepted unposed.
        const ClipLayer layer{.clip = i, .time = 0.4f * clip_length(rig->clips[i])};
        rig_skin_vertices(*rig, {&layer, 1}, {.body_yaw = 0.5f}, positions, normals);
    }
    return true;
}

// The reader has no separate sign of failure here, so a model without faces counts as refused.
bool model_try(const std::string& text) {
    return !model_read(text).faces.empty();
}

std::vector<std::string> snapshot_examples() {
    std::vector<std::string> examples;
    Game game = full_fight_new();
    std::vector<uint8_t> bytes;
    // Eight moments of one fight, after 50, 100 and so on up to 400 ticks.
    for (int i = 0; i < 8; ++i) {
        for (int tick = 0; tick < 50; ++tick) full_fight_step(game);
        snapshot_encode(snapshot_build(game), bytes);
        examples.emplace_back(bytes.begin(), bytes.end());
    }
    return examples;
}

// Short ones, so that many rounds fit into a second.
std::vector<std::string> text_examples(std::string_view family) {
    constexpr size_t LONGEST = 16000;
    std::vector<std::string> examples;
    for (const EmbeddedFile& file : embedded_files(family))
        if (file.bytes.size() < LONGEST) examples.emplace_back(file.bytes);
    return examples;
}

// --- Spoiling ---

struct Spoiler {
    std::string& bytes;
    uint64_t state;

    // A limit of 0 gives 0, so that empty bytes cause no division by zero.
    size_t below(size_t limit) { return limit == 0 ? 0 : splitmix_draw(state) % limit; }
    size_t place() { return below(bytes.size()); }
    // Drawn twice to favour short pieces: the inner draw sets a bound from 1 to 60, the outer one
    // stays below it. The result is 0 to 59.
    size_t length() { return below(1 + below(60)); }
};

void byte_change(Spoiler& in) {
    if (!in.bytes.empty()) in.bytes[in.place()] = char(in.below(256));
}
// The place is inside the bytes, or 0 when they are empty, which `erase` and `substr` both accept.
// A length that reaches past the end is cut short by them.
void piece_remove(Spoiler& in) {
    in.bytes.erase(in.place(), in.length());
}
void piece_repeat(Spoiler& in) {
    const std::string piece = in.bytes.substr(in.place(), in.length());
    in.bytes.insert(in.place(), piece);
}
// The place is below the size, so at least one byte goes unless there are none: of 10 bytes, 0 to
// 9 remain.
void end_cut(Spoiler& in) {
    in.bytes.resize(in.place());
}

// In place of what stands between two blanks.
void number_change(Spoiler& in) {
    constexpr auto NUMBERS = std::to_array<std::string_view>(
        {"0", "-1", "1", "63", "64", "255", "65536", "-2147483648", "4294967296", "1e38", "-1e-40",
         "1e999", "nan", "-", "0.5", "99999999999999999999", "\xD0\x96"});
    const size_t blank = in.bytes.find(' ', in.place());
    if (blank == std::string::npos) return;
    // In "lamp 12 40" with the blank at 4, the end is 7 and "12" is replaced. Without a further
    // separator the end is that of the text.
    const size_t end = std::min(in.bytes.find_first_of(" \n,", blank + 1), in.bytes.size());
    in.bytes.replace(blank + 1, end - blank - 1, NUMBERS[in.below(NUMBERS.size())]);
}

// What stands here twice is drawn twice as often: 2 times in 7. A new entry or another order
// changes what every spoiled round yields.
constexpr auto SPOILS = std::to_array<void (*)(Spoiler&)>(
    {byte_change, byte_change, piece_remove, piece_repeat, number_change, number_change, end_cut});

}  // namespace

std::vector<FuzzReader> fuzz_readers() {
    return {
        {"host",     host_examples(),         host_try    },
        {"guest",    guest_examples(),        guest_try   },
        {"snapshot", snapshot_examples(),     snapshot_try},
        {"level",    text_examples("levels"), level_try   },
        {"rig",      text_examples("rigs"),   rig_try     },
        {"model",    text_examples("models"), model_try   },
    };
}

std::string fuzz_input(const FuzzReader& reader, uint64_t round) {
    std::string bytes;
    Spoiler in{bytes, round};
    // About one round in 50 is pure noise of 0 to 2999 bytes.
    if (in.below(50) == 0) {
        bytes.resize(in.below(3000));
        for (char& byte : bytes) byte = char(in.below(256));
        return bytes;
    }
    // The reader needs at least one example, as index 0 is used even for an empty list.
    bytes = reader.examples[in.below(reader.examples.size())];
    for (size_t left = 1 + in.below(6); left > 0; --left) SPOILS[in.below(SPOILS.size())](in);
    return bytes;
}
