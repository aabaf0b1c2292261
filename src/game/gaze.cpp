#include "game/gaze.h"

#include <algorithm>

#include "base/trig.h"
#include "game/combat.h"
#include "game/game_events.h"
#include "game/game_messages.h"
#include "game/sectors.h"
#include "levels/world.h"

void eyes_step(Game&) {
    // not written yet
}

void sections_step(Game&) {
    // not written yet
}

void cell_sets_step(Game&) {
    // not written yet
}

bool eye_sees_point(const Game&, size_t, Vec3) {
    // not written yet
    return {};
}

void eye_beam_step(Game&, size_t, float) {
    // not written yet
}

void eye_take_hit(Game& game, size_t index, int damage, Vec3 point) {
    if (index >= game.level.eyes.size()) return;
    Eye& eye = game.level.eyes[index];
    const Vec3 way = point - eye.pos;
    const Vec3 outward = way * (1 / std::max(length(way), 1.0f));
    if (eye.state == EyeState::closed)
        return game_push_sound_event(game, point, outward, EventKind::part_spark);
    game_push_sound_event(game, point, outward, EventKind::spark_burst);
    particles_burst(game, point, 10, 0xB8E0FF, 190, 1.4f);
    if (game.is_predicted) return;
    eye.hp -= std::max(damage, 1);
    if (eye.hp > 0) return;
    eye.hp = 0;
    eye.timer = eye.spot = 0;
    eye.target = 255;
    eye.state = EyeState::closed;
    game_post_hud_message(game, EVERYBODY, "EYE SHUT - 20 SECONDS", 2);
}

std::optional<RespawnPoint> door_front_spot(const Game& game, size_t index) {
    constexpr float DISTANCE = 1.5f * CELL_SIZE;
    if (index >= game.level.doors.size()) return {};
    const Door& door = game.level.doors[index];
    const auto guard =
        door.wardens.empty() ? std::nullopt : warden_spot(game.level, door.wardens.front());
    if (!guard) return {};
    const Vec2 centre = door_centre(door);
    const float yaw = heading_of(*guard - centre);
    const Vec2 spot = centre + heading_direction(yaw) * DISTANCE;
    const float floor = level_floor_at(game.level, spot);
    if (!world_circle_fits(game.level, spot, MARINE_RADIUS, floor, false)) return {};
    return RespawnPoint{spot.x, spot.z, yaw};
}
