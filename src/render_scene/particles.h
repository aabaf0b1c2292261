#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "game/game.h"
#include "game/kit_clips.h"
#include "gfx/view.h"
#include "render_scene/fx_particle.h"

// Sparks, smoke, fire and marks of the picture. They follow what happens in the game and change
// nothing there.

constexpr size_t MAX_FX = 700;

struct FxState {
    std::vector<FxParticle> particles{};  // oldest first
    std::vector<uint16_t> seen{};         // events that have had their effect, by number
    float clock = 0;
    uint64_t sector = 0;  // the entry of the last frame
    uint32_t rng = 0;

    // The last frame, to notice what is new.
    struct Shot {
        ProjectileType type{};
        Vec3 pos{};
    };
    struct Weapon {
        uint8_t marine = 0;
        bool fires = false;
        float time = 0;
    };
    struct Arrival {
        uint8_t marine = 0;
        float time = 0;
    };
    std::vector<Shot> shots{};
    std::vector<Weapon> weapons{};
    std::vector<Arrival> arrivals{};
    KitClipCache clips{};
    std::vector<ClipEvent> clip_events{};
};

// Once a frame: moves the particles, drops those that are over, and adds what has happened since.
void fx_step(FxState& state, const Game& game, std::span<const MarineAimRay> aim_rays = {});

// --- Dust under heavy feet

struct DustRequest {
    Vec3 point{};
    float strength = 0;  // 0.5 to 5
    float light = 0;     // how far the ground is open to the sky, 0 to 1
};

// 1 under the open sky, less indoors.
float sky_exposure_at(const Level& level, Vec2 at);

// Evenly round a place, the first one at the angle `turn`.
void dust_circle(std::vector<DustRequest>& out, const Level& level, Vec2 centre, float radius,
                 int count, float strength, float turn);

void fx_dust(FxState& state, const DustRequest& request);

// --- For its sections, each in a file of its own. `seconds` since the last frame.

void fx_events(FxState& state, const Game& game);
void fx_mark(FxState& state, const Level& level, const GameEvent& event);
void fx_shots(FxState& state, const Game& game, std::span<const MarineAimRay> aim_rays,
              float seconds);
void fx_arrivals(FxState& state, const Game& game, float seconds);
void fx_places(FxState& state, const Game& game, float seconds);

// A draw from 0 to 1, 1 excluded.
float fx_draw(FxState& state);

// Length 1, up to `spread` off the way along each axis.
Vec3 fx_scatter(FxState& state, Vec3 way, float spread);

void fx_spark(FxState& state, Vec3 point, Vec3 velocity, Vec3 colour, float life);
void fx_soot(FxState& state, Vec3 point, Vec3 velocity, float size, float life);
void fx_flash(FxState& state, Vec3 point, float size, Vec3 colour, float life, Vec3 normal);
void fx_spark_burst(FxState& state, Vec3 point, Vec3 way, uint32_t count, Vec3 colour, float speed);
