/*
 * Draws a sheet of marines in various poses, for a look at the models in the game's light. Eight
 * players are the marines and a ninth is the camera. For each row, row_play leads the marines
 * through three seconds of small steps, so that the scene memory holds the motion that led to the
 * pose, and picture_add draws the last moment. The pictures share one width, so their pixels are
 * appended to one buffer and end up below each other. A closer view of the first row, from the
 * eyes of a marine, closes the sheet.
 */
#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "game/game.h"
#include "game/sectors.h"
#include "game/settings.h"
#include "levels/world.h"
#include "offscreen.h"
#include "png.h"
#include "show.h"

namespace {

constexpr uint32_t WIDTH = 1600;
constexpr uint32_t HEIGHT = 420;
constexpr uint32_t VIEW_HEIGHT = 1000;
constexpr float SPACE = 46;  // between two marines
// At 1/30 s a step this makes 3 s, longer than the 2.5 s that the longest dead marine needs.
constexpr int LEAD = 90;     // steps before the picture, so that bodies have found their pose

// What one marine of the sheet does.
struct Act {
    std::string_view name{};
    float yaw = 0;   // 0 looks to the right, a quarter turn at the camera
    Vec2 speed{};    // forward and to its right, units a second
    float rise = 0;  // the same upward
    // A plain function pointer, so a lambda given here can't capture anything. It is called again
    // in every step, on a marine that was just reset.
    void (*set)(Player& marine) = [](Player&) {};
    float dead = 0;  // seconds before the picture
};

constexpr float ASIDE = 0.5f, AHEAD = PI / 2 - 0.35f;

// The weapon is a template argument because the lambda can use it without a capture.
template <uint8_t WEAPON>
constexpr Act WITH{WEAPON_AMMO_TABLE[WEAPON].name, ASIDE, {}, 0, [](Player& marine) {
                       marine.gear.weapon = WEAPON;
                   }};

void shoot(Player& marine) {
    marine.gear.hands = ViewmodelState::fire;
    marine.gear.hands_time = 0.04f;
    marine.gear.flash_time = 0.06f;
}

void hang_in_air(Player& marine) {
    marine.on_ground = false;
    marine.pos.y += 14;
}

// Tenths of a second, since the time must be part of the type of a plain function: arrive<12> is
// 1.2 s into the arrival.
template <int TENTHS>
void arrive(Player& marine) {
    marine.state = ARRIVING_SHORT;
    marine.state_time = 0.1f * TENTHS;
}

void shoulder(Player& marine) {
    marine.gear.shoulder_time = 0.36f;
}

// A row has exactly eight acts, one for each player before the camera. The first four differ in
// name alone, so what sets them apart in the picture comes from their index.
const std::array<Act, 8> ROWS[] = {
    {{{"green", AHEAD},
      {"red", AHEAD},
      {"yellow", AHEAD},
      {"blue", AHEAD},
      {"from behind", -AHEAD},
      {"from behind", -AHEAD},
      {"aside", 0},
      {"aside", PI}}},
    {{WITH<0>, WITH<1>, WITH<2>, WITH<3>, WITH<4>, WITH<5>, WITH<6>, WITH<7>}},
    {{{"walks", ASIDE, {60, 0}},
      {"runs", ASIDE, {224, 0}},
      {"runs", ASIDE, {195, 0}},
      {"backs off", ASIDE, {-200, 0}},
      {"to the left", AHEAD, {0, -200}},
      {"to the right", AHEAD, {0, 200}},
      {"rises", ASIDE, {150, 0}, 260, hang_in_air},
      {"falls", ASIDE, {150, 0}, -260, hang_in_air}}},
    {{{"aims up", ASIDE, {}, 0, [](Player& marine) { marine.pitch = 0.9f; }},
      {"aims down", ASIDE, {}, 0, [](Player& marine) { marine.pitch = -0.9f; }},
      {"aims up", AHEAD, {}, 0, [](Player& marine) { marine.pitch = 0.5f; }},
      {"aims down", AHEAD, {}, 0, [](Player& marine) { marine.pitch = -0.5f; }},
      {"fires", ASIDE, {}, 0, shoot},
      {"fires running", ASIDE, {224, 0}, 0, shoot},
      {"shoulder", ASIDE, {}, 0, shoulder},
      {"shoulder", AHEAD, {}, 0, shoulder}}},
    {{{"wounded", ASIDE, {}, 0, [](Player& marine) { marine.bleed_out = 20; }},
      {"wounded", AHEAD, {}, 0, [](Player& marine) { marine.bleed_out = 20; }},
      {"dead", ASIDE, {200, 0}, 0, [](Player&) {}, 0.3f},
      {"dead", AHEAD, {}, 0, [](Player&) {}, 2.5f},
      {"arrives", ASIDE, {}, 0, arrive<3>},
      {"arrives", ASIDE, {}, 0, arrive<9>},
      {"arrives", ASIDE, {}, 0, arrive<12>},
      {"arrives", ASIDE, {}, 0, arrive<16>}}},
};

// The last marine is the camera: not yet here, so that nobody sees it.
void camera_place(Game& game) {
    Player& camera = game.players.back();
    camera.state = ARRIVING_SHORT;
    camera.pitch = -0.07f;
    // One past the end, so that none of the players is the local one until view_add picks the
    // camera.
    game.local_index = game.players.size();
}

// Puts the marines where they are `to_go` seconds before the picture. Nothing is carried over in
// the players themselves: each is reset and placed from scratch, and only the scene memory links
// one step to the next.
void marines_place(Game& game, const std::array<Act, 8>& acts, float to_go, float distance) {
    const Player& camera = game.players.back();
    const Vec2 ahead{std::cos(camera.yaw), std::sin(camera.yaw)}, right{-ahead.z, ahead.x};
    // They stand still until the last second. One that runs at 224 waits 224 units behind its
    // place, is 112 behind at half a second and arrives at 0.
    const float moving = std::min(to_go, 1.0f);  // they set out a second before
    for (size_t i = 0; i < acts.size(); ++i) {
        const Act& act = acts[i];
        Player& marine = game.players[i];
        marine = player_reset_spawn(game, uint8_t(i));
        marine.yaw = camera.yaw + PI / 2 + act.yaw;
        marine.pitch = 0;
        const Vec2 front{std::cos(marine.yaw), std::sin(marine.yaw)};
        const Vec2 speed = front * act.speed.x + Vec2{-front.z, front.x} * act.speed.z;
        // The eight stand centred on the camera's axis, from 161 units to its left to 161 to its
        // right.
        const Vec2 place = ground(camera.pos) + ahead * distance +
                           right * (SPACE * (float(i) - 3.5f)) - speed * moving;
        marine.pos = at_height(place, marine.pos.y);
        marine.pos.y = level_floor_at(game.level, place) + EYE_HEIGHT - act.rise * moving;
        // Comes after place and pitch are set, since some acts change these: a marine in the air
        // gets its 14 units on top of the computed height.
        act.set(marine);
        // With `dead` at 0.3 the marine lives until 0.3 s are left and lies dead in the picture.
        // At 0 it is still alive there, as 0 >= 0 holds.
        marine.alive = to_go >= act.dead;
    }
}

// What the marines do, with all that led to it.
void row_play(Offscreen& screen, Game& game, const std::array<Act, 8>& acts, float distance) {
    constexpr float STEP = 1.0f / 30;
    // Poses of the row before must not flow into this one, as the same eight players act again.
    screen.memory.scene.marines.clear();
    for (int left = LEAD; left > 0; --left) {
        marines_place(game, acts, float(left) * STEP, distance);
        // What is built in the lead is thrown away; the steps count for what they leave in the
        // scene memory.
        SceneBuilder unused;
        scene_build_dynamic(game, rigs_shared(), unused, screen.frame.view, {}, STEP,
                            screen.memory.scene);
    }
    marines_place(game, acts, 0, distance);
    game.clock += STEP;
}

void picture_add(std::vector<uint32_t>& sheet, Offscreen& screen, Game& game) {
    offscreen_draw(screen, game);
    const auto pixels = offscreen_read(screen);
    sheet.insert(sheet.end(), pixels.begin(), pixels.end());
}

void rows_add(std::vector<uint32_t>& sheet, Game& game) {
    Offscreen screen = offscreen_open(WIDTH, HEIGHT, 0);
    for (const auto& acts : ROWS) {
        for (const Act& act : acts) fmt::print("{:<14}", act.name);
        fmt::print("\n");
        row_play(screen, game, acts, 230);
        SCREEN_SETTINGS.fov = 39;  // the renderer sets its own in the first frame
        picture_add(sheet, screen, game);
    }
}

// The four colours at twenty paces, as another marine sees them.
void view_add(std::vector<uint32_t>& sheet, Game& game) {
    Offscreen screen = offscreen_open(WIDTH, VIEW_HEIGHT, 270);
    SCREEN_SETTINGS.fov = 74;
    // Now the camera is a player in play and the local one, so the picture is seen through its
    // eyes.
    game.local_index = game.players.size() - 1;
    game.players.back().state = IN_PLAY;
    row_play(screen, game, ROWS[0], 420);
    picture_add(sheet, screen, game);
}

int marines_show(Words words) {
    if (words.empty()) return 1;
    const uint32_t sector = words.size() < 2 ? 0 : text_number<uint32_t>(words[1]).value_or(0);
    Game game = game_new(0);
    sector_enter(game, level_build(sector), false);
    game.cycle = 2;  // with shoulder weapons
    game.hud.text.clear();
    // Eight marines and the camera; camera_place and marines_place rely on the camera being last.
    game.players.resize(9, game.players[0]);
    camera_place(game);
    std::vector<uint32_t> sheet;
    rows_add(sheet, game);
    view_add(sheet, game);
    // The height follows from the pixels: five rows of 420 and the view of 1000 make 3100.
    png_write(words[0], sheet, WIDTH, int(sheet.size() / WIDTH));
    return 0;
}

const bool added = show_add(
    {"marines", "FILE [SECTOR]", "marines and what they do, in the game's light", marines_show});

}  // namespace
