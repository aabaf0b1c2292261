/*
 * Keeps the two palettes on the card, light and dark, in step with the look. Each set remembers
 * the state it was last built from, and only a different state leads to a new lookup cube and a
 * new colour list.
 */
#include "render/render_palettes.h"

#include "base/numbers.h"
#include "render/palette.h"
#include "render/render.h"

namespace {

// Set 0 is the light one.
void palette_update(Renderer& renderer, size_t set, const LookValues& values, uint32_t sector) {
    // A palette that is switched off keeps its old texture and state, so switching it on again
    // unchanged costs nothing.
    if (values[LOOK_PALETTE] <= 0.5f) return;
    const PaletteState state{palette_theme(sector), values[LOOK_PALETTE_COLORS],
                             values[LOOK_PALETTE_SHIFT] / 100};
    std::optional<PaletteState>& last = renderer.palettes[set];
    if (last == state) return;
    last = state;
    const SectorPalette palette =
        palette_build(sector, truncate_to<size_t>(state.colours), state.shift);
    const std::vector<uint32_t> cube = palette_lookup_build(palette);
    std::vector<Vec4> colours;
    for (const Vec3& colour : palette.colours) colours.push_back({colour.x, colour.y, colour.z, 1});
    const RenderResources& fixed = renderer.resources;
    gpu::queue_write_texture(renderer.card.queue,
                             {.texture = (set == 0 ? fixed.lookup : fixed.lookup_dark).texture},
                             cube.data(), cube.size() * sizeof(uint32_t),
                             {.bytes_per_row = LOOKUP_SIDE * 4, .rows_per_image = LOOKUP_SIDE},
                             {LOOKUP_SIDE, LOOKUP_SIDE, LOOKUP_SIDE});
    // Both sets share one buffer: set 0 starts at its beginning, set 1 at half of PALETTE_LIMIT.
    gpu::queue_write_buffer(renderer.card.queue, fixed.palette,
                            set * PALETTE_LIMIT / 2 * sizeof(Vec4), colours.data(),
                            colours.size() * sizeof(Vec4));
}

}  // namespace

void render_palettes_update(Renderer& renderer, const FrameLook& look, uint32_t sector) {
    palette_update(renderer, 0, look.light, sector);
    // The dark set is left stale while it has no share.
    if (look.dark_share > 0) palette_update(renderer, 1, look.dark, sector);
}
