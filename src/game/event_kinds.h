/*
 * Holds the looks of the game's events as one constant table: the mark left on a surface, the
 * glow, sparks and light, the muzzle flash and the style of what flies about. event_look takes an
 * event's kind and returns its row by plain indexing, so the order of the rows has to be the order
 * of EventKind. Everything is computed at compile time, and a static_assert checks the column of
 * kinds there. A new kind needs its row at the matching position.
 */
#pragma once

#include <array>
#include <cstdint>

#include "base/vectors.h"
#include "game/records.h"

// What is left on a surface that was hit.
enum class Stain : uint8_t { scorch, splash, none };

// What flies about there.
enum class EffectStyle : uint8_t { sparks, ring, inrush, drops, blast };

// How an event of a kind looks.
struct EventLook {
    // Not needed for the lookup itself; it lets the table be checked against EventKind. The order
    // of the fields from here on is the order of the columns: swapping two floats would still
    // compile and silently give each row the wrong values.
    EventKind kind;
    // A rocket_blast with a gain of 0.5 leaves a mark of 11 instead of 22, and its light reaches
    // 215 instead of 430.
    float mark_size;  // times the event's gain, like `glow_size` and `light_radius`
    // In the table `none` goes together with a size and a fade of 0, and the other two with a size
    // above 0.
    Stain mark_look;
    float mark_fade;
    // Red, green and blue, with 1 as the highest value used in the table.
    Vec3 colour;      // of light, glow and sparks
    float glow_size;  // also the speed of its sparks
    uint32_t spark_count;
    float light_gain;
    float light_radius;
    // 0 for kinds without a flash, such as mine_blast or burst. Unlike the three sizes above, it
    // is not listed as scaled by the gain.
    float flash_size;  // at the muzzle of the weapon that causes it
    EffectStyle effect;
};

// By EventKind.
// clang-format off
constexpr auto EVENT_KIND_TABLE = [] {
    using enum EventKind;
    using enum Stain;
    using enum EffectStyle;
    // The names come in by `using enum` inside a lambda, so short words like `ring` or `none` do
    // not spread to whoever includes the header. The three enums must not share a name, or the
    // declarations clash. The length follows from the rows.
    return std::to_array<EventLook>({
        // kind, mark, colour, glow, sparks, light, flash, effect
        {fist_hit,             0,    none,   0,    {0.86f, 0.86f, 0.8f}, 6,    2,  0.2f,  70,  0,    sparks},
        {pellet_hit,           1.8f, scorch, 0.8f, {1, 0.78f, 0.4f},     4.5f, 3,  0.5f,  110, 5.4f, sparks},
        {nail_hit,             1.7f, scorch, 1,    {0.48f, 1, 0.52f},    6,    5,  0.5f,  110, 3.4f, sparks},
        {rivet_hit,            2,    scorch, 1,    {1, 0.56f, 0.2f},     6.5f, 5,  0.5f,  110, 8,    sparks},
        {arc_hit,              3,    scorch, 0.7f, {0.42f, 0.86f, 1},    11,   3,  0.9f,  190, 3.8f, sparks},
        {bolt_hit,             5,    scorch, 1,    {0.32f, 0.82f, 1},    27,   4,  0.9f,  180, 6,    ring  },
        {machine_bolt_hit,     5.5f, scorch, 1.1f, {0.36f, 1, 0.44f},    29,   5,  1,     190, 13,   ring  },
        {acid_hit,             13,   splash, 3.4f, {0.64f, 1, 0.16f},    30,   9,  0.9f,  180, 12,   drops },
        {void_hit,             6,    splash, 0.9f, {0.7f, 0.32f, 1},     31,   0,  1,     200, 12,   inrush},
        {rocket_blast,         22,   scorch, 4,    {1, 0.74f, 0.24f},    58,   34, 2.4f,  430, 6.2f, blast },
        {seeker_blast,         15,   scorch, 3,    {0.4f, 0.8f, 1},      44,   22, 1.9f,  340, 4.6f, blast },
        {machine_seeker_blast, 14,   scorch, 3,    {1, 0.46f, 0.18f},    40,   22, 1.9f,  330, 13,   blast },
        {mine_blast,           19,   scorch, 4,    {1, 0.3f, 0.2f},      48,   28, 2.1f,  380, 0,    blast },
        {load_blast,           12,   scorch, 3,    {1, 0.64f, 0.32f},    36,   18, 1.4f,  280, 0,    blast },
        {slug_hit,             6,    scorch, 3.2f, {0.48f, 1, 0.82f},    17,   12, 1.6f,  280, 5,    sparks},
        {siege_burn,           7,    scorch, 2.4f, {1, 0.44f, 0.15f},    16,   6,  1.2f,  240, 19,   sparks},
        {obelisk_burn,         5,    scorch, 1.8f, {0.26f, 0.9f, 1},     13,   4,  1,     210, 14,   sparks},
        {tyrant_burn,          6.5f, scorch, 1.8f, {0.7f, 0.32f, 1},     18,   2,  1.2f,  240, 20,   inrush},
        {machine_hurt,         0,    none,   0,    {0.26f, 0.9f, 1},     15,   2,  0.7f,  160, 0,    ring  },
        {spark_burst,          0,    none,   0,    {1, 0.74f, 0.28f},    13,   8,  0.9f,  170, 0,    sparks},
        {part_spark,           0,    none,   0,    {1, 0.86f, 0.52f},    9,    14, 1.1f,  150, 0,    sparks},
        {implosion,            0,    none,   0,    {1, 0.24f, 0.62f},    64,   10, 1.6f,  300, 22,   inrush},
        {implosion_blast,      20,   scorch, 4,    {1, 0.3f, 0.66f},     70,   26, 2.2f,  420, 0,    ring  },
        {burst,                0,    none,   0,    {1, 0.6f, 0.24f},     34,   18, 1.7f,  260, 0,    blast },
        {explosion,            34,   scorch, 6,    {1, 0.52f, 0.2f},     96,   60, 3.2f,  640, 0,    blast },
        {plasma_hit,           3,    scorch, 1,    {1, 0.22f, 0.14f},    12,   7,  0.9f,  160, 9,    sparks},
        {bullet_hit,           1.6f, scorch, 0.8f, {1, 0.7f, 0.26f},     6,    3,  0.45f, 90,  7,    sparks},
        {siege_blast,          26,   scorch, 5,    {1, 0.58f, 0.22f},    74,   40, 2.8f,  520, 16,   blast },
        {pod_blast,            9,    scorch, 2.5f, {1, 0.48f, 0.18f},    30,   14, 1.4f,  240, 7,    blast },
        {fragment_blast,       8,    scorch, 2.5f, {1, 0.62f, 0.26f},    26,   12, 1.2f,  220, 0,    blast },
        {shell_blast,          24,   scorch, 5,    {1, 0.46f, 0.16f},    64,   36, 2.4f,  460, 0,    blast },
        {acid_blast,           16,   splash, 4,    {0.62f, 1, 0.16f},    46,   16, 1.4f,  260, 0,    drops },
        {rail_hit,             7,    scorch, 3.2f, {0.84f, 0.36f, 1},    20,   14, 1.8f,  300, 22,   sparks},
        {heavy_beam_hit,       6,    scorch, 2.5f, {1, 0.3f, 0.12f},     12,   6,  1.2f,  220, 18,   sparks},
        {attack_flash,         0,    none,   0,    {1, 0.66f, 0.3f},     16,   8,  1.5f,  260, 0,    sparks},
        {blocked_hit,          0,    none,   0,    {0.58f, 0.4f, 0.17f}, 3.5f, 1,  0.08f, 50,  0,    sparks},
        {core_hit,             0,    none,   0,    {1, 0.14f, 0.16f},    15,   40, 2,     260, 0,    sparks},
        {breath_hit,           12,   splash, 3,    {1, 0.5f, 0.12f},     30,   10, 1.2f,  220, 18,   drops },
    });
}();
// clang-format on
static_assert(table_is_complete(EVENT_KIND_TABLE, &EventLook::kind));

// The reference points into the constant table and stays valid for the whole run. The index is not
// checked: a number beyond the last kind, perhaps cast from raw data, would read past the end.
constexpr const EventLook& event_look(EventKind kind) {
    return EVENT_KIND_TABLE[size_t(kind)];
}
