/*
 * Works out where a picture is seen from: a marine's eyes, a place beside the arriving local
 * marine, or the pictures of the ending. frame_setup_camera fills the view's camera in steps that
 * build on each other: the eye is placed first, camera_look derives the directions, and the shake
 * is added last, measured from that eye. The two pose functions leave the view's camera alone and
 * return an override, or nothing when their moment is not there. Shake is summed over the heavy
 * things of the game and capped before it moves the eye.
 */
#include "gfx/gfx_camera.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "game/ending.h"
#include "game/game_tick.h"
#include "game/settings.h"
#include "gfx/weapon_looks.h"
#include "levels/world.h"
#include "rigs/marines.h"

namespace {

constexpr float DOWNED_DROP = 28;
constexpr float SHAKE_LIMIT = 2.6f;

// --- Shake: each kind of heavy thing adds its own ---

float wrecks_shake(const Game& game, Vec3 eye) {
    float shake = 0;
    for (const Machine& machine : game.machines) {
        const float length_of_death = dying_time(machine.kind);
        if (machine.alive || machine.death_time >= length_of_death) continue;
        const Vec3 middle = raised(machine.pos, machine_eye_height(machine));
        const float progress = clamp(machine.death_time / length_of_death, 0, 1);
        // Grows while the wreck goes down, from 0.12 to almost 0.42 before distance is counted,
        // and ends with the death.
        shake += (progress * 0.3f + 0.12f) * nearness(length(middle - eye), 1300);
    }
    return shake;
}

float blasts_shake(const Game& game, Vec3 eye) {
    float shake = 0;
    for (const GameEvent& event : game.events) {
        if (event.kind != EventKind::burst && event.kind != EventKind::explosion) continue;
        const float weight = event.kind == EventKind::explosion ? 2.4f : 0.7f * event.gain;
        // Gone by an age of 0.5: an explosion aged 0.25 still weighs 2.4 * 0.5 = 1.2 before
        // distance.
        const float left = std::max(1 - 2 * event.age, 0.0f);
        shake += weight * left * nearness(length(event.pos - eye), 1400);
    }
    return shake;
}

// THE HERALD breaks out of its shell: a rumble before, a blow, its echo.
float herald_shake(const Game& game, const Titan& titan, Vec3 eye) {
    const size_t kind = size_t(TitanKind::herald);
    if (titan.kind != TitanKind::herald || titan.phase != TitanPhase::split) return 0;
    if (game.titan.rigs.size() <= kind || !game.titan.rigs[kind]) return 0;
    const float moment = game.titan.rigs[kind]->stage_event_times[titan.splits > 1];
    const float since = titan.phase_time - moment;
    const float echo = nearness(since, 1.4f);
    // Before the blow the rumble swells from 0 to 0.25: with the blow at 2, a phase time of 1
    // gives 0.5 * 0.25 = 0.125. After it comes the squared echo, over a base of 0.1 that lasts as
    // long as the phase. The floor of 0.1 under moment avoids a division by zero.
    const float strength = since < 0 ? std::max(since / std::max(moment, 0.1f) + 1, 0.0f) * 0.25f
                                     : echo * echo * 1.6f + 0.1f;
    return nearness(length(titan.pos - eye), 3900) * 2.6f * strength;
}

float titans_shake(const Game& game, Vec3 eye) {
    float shake = 0;
    for (const Titan& titan : game.titan.list) {
        const float step = nearness(titan.since_step, 0.55f);
        const float near_step = nearness(length(titan.step_point - eye), 2600);
        shake += step * step * TITAN_STATS[size_t(titan.kind)].footfall_weight * 0.85f *
                 std::pow(near_step, 1.5f);
        shake += nearness(titan.since_fall, 1.4f) * 2.6f * nearness(length(titan.pos - eye), 3900);
        shake += herald_shake(game, titan, eye);
    }
    return shake;
}

float meteors_shake(const Level& level, Vec3 eye) {
    if (!level.meteors) return 0;
    float shake = 0;
    for (const StormRing& ring : level.meteors->rings) {
        if (ring.time < METEOR_WARNING) continue;
        const Vec3 place = ring.pos;
        shake += ring.size * 1.5f * nearness(ring.time - METEOR_WARNING, 0.6f) *
                 nearness(length(place - eye), 1700);
    }
    return shake;
}

float loads_shake(const Level& level, Vec3 eye) {
    float shake = 0;
    for (const DropLoad& load : level.loads) {
        if (load.state != LoadState::down || load.timer >= 0.5f) continue;
        const Vec3 place = at_height(load.pos, load.floor);
        shake += (1 - 2 * load.timer) * 1.4f * nearness(length(place - eye), 1100);
    }
    return shake;
}

// Starts at 1 when the slab has fallen or the rubble begins, and sinks evenly to 0 after 0.405 or
// 0.6. Later it turns negative, which cell_sets_shake leaves out.
float cell_set_blow(const CellSet& set) {
    if (set.kind == CellSetKind::slab && set.state >= SLAB_FALL_TIME)
        return 1 - (set.state - SLAB_FALL_TIME) / 0.405f;
    if (set.kind == CellSetKind::rubble && set.state >= 0) return 1 - set.state / 0.6f;
    return 0;
}

float cell_sets_shake(const Level& level, Vec3 eye) {
    float shake = 0;
    for (const CellSet& set : level.cell_sets) {
        const float blow = cell_set_blow(set);
        if (blow <= 0 || set.cells.empty()) continue;
        Vec2 sum;
        for (const Cell cell : set.cells) sum += cell_centre(cell);
        const Vec2 middle = sum * (1 / float(set.cells.size()));
        shake += blow * 2.2f * nearness(length(at_height(middle, set.height) - eye), 1500);
    }
    return shake;
}

// Only the nearest of the closet doors that move.
float doors_shake(const Level& level, Vec3 eye) {
    float shake = 0;
    for (const Door& door : level.doors) {
        if (door.closet == 0 || door.openness <= 0.01f || door.openness >= 0.99f) continue;
        for (const Cell cell : door.cells) {
            const float distance = length(cell_centre(cell) - ground(eye));
            shake = std::max(shake, 0.9f * nearness(distance, 1100));
        }
    }
    return shake;
}

float shake_at(const Game& game, Vec3 eye) {
    return wrecks_shake(game, eye) + blasts_shake(game, eye) + titans_shake(game, eye) +
           meteors_shake(game.level, eye) + loads_shake(game.level, eye) +
           cell_sets_shake(game.level, eye) + doors_shake(game.level, eye);
}

void camera_shake(FrameCamera& camera, const Game& game) {
    const float shake = shake_at(game, camera.eye);
    // The cap comes before the player's setting: at a setting of 50 a shake of 4 gives 0.5 * 2.6 =
    // 1.3, and at 0 the camera stays still.
    const float w = float(SCREEN_SETTINGS.shake) / 100 * std::min(shake, SHAKE_LIMIT);
    if (w <= 0) return;
    const float t = game.clock;
    // Unequal frequencies and phases keep the axes from swinging together.
    camera.eye.z += std::sin(67 * t + 0.7f) * 2.2f * w;
    camera.eye.x += std::sin(61 * t) * 2.2f * w;
    camera.eye.y += std::sin(47 * t + 1.9f) * 1.6f * w;
    camera.pitch += std::sin(53 * t + 0.3f) * 0.012f * w;
}

// --- Steps ---

float step_bob(const Player& marine, float pace) {
    if (!marine.on_ground) return 0;
    const float speed = length(ground(marine.velocity));
    // Running at full pace or faster gives the whole bob; at half that speed the swing is half as
    // wide.
    const float share = std::min(speed / (RUN_SPEED * pace), 1.0f);
    return share * float(SCREEN_SETTINGS.view_bob) / 100 * std::sin(marine.step_phase) * 2.5f;
}

float shot_jolt(const Player& marine) {
    return marine.gear.flash_time > 0 ? WEAPON_LOOKS[marine.gear.weapon].jolt : 0;
}

// --- Cameras beside the marine ---

float zoom_of(const View& view) {
    return camera_focal(view) / (float(view.canvas.height) * 0.5f);
}

Vec3 on_circle(Vec3 centre, float angle, float radius, float up) {
    return {centre.x + radius * std::cos(angle), centre.y + up,
            centre.z + radius * std::sin(angle)};
}

// How much room a camera has to one side of the body.
float detached_camera_side_room(const Level& level, Vec3 body, float yaw, float side) {
    struct Probe {
        float turn;
        float distance;
        float up;
    };
    constexpr Probe PROBES[] = {
        {1.012291f, 190, 150},
        {1.850049f, 140, 110},
        {2.687807f, 90,  70 }
    };
    float room = 0;
    for (const Probe& probe : PROBES) {
        const Vec3 wanted = on_circle(body, yaw + side * probe.turn, probe.distance, probe.up);
        // Room is the ground distance that world_follow_camera leaves to the body, summed over
        // three places; were each reached in full, that would be 190 + 140 + 90 = 420.
        room += length(ground(world_follow_camera(level, body, wanted) - body));
    }
    return room;
}

// Kept while the body stays where it is.
float detached_camera_side(View& view, const Level& level, Vec3 body, float yaw) {
    std::optional<CameraSide>& kept = view.camera_side;
    // Position is compared exactly and yaw not at all, so turning on the spot cannot throw the
    // camera to the other side.
    if (kept && kept->pos.x == body.x && kept->pos.z == body.z) return kept->side;
    const float left = detached_camera_side_room(level, body, yaw, -1);
    const float right = detached_camera_side_room(level, body, yaw, 1);
    // The left must win by more than 30: with 400 against 380 the camera goes right.
    kept = {.pos = ground(body), .side = left > right + 30 ? -1.0f : 1.0f};
    return kept->side;
}

CameraOverride looking_at(Vec3 eye, Vec3 point, float zoom) {
    const Vec3 to = point - eye;
    return {.pos = eye,
            .yaw = std::atan2(to.z, to.x),
            .pitch = std::atan2(to.y, length(ground(to))),
            .zoom = zoom};
}

}  // namespace

// Pitch does not shorten forward, which keeps a length of 1 in x and z; right is forward turned by
// a quarter, so a yaw of 0 gives x = 0 and z = 1.
void camera_look(FrameCamera& camera, float yaw, float pitch) {
    camera.yaw = yaw;
    camera.pitch = pitch;
    camera.sin_pitch = std::sin(pitch);
    camera.cos_pitch = std::cos(pitch);
    camera.forward.x = std::cos(yaw);
    camera.forward.z = std::sin(yaw);
    camera.right.x = -camera.forward.z;
    camera.right.z = camera.forward.x;
}

void frame_setup_camera(View& view, const Game& game, size_t index) {
    const Player& marine = game.players[index];
    FrameCamera& camera = view.camera;
    const float bob = step_bob(marine, game.pace);
    const bool downed = marine.alive && marine.bleed_out > 0;
    camera.eye.x = marine.pos.x;
    camera.eye.z = marine.pos.z;
    // Half the bob moves the eye here; the whole of it goes into kick below, scaled by the canvas
    // width over 320, so doubled at 640.
    camera.eye.y = marine.pos.y - (downed ? DOWNED_DROP : 0) + 0.5f * bob;
    camera_look(camera, marine.yaw, marine.pitch);
    camera.kick = float(view.canvas.width) / 320 * (bob + shot_jolt(marine));
    camera_shake(camera, game);
}

float camera_focal(const View& view) {
    const float half_angle = float(SCREEN_SETTINGS.fov) * 0.5f * PI / 180;
    // At a width of 320 and a field of view of 90 degrees the tangent is 1 and the result is about
    // 159.
    return float(view.canvas.width) * 0.66f * 0.753554f / std::tan(half_angle);
}

std::optional<CameraOverride> flyby_camera_pose(const View& view, const Game& game) {
    if (!ending_is_shown(game)) return {};
    const auto [wanted, look] =
        ending_shot(game.level, *game.ending, game.players.size(), game.ending->timer);
    Vec3 eye = wanted;
    // Draws the eye in towards the point looked at, a tenth of the way at a time, until that point
    // is visible. If it is still hidden at two tenths, the wanted place is used after all.
    for (int tenths = 10; tenths >= 2; --tenths) {
        const Vec3 nearer = mix(look, wanted, float(tenths) / 10);
        if (!game_point_visible_from(game, nearer, look)) continue;
        eye = nearer;
        break;
    }
    return looking_at(eye, look, zoom_of(view) * 1.3f);
}

std::optional<CameraOverride> detached_camera_pose(View& view, const Game& game) {
    if (game.local_index >= game.players.size()) return {};
    const Player& marine = game.players[game.local_index];
    if (!marine_arrives(marine)) return {};
    // marine.pos is at eye height, so the feet lie below it.
    const Vec3 feet = raised(marine.pos, -EYE_HEIGHT);
    const float side = detached_camera_side(view, game.level, feet, marine.yaw);
    const MarineView seen = marine_view(game.level, marine.state_time, marine.state, side, feet,
                                        marine.yaw, marine.pitch, marine.pos.y);
    return CameraOverride{
        .pos = seen.eye, .yaw = seen.yaw, .pitch = seen.pitch, .zoom = zoom_of(view)};
}

bool marine_is_seen(const Game& game, size_t index, Vec3 eye) {
    const Player& marine = game.players[index];
    const bool arrives = marine_arrives(marine);
    // Nobody is seen before landing, mates included.
    if (arrives && marine_since_landing(marine) < 0) return false;
    if (index != game.local_index || ending_is_shown(game)) return true;
    // Outside the ending the local marine's body shows only while it arrives and only to a camera
    // more than 15 units off; a nearer one would look out from inside it.
    return arrives && length(eye - marine.pos) > 15;
}
