/*
 * Turns the texture of each rig into two layers on the card: its colours, with the glow in the
 * alpha, and a relief worked out from its brightness. skins_make lays out empty layers and has to
 * run first, since skins_paint goes by the list of painted layers that it sets up. skins_paint
 * settles which layers are due, works out their images in parallel, then writes them to the card
 * one after another. A layer has the number of its rig.
 */
#include "render/render_skins.h"

#include <algorithm>
#include <bit>

#include "base/numbers.h"
#include "base/parallel.h"

namespace {

constexpr uint32_t SIDE = 256;
// Down to a single pixel: 256 takes nine bits, so the levels are 256, 128 and so on to 1.
constexpr size_t LEVELS = std::bit_width(SIDE);

struct SkinSource {
    std::vector<uint32_t> texels{};
    size_t side = 0;
};

SkinSource skin_source(const Rig& rig) {
    // A rig without a texture gets plain grey. Its side must not be 0, because the painters take
    // remainders by it.
    if (rig.tex_size == 0) return {std::vector<uint32_t>(16, 0x808080), 4};
    return {rig.texels, rig.tex_size};
}

float brightness(uint32_t texel) {
    return 3 * float(texel >> 16 & 255) + 6 * float(texel >> 8 & 255) + float(texel & 255);
}

MipChain skin_colours(const SkinSource& skin) {
    std::vector<Vec4> image(SIDE * SIDE);
    for (size_t i = 0; i < image.size(); ++i) {
        const size_t x = i % SIDE % skin.side, y = i / SIDE % skin.side;
        const uint32_t texel = skin.texels[y * skin.side + x];
        image[i] = {float(texel >> 16 & 255), float(texel >> 8 & 255), float(texel & 255),
                    texel & GLOW_BIT ? 255.0f : 0.0f};
    }
    return texture_mips_rgba8(std::move(image), SIDE, SIDE);
}

MipChain skin_reliefs(const SkinSource& skin) {
    const auto at = [&skin](size_t x, size_t y) {
        // The weights of brightness add up to 10, so white gives 10 * 255 = 2550 and the result
        // lies between 0 and 1.
        return brightness(skin.texels[y % skin.side * skin.side + x % skin.side]) / 2550;
    };
    const auto slope = [](float before, float after) {
        // Equal neighbours give 127.5, the middle of the byte, which stands for flat.
        return (clamp((before - after) * 2.2f, -0.9f, 0.9f) * 0.5f + 0.5f) * 255;
    };
    std::vector<Vec4> image(SIDE * SIDE);
    for (size_t i = 0; i < image.size(); ++i) {
        const size_t x = i % SIDE, y = i / SIDE;
        const float gloss = std::min(at(x, y) * 0.9f + 0.08f, 0.85f);
        // Adding 255 before the remainder steps one back without going below zero, so the slope at
        // x = 0 looks at x = 255.
        image[i] = {slope(at((x + 255) % 256, y), at((x + 1) % 256, y)),
                    slope(at(x, (y + 255) % 256), at(x, (y + 1) % 256)), gloss * 255, 255};
    }
    return texture_mips_rgba8(std::move(image), SIDE, SIDE);
}

// Layers that these models need and that are still empty, and one more as long as there are any.
std::vector<size_t> layers_wanted(std::vector<bool>& painted, std::span<const Inst> insts) {
    std::vector<size_t> wanted;
    const auto want = [&](size_t layer) {
        if (layer >= painted.size() || painted[layer]) return;
        // Marked before it is painted, so that a second model with the same rig does not ask for
        // it again.
        painted[layer] = true;
        wanted.push_back(layer);
    };
    for (const Inst& inst : insts) want(inst.layer);
    // With no empty layer left the search ends at painted.size(), which `want` turns away.
    want(size_t(std::ranges::find(painted, false) - painted.begin()));
    return wanted;
}

}  // namespace

void skins_make(const RenderDevice& card, size_t rigs, RenderResources& out) {
    out.skins = gpu_texture_layers_make(card.device, SIDE, SIDE, rigs, LEVELS);
    out.skin_relief = gpu_texture_layers_make(card.device, SIDE, SIDE, rigs, LEVELS);
    out.skins_painted.assign(rigs, false);
}

void skins_paint(const RenderDevice& card, std::span<const NamedRig> rigs,
                 std::span<const Inst> insts, RenderResources& out) {
    const std::vector<size_t> layers = layers_wanted(out.skins_painted, insts);
    std::vector<MipChain> colours(layers.size()), reliefs(layers.size());
    parallel_for(layers.size(), [&](size_t i) {
        const SkinSource skin = skin_source(rigs[layers[i]].rig);
        colours[i] = skin_colours(skin);
        reliefs[i] = skin_reliefs(skin);
    });
    for (size_t i = 0; i < layers.size(); ++i) {
        gpu_texture_write_layer(card, out.skins.texture, SIDE, SIDE, layers[i], colours[i]);
        gpu_texture_write_layer(card, out.skin_relief.texture, SIDE, SIDE, layers[i], reliefs[i]);
    }
}
