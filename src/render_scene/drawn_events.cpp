/*
 * Turns the running game events and the marks of hits on machines into glows, anew in each frame.
 * An event's age as a share of its life sets how large and how strong it shows. Blasts run through
 * a row of pictures unless the toon look is on or their kind is excluded; other events get one
 * plain glow.
 */
#include <algorithm>

#include "base/numbers.h"
#include "enemies/parts.h"
#include "game/event_kinds.h"
#include "render_scene/sprites_build.h"

namespace {

constexpr uint32_t BLAST_PICTURES = 7;

// The pictures of a blast one after the other, where explosions are not drawn by hand.
void blast_push(SpriteBuilder& out, const GameEvent& event, float size, float age) {
    const Vec3 colour = event_look(event.kind).colour;
    const Vec3 centre = event.pos + Vec3{0, 10, 0};
    // Starts at 23/58, about 0.4 of the size, and reaches the full size at age 1.
    const float grown = size * (35 * age + 23) / 58;
    // Age 0.5 gives picture 3. Age 1 would give 7, one past the last, so it is held at 6.
    const uint32_t picture =
        std::min(truncate_to<uint32_t>(age * BLAST_PICTURES), BLAST_PICTURES - 1);
    sprite_push(out.icons, out.view, centre, grown, {1, 0.8f, 0.6f, 6},
                sprite_kind(SpriteShape::picture, MARK_SOFT, FIRST_BLAST_PICTURE + picture));
    glow_push(out, centre, 1.9f * grown, {colour.x, 0.68f * colour.y, 0.75f * colour.z},
              1.5f * (1 - age));
}

bool has_blast_pictures(const GameEvent& event) {
    return event.event_class == EventClass::blast && event.kind != EventKind::implosion_blast &&
           event.kind != EventKind::acid_blast;
}

void event_push(SpritePass& pass, const GameEvent& event) {
    const EventLook& look = event_look(event.kind);
    // The lower bound on life keeps an event without one from dividing by zero.
    const float age = std::min(event.age / std::max(event.life, 0.001f), 1.0f);
    const float size = look.glow_size * event.gain;
    if (!pass.look.toon && has_blast_pictures(event)) return blast_push(pass.out, event, size, age);
    const float power = event.event_class == EventClass::blast ? 0.5f : 0.8f;
    glow_push(pass.out, event.pos + event.dir * 2, 1.3f * size, look.colour, power * (1 - 2 * age));
}

}  // namespace

void drawn_events(SpritePass& pass) {
    for (const GameEvent& event : pass.game.events) event_push(pass, event);
}

void drawn_hits(SpritePass& pass) {
    for (const MachineHitMark& hit : pass.game.machine_hits) {
        // Shrinks size and strength together: a hit of strength 1 starts at 40 and 3, and is at 20
        // and 1.5 halfway.
        const float left = 1 - hit.age / HIT_MARK_LIFE;
        glow_push(pass.out, hit.point, left * (14 + 26 * hit.strength), {1, 0.85f, 0.5f}, 3 * left,
                  MARK_FULL);
    }
}
