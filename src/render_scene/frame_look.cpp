/*
 * Picks the look settings of one picture from the panel's light and dark sets. frame_look_choose
 * settles the two sets first, then the share of the dark one, and last has look_blend go through
 * them setting by setting. Switches and numbers follow separate rules that must agree: where only
 * one set has a fading effect, its switch stays on while its strength runs towards 0.
 */
#include "render_scene/frame_look.h"

#include <algorithm>

#include "base/numbers.h"

namespace {

bool is_on(const LookValues& values, size_t toggle) {
    return values[toggle] > 0.5f;
}

// Effects that fade with their strength, so that they need not jump when only one set has them.
bool fades(size_t toggle) {
    constexpr LookIndex FADING[] = {LOOK_PALETTE, LOOK_ACCENT, LOOK_OUTLINE, LOOK_SMEAR,
                                    LOOK_FLASH,   LOOK_FLOW,   LOOK_FOG,     LOOK_AIR,
                                    LOOK_SHAFTS,  LOOK_DUST};
    return std::ranges::count(FADING, toggle) > 0;
}
bool is_strength(size_t index) {
    // blend_number scales these towards 0 when the other set has the effect off, so 0 must stand
    // for no effect in each of them.
    constexpr LookIndex STRENGTHS[] = {LOOK_PALETTE_AMOUNT, LOOK_ACCENT_GREY,  LOOK_OUTLINE_POWER,
                                       LOOK_OUTLINE_EDGE,   LOOK_SMEAR_LENGTH, LOOK_FLASH_POWER,
                                       LOOK_FLOW_POWER,     LOOK_FOG_POWER,    LOOK_AIR_POWER,
                                       LOOK_SHAFT_POWER,    LOOK_DUST_POWER};
    return std::ranges::count(STRENGTHS, index) > 0;
}

float blend_number(const LookValues& light, const LookValues& dark, float share,
                   const LookSetting& setting) {
    const float l = light[setting.index];
    const float d = dark[setting.index];
    const bool on_light = is_on(light, setting.switch_above);
    const bool alone = setting.switch_above == setting.index;
    // Mixing makes sense only if both sets use the number, or if it is its own switch.
    if (alone || on_light == is_on(dark, setting.switch_above)) return mix(l, d, share);
    // A strength of 40 that only the light set has on becomes 30 at a share of 0.25.
    if (is_strength(setting.index)) return on_light ? l * (1 - share) : d * share;
    // The set with the effect off has no use for its number, so the other's is taken unmixed.
    return on_light ? l : d;
}

float blend_switch(float light, float dark, float share, const LookSetting& setting) {
    // This comes first, or a fading effect that only the light set has would stay on at a full
    // share.
    if (share >= 1) return dark;
    if (fades(setting.index)) return std::max(light, dark);
    return share < 0.5f ? light : dark;
}

// Whoever changes one of the two sets sees nothing of the other.
bool panel_shows_set(const LookPanel& panel) {
    return panel.open && panel.row >= LOOK_FIRST_SETTING &&
           !look_is_common(panel.row - LOOK_FIRST_SETTING);
}

float dark_share_choose(const LookPanel& panel, float darkness) {
    if (panel.open && panel.compare) return 0;
    if (panel_shows_set(panel)) return panel.edited;
    const LookValues& light = panel.look.light;
    // The power is a percentage: darkness 0.5 with a power of 80 gives a share of 0.4.
    return is_on(light, LOOK_GLOOM) ? darkness * light[LOOK_GLOOM_POWER] / 100 : 0;
}

}  // namespace

LookValues look_blend(const LookValues& light, const LookValues& dark, float share) {
    LookValues out = light;
    if (share <= 0) return out;
    for (const LookSetting& setting : LOOK_SETTINGS) {
        if (look_is_common(setting.index)) continue;
        out[setting.index] =
            setting.kind == LookKind::number
                ? blend_number(light, dark, share, setting)
                : blend_switch(light[setting.index], dark[setting.index], share, setting);
    }
    return out;
}

FrameLook frame_look_choose(const LookPanel& panel, float darkness) {
    FrameLook out{.light = panel.look.light, .dark = panel.look.dark};
    if (panel.open && panel.compare) {
        out.light = look_bare_values();
        look_set_value(out.light, LOOK_ROWS, panel.look.light[LOOK_ROWS]);
        // Both sets are now alike, and dark_share_choose returns 0 for the same condition.
        out.dark = out.light;
    }
    out.dark_share = dark_share_choose(panel, darkness);
    out.values = look_blend(out.light, out.dark, out.dark_share);
    return out;
}
