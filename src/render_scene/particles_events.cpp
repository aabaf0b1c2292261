/*
 * Gives each event of the game its effect once, though the event may stay in the list for many
 * frames. fx_events lets through those whose number is not yet in `state.seen`; event_effect then
 * picks a function by the style of the event's look and hands it a size, and fx_mark follows. The
 * effects append to `state.particles` and take colour and number of sparks mostly from that look.
 */
#include <algorithm>
#include <ranges>

#include "game/event_kinds.h"
#include "render_scene/particles.h"

namespace {

// Has to exceed the number of events alive at one time: one whose number was pushed out while it
// still lives would have its effect again.
constexpr size_t MOST_SEEN = 512;

bool event_is_new(FxState& state, const GameEvent& event) {
    // An event already over is neither shown nor remembered.
    if (event.life <= event.age) return false;
    // Events still in the list tend to have late numbers, so the search from the back ends soon.
    const auto latest_first = std::views::reverse(state.seen);
    if (std::ranges::find(latest_first, event.seq) != latest_first.end()) return false;
    if (state.seen.size() == MOST_SEEN) state.seen.erase(state.seen.begin());
    state.seen.push_back(event.seq);
    return true;
}

// Something drawn that faces the way of the event.
void figure_push(FxState& state, const GameEvent& event, FxKind kind, float size, float life) {
    state.particles.push_back({.kind = kind,
                               .pos = event.pos,
                               .size = size,
                               .colour = event_look(event.kind).colour,
                               .life = life,
                               .normal = event.dir});
}

// A fountain that tells of a coming attack.
void warning_effect(FxState& state, const GameEvent& event, float size) {
    // The fountain rises straight up whatever `event.dir` says. Its sparks live at most 0.7
    // seconds, in which gravity takes 294 off a speed of 650 or more, so they go out while still
    // rising.
    constexpr Vec3 UP{0, 1, 0};
    const Vec3 colour = event_look(event.kind).colour;
    for (int i = 0; i < 7; ++i) {
        const Vec3 way = fx_scatter(state, UP, 0.18f);
        fx_spark(state, event.pos, way * (650 + 300 * fx_draw(state)), colour, 0.5f);
    }
    for (int i = 0; i < 5; ++i) {
        const Vec3 way = fx_scatter(state, UP, 0.5f);
        fx_soot(state, event.pos, way * (30 + 50 * fx_draw(state)), 5, 1.4f);
    }
    fx_flash(state, event.pos, size, colour, 0.12f, UP);
}

void hit_effect(FxState& state, const GameEvent& event, float size) {
    const EventLook& look = event_look(event.kind);
    // Larger hits throw faster sparks: size 10 gives 100. Only small ones leave a wisp of smoke.
    fx_spark_burst(state, event.pos, event.dir, look.spark_count, look.colour, 60 + 4 * size);
    if (size < 8) fx_soot(state, event.pos, event.dir * 22, 3, 0.6f);
    figure_push(state, event, FxKind::flash, size, 0.1f + 0.005f * size);
}

void ring_effect(FxState& state, const GameEvent& event, float size) {
    const EventLook& look = event_look(event.kind);
    fx_spark_burst(state, event.pos, event.dir, look.spark_count, look.colour, 90);
    figure_push(state, event, FxKind::flash, 0.55f * size, 0.12f);
    figure_push(state, event, FxKind::ring, size, 0.32f);
}

void implosion_effect(FxState& state, const GameEvent& event, float size) {
    const EventLook& look = event_look(event.kind);
    fx_spark_burst(state, event.pos, event.dir, look.spark_count, look.colour, 90);
    figure_push(state, event, FxKind::implosion, size, 0.4f);
}

void splash_effect(FxState& state, const GameEvent& event, float size) {
    const EventLook& look = event_look(event.kind);
    // At least one chunk flies even if the look asks for no sparks.
    for (uint32_t i = 0; i < std::max(look.spark_count, 1u); ++i) {
        const Vec3 way = fx_scatter(state, event.dir, 0.9f);
        const float speed = 50 + 110 * fx_draw(state);
        // The life is an upper bound, as chunk_move ends a chunk at the floor. The added 40 lifts
        // those thrown from walls into an arc.
        state.particles.push_back({
            .kind = FxKind::chunk,
            .pos = event.pos,
            .vel = way * speed + Vec3{0, 40, 0},
            .size = 0.9f + 0.8f * fx_draw(state),
            .colour = look.colour,
            .life = 0.9f,
            .normal = event.dir
        });
    }
    figure_push(state, event, FxKind::flash, 0.6f * size, 0.1f);
    figure_push(state, event, FxKind::splash, size, 0.34f);
}

void blast_effect(FxState& state, const GameEvent& event, float size) {
    const EventLook& look = event_look(event.kind);
    const Vec3 hot{look.colour.x, 0.75f * look.colour.y, 0.85f * look.colour.z};
    for (uint32_t i = 0; i < std::max(look.spark_count, 1u); ++i) {
        const Vec3 way = fx_scatter(state, {0, 0.6f, 0}, 1);
        const float life = 0.5f + 0.5f * fx_draw(state);
        fx_spark(state, event.pos, way * (130 + 330 * fx_draw(state)), hot, life);
    }
    // 1 for a size of 58. At 29 the smoke is half as large and half as fast, but starts just as
    // far from the centre.
    const float scale = size / 58;
    for (int i = 0; i < 12; ++i) {
        const Vec3 way = fx_scatter(state, {0, 0.5f, 0}, 1);
        fx_soot(state, event.pos + way * 12 + Vec3{0, 8, 0},
                way * ((20 + 60 * fx_draw(state)) * scale), 13 * scale, 1.5f);
    }
    figure_push(state, event, FxKind::fireball, size, 0.8f);
    // Has to come right after figure_push, since back() must be the fireball. Under a ceiling,
    // where `dir` points down, it sinks by 12; on floors and walls it rises.
    state.particles.back().pos.y += event.dir.y < -0.5f ? -12 : 12;  // away from its surface
}

void event_effect(FxState& state, const GameEvent& event) {
    const EventLook& look = event_look(event.kind);
    const float size = look.glow_size * event.gain;
    using Effect = void (*)(FxState&, const GameEvent&, float);
    // Indexed by the value of EffectStyle, so the order must match that enum; the assertion below
    // checks only the count.
    constexpr Effect BY_STYLE[] = {hit_effect, ring_effect, implosion_effect, splash_effect,
                                   blast_effect};
    static_assert(std::size(BY_STYLE) == ENUM_SIZE<EffectStyle>);
    // Chosen by kind before the table is used, so the style in its look has no say.
    if (event.kind == EventKind::attack_flash) return warning_effect(state, event, size);
    BY_STYLE[size_t(look.effect)](state, event, size);
}

}  // namespace

void fx_events(FxState& state, const Game& game) {
    for (const GameEvent& event : game.events) {
        if (!event_is_new(state, event)) continue;
        event_effect(state, event);
        fx_mark(state, game.level, event);
    }
}
