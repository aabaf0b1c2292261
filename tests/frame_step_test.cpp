/*
 * Drives the whole app frame by frame with a clock set by hand, and checks what a frame does:
 * ticks, input, settings, saving and sound. TestRun moves its time forward, passes the input to
 * frame_step and adds up the ticks that ran. The tests change the app directly between frames and
 * then read the FrameOutput, the game or the shared settings. Some of these settings and the sound
 * state are global, so tests that use them clear them before or after.
 */
#include <gtest/gtest.h>

#include <utility>

#include "app/play.h"
#include "audio/device.h"
#include "game/settings.h"

namespace {

// A run whose clock is in our hand.
struct TestRun {
    App app = app_new({.sector = 0}, {});
    Instant now = app.last_frame;
    uint32_t ticks = 0;

    FrameOutput step(double seconds, FrameInput input = {.active = true}) {
        now = instant_after(now, seconds);
        FrameOutput out = frame_step(app, std::move(input), now);
        ticks += app.view.profiler.ticks;
        return out;
    }
    // The second frame lets the keys go, so that the next press counts as a new one. The output
    // returned is that of the frame in which they went down.
    FrameOutput press(std::initializer_list<Key> keys) {
        FrameInput input{.active = true};
        for (const Key key : keys) input.actions[size_t(key)] = true;
        FrameOutput out = step(0.001, std::move(input));
        step(0.001);
        return out;
    }
};

NetClient client_without_host() {
    // Port 0 lets the system choose any free port, so tests do not compete for one.
    return net_client_new(udp_socket_bind(0, IpFamily::v4).value().link, NOBODY, "", "");
}

}  // namespace

TEST(FrameStep, TicksFollowTheTime) {
    // Speed multiplies the time: 10 frames of 0.1 at speed 2 are two seconds, a trace less than
    // 120 ticks. At speed 10000 a quarter of a second would be about 150000 ticks, but one frame
    // stops at 4000. The time left over must be dropped then, or the accumulator would not be
    // below one tick.
    const std::tuple<float, double, int, uint32_t> cases[] = {
        {1,     1.0 / 60,  60,  59  }, // a tick is a trace longer than a sixtieth
        {1,     1.0 / 144, 144, 59  },
        {1,     0.5,       1,   14  }, // a quarter of a second at most
        {2,     0.1,       10,  119 },
        {10000, 0.25,      1,   4000},
    };
    for (auto [speed, seconds, frames, ticks] : cases) {
        TestRun run;
        run.app.speed = speed;
        for (int i = 0; i < frames; ++i) run.step(seconds);
        EXPECT_EQ(run.ticks, ticks) << speed << " " << seconds;
        EXPECT_LT(run.app.tick_accumulator, TICK);
    }
}

// A tenth of a second is just short of 6 ticks, hence 5 where the game runs on. A host stops as
// long as its own marine is the only one.
TEST(FrameStep, AMenuStopsOnlyWhoPlaysAlone) {
    const auto ticks_behind_menu = [](decltype(Net::role) role, size_t marines) {
        TestRun run;
        run.app.net.role = std::move(role);
        run.app.game.players.resize(marines);
        run.app.menu.open = true;
        run.step(0.1);
        return run.ticks;
    };
    EXPECT_EQ(ticks_behind_menu(Solo{}, 1), 0u);
    EXPECT_EQ(ticks_behind_menu(NetHost{}, 1), 0u);
    EXPECT_EQ(ticks_behind_menu(NetHost{}, 2), 5u);
    EXPECT_EQ(ticks_behind_menu(client_without_host(), 1), 5u);
    EXPECT_EQ(ticks_behind_menu(Between{}, 1), 5u);
}

TEST(FrameStep, TurnsOfFramesWithoutATickAreKept) {
    TestRun run;
    Player& marine = run.app.game.players[run.app.game.local_index];
    marine.state = IN_PLAY;
    const Player before = marine;
    // Two frames of 0.004 are shorter than a tick, so their turns add up and wait. The wheel's 3
    // and 7 are kept as 8, not 10. The frame of 0.02 then brings one tick, which uses them up.
    // Moving the mouse by -30 in y raises the pitch.
    run.step(0.004, {.mouse_dx = 10, .mouse_dy = -20, .wheel = 3, .active = true});
    run.step(0.004, {.mouse_dx = 5, .mouse_dy = -10, .wheel = 7, .active = true});
    EXPECT_FLOAT_EQ(run.app.pending_turn, 15 * 0.0026f);
    EXPECT_EQ(run.app.pending_wheel, 8);
    run.step(0.02);
    EXPECT_EQ(run.ticks, 1u);
    EXPECT_NEAR(marine.yaw - before.yaw, 15 * 0.0026f, 0.0001f);
    EXPECT_NEAR(marine.pitch - before.pitch, 30 * 0.0026f, 0.0001f);
    EXPECT_EQ(run.app.pending_turn, 0);
    EXPECT_EQ(run.app.pending_wheel, 0);
}

TEST(FrameStep, FullScreenSwitchesOnceAPress) {
    TestRun run;
    FrameInput f11{.active = true};
    f11.actions[size_t(Key::f11)] = true;
    EXPECT_TRUE(run.step(0.01, f11).toggle_fullscreen);
    EXPECT_FALSE(run.step(0.01, f11).toggle_fullscreen);
    run.step(0.01);
    EXPECT_TRUE(run.press({Key::alt, Key::enter}).toggle_fullscreen);
    EXPECT_FALSE(run.press({Key::enter}).toggle_fullscreen);
}

TEST(FrameStep, AKeyThatIsStillHeldInTheNewWindowDoesNotSwitchBack) {
    TestRun run;
    FrameInput f11{.active = true};
    f11.actions[size_t(Key::f11)] = true;
    EXPECT_TRUE(run.step(0.01, f11).toggle_fullscreen);
    keys_spend_for_window(run.app);
    // In these two frames the key looks released although it is still held, and neither may free
    // it. It has to be seen down again first; after that, a frame without it counts as a release
    // and the next press switches.
    run.step(0.2, {});
    run.step(0.2);  // the window has the keyboard, but only hears of the key when it repeats
    for (int i = 0; i < 10; ++i) EXPECT_FALSE(run.step(0.1, f11).toggle_fullscreen);
    run.step(0.1);
    EXPECT_TRUE(run.step(0.1, f11).toggle_fullscreen);
}

TEST(FrameStep, WhoPlaysAloneChoosesThePace) {
    const auto pace = [&](decltype(Net::role) role, size_t marines) {
        TestRun run;
        run.app.net.role = std::move(role);
        run.app.game.players.resize(marines);
        // The setting is in percent, so 120 becomes a pace of 1.2. With others in the game it is
        // ignored.
        run.app.look.look.light[LOOK_PACE] = 120;
        run.step(0.001);
        return run.app.game.pace;
    };
    EXPECT_FLOAT_EQ(pace(Solo{}, 1), 1.2f);
    EXPECT_FLOAT_EQ(pace(NetHost{}, 2), USUAL_PACE);
    EXPECT_FLOAT_EQ(pace(client_without_host(), 1), USUAL_PACE);
}

TEST(FrameStep, TheSettingsReachEverybodyFromTheFirstFrameOn) {
    // These settings are shared by the whole process, so values left by other tests are cleared
    // first.
    VOICE_SETTINGS.write({});
    AUDIO_SETTINGS.write({});
    TestRun run;
    LookValues& values = run.app.look.look.light;
    for (const LookIndex off : {LOOK_VOICE, LOOK_VOICE_VOLUME, LOOK_VOLUME}) values[off] = 0;
    run.step(0.001);
    EXPECT_EQ(VOICE_SETTINGS.read(), (VoiceSettings{.volume = 0, .on = false}));
    EXPECT_EQ(AUDIO_SETTINGS.read(), (AudioSettings{.volume = 0}));
    values = look_state_new().look.light;
    values[LOOK_VOICE_MIC] = 2;
    values[LOOK_VOICE_MUTE_3] = 1;
    values[LOOK_FOV] = 90;
    run.step(0.001);
    EXPECT_EQ(VOICE_SETTINGS.read(), (VoiceSettings{
                                         .mutes = {0, 0, 0, 1},
                                           .microphone = 2
    }));
    EXPECT_EQ(AUDIO_SETTINGS.read(), AudioSettings{});
    // Taking the value out also puts the default back for later tests.
    EXPECT_EQ(std::exchange(SCREEN_SETTINGS, {}).fov, 90u);
}

TEST(FrameStep, WhoComesToTheSecondCycleHasEveryWeapon) {
    TestRun run;
    app_new_run(run.app, 4, false);
    // The weapons owned are a set of bits, one for each weapon.
    EXPECT_EQ(run.app.game.players.at(0).gear.owned, 1 << FIST | 1 << SHOTGUN);
    app_new_run(run.app, CYCLE_SECTORS + 4, false);
    EXPECT_EQ(run.app.game.players.at(0).gear.owned, ALL_WEAPONS);
}

TEST(FrameStep, TheDemoOfAGivenSectorIsAlwaysTheSame) {
    const auto after_ten_seconds = [] {
        TestRun run;
        run.app.demo_sector = 2;
        demo_restart(run.app);
        // A quarter of a second is the longest frame that counts in full, so this plays ten
        // seconds in few frames.
        for (int i = 0; i < 40; ++i) run.step(0.25);
        return run.app.game.players.at(0).pos;
    };
    EXPECT_EQ(after_ten_seconds(), after_ten_seconds());
}

TEST(FrameStep, ZoomIsSavedWhenItChanges) {
    TestRun run;
    run.app.zoom = {.radar = 3, .map = 0};
    // The levels count from 0 but are shown from 1, so 4 reads as 5/5. That is the last one, and
    // another press changes nothing and saves nothing. With tab held in the same frame, plus
    // changes the map instead.
    EXPECT_EQ(run.press({Key::plus}).zoom, "4 0");
    EXPECT_EQ(run.app.game.hud.text, "RADAR ZOOM 5/5");
    EXPECT_FALSE(run.press({Key::plus}).zoom);
    EXPECT_EQ(run.press({Key::tab, Key::plus}).zoom, "4 1");
}

TEST(FrameStep, TheFurthestSectorIsSavedOnce) {
    struct Case {
        uint32_t sector;
        uint32_t cycle;
        bool boss_down;
        std::optional<uint32_t> saved;
    };
    // The number saved is the sector plus 11 for the second cycle: sector 10 there gives 21, and
    // 22 once its boss is down. In sector 9 the boss adds nothing. It is saved if it exceeds the 3
    // already reached, but sector 12 of the first cycle does not count.
    const Case cases[] = {
        {2,  1, false, {}},
        {4,  1, false, 4 },
        {1,  2, false, 12},
        {12, 1, false, {}},
        {9,  2, true,  20},
        {10, 2, false, 21},
        {10, 2, true,  22},
    };
    for (const Case& row : cases) {
        TestRun run;
        run.app.menu.progress = 3;
        run.app.game.level.index = row.sector;
        run.app.game.cycle = row.cycle;
        run.app.game.boss_down = row.boss_down;
        EXPECT_EQ(run.step(0.001).progress, row.saved) << row.sector;
        EXPECT_FALSE(run.step(0.001).progress);
    }
    TestRun cheated;
    cheated.app.game.level.index = 4;
    cheated.app.game.cheat.used = true;
    EXPECT_FALSE(cheated.step(0.001).progress);
}

TEST(FrameStep, BehindAMenuOnlyTheSectorIsHeard) {
    TestRun run;
    run.app.menu.open = true;
    AUDIO_LIVE = true;
    AUDIO_SHARED.heard.loops = {{.sound = Sound::lightning_loop}, {.sound = Sound::amb_dock}};
    run.step(0.1);
    // The sound is switched off and the shared state emptied before the checks, as a failing
    // ASSERT leaves the test at once.
    AUDIO_LIVE = false;
    const HeardNow heard = std::exchange(AUDIO_SHARED.heard, {});
    ASSERT_EQ(heard.loops.size(), 1u);
    EXPECT_EQ(heard.loops[0].sound, Sound::amb_dock);
}

TEST(FrameStep, TheGameIsHeardWithItsMusic) {
    TestRun run;
    AUDIO_LIVE = true;
    for (int i = 0; i < 6; ++i) run.step(1.0 / 60);
    AUDIO_LIVE = false;
    const HeardNow heard = std::exchange(AUDIO_SHARED.heard, {});
    EXPECT_TRUE(heard.listener.valid);
    ASSERT_TRUE(heard.music.track);
    EXPECT_EQ(music_bank_tracks()[*heard.music.track].name, "drone0");
}
