/*
 * Decides from where a frame is seen. frame_camera_choose sets up the view of the marine, lets
 * override_pose replace it, and only then marks the visible cells and gathers the lights, so that
 * these follow the final camera. The override can be the boss reveal, the flyby of the ending or
 * the detached camera; when there is none, the marine's view stands.
 */
#include "gfx/frame_camera.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "base/numbers.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "game/ending.h"
#include "game/game.h"
#include "gfx/gfx_camera.h"
#include "gfx/gfx_lights.h"
#include "gfx/gfx_visible.h"
#include "levels/world.h"

namespace {

constexpr float LEAST_ZOOM = 0.4f;

// --- Between sectors the camera goes round the boss that waits ---

const Machine* boss_to_reveal(const Game& game) {
    const auto found = std::ranges::find_if(game.machines, [](const Machine& machine) {
        return machine.alive && is_reveal_kind(machine.kind);
    });
    return found == game.machines.end() ? nullptr : &*found;
}

// A free place with the boss in sight, as near as possible to the side of the marine.
std::optional<Vec3> reveal_place(const Level& level, Vec3 boss, float side) {
    // All four distances on the marine's side are tried, the farthest first, before the camera
    // turns away by 0.45 radians to one side and then the other. The last resort is the far side
    // of the boss.
    for (const float turn : {0.0f, 0.45f, -0.45f, 0.9f, -0.9f, 1.4f, -1.4f, 2.2f, -2.2f, PI}) {
        for (const float distance : {420, 340, 270, 210}) {
            const float x = boss.x + std::cos(side + turn) * distance;
            const float z = boss.z + std::sin(side + turn) * distance;
            const float floor = level_floor_at(level, {x, z});
            const Vec3 place{x, floor + 91, z};
            if (!world_circle_fits(level, {x, z}, 20, floor, false)) continue;
            if (world_line_clear(level, place, boss)) return place;
        }
    }
    return {};
}

std::optional<CameraOverride> reveal_pose(const View& view, const Game& game) {
    const Machine* machine = boss_to_reveal(game);
    if (!machine || game.local_index >= game.players.size()) return {};
    const Player& marine = game.players[game.local_index];
    const float height = MACHINE_STATS[size_t(machine->kind)].height * machine_scale(*machine);
    const Vec3 boss = raised(machine->pos, 0.5f * height);
    const float side = std::atan2(marine.pos.z - boss.z, marine.pos.x - boss.x);
    const auto place = reveal_place(game.level, boss, side);
    if (!place) return {};
    const float time = game.ready_up.timer;
    // The eye creeps a tenth of the way to the boss while the timer runs to 8 and then stops, for
    // example from 400 away to 360.
    const Vec3 eye = mix(boss, *place, 1 - 0.1f * std::min(time * 0.125f, 1.0f));
    const Vec3 to = boss - eye;
    return CameraOverride{.pos = eye,
                          .yaw = std::atan2(to.z, to.x) + 0.1f * std::sin(0.35f * time),
                          .pitch = std::atan2(to.y, length(ground(to))),
                          .zoom = camera_focal(view) / (float(view.canvas.height) * 0.5f)};
}

// Halfway through the flight the next sector has taken the place of the old one.
bool flight_has_arrived(const ReadyUp& flight) {
    return flight.countdown >= 0.4f;
}

std::optional<CameraOverride> override_pose(View& view, const Game& game) {
    if (game.ready_up.state == 1) {
        // Without a boss, or without a free place to see it from, the detached camera takes over.
        auto reveal = flight_has_arrived(game.ready_up) ? std::nullopt : reveal_pose(view, game);
        return reveal ? reveal : detached_camera_pose(view, game);
    }
    if (ending_is_shown(game)) return flyby_camera_pose(view, game);
    return detached_camera_pose(view, game);
}

void camera_override(FrameCamera& camera, const CameraOverride& pose) {
    camera.eye = pose.pos;
    camera_look(camera, pose.yaw, pose.pitch);
    camera.kick = 0;
}

}  // namespace

void frame_camera_choose(View& view, const Game& game) {
    // The list of players must not be empty, or size - 1 wraps round.
    const size_t local = std::min(game.local_index, game.players.size() - 1);
    FrameCamera& camera = view.camera;
    frame_setup_camera(view, game, local);
    view.camera_override = override_pose(view, game);
    camera.focal = camera_focal(view);
    if (const auto& pose = view.camera_override) {
        camera_override(camera, *pose);
        // Zoom is the focal length in half heights of the canvas: 1 on a canvas 600 high gives
        // 300. reveal_pose divides by the same half height, so its focal length comes back
        // unchanged unless LEAST_ZOOM raises it.
        camera.focal = std::max(pose->zoom, LEAST_ZOOM) * float(view.canvas.height) * 0.5f;
    }
    frame_mark_visible_cells(view, game.level);
    frame_gather_lights(view, game, local);
}
