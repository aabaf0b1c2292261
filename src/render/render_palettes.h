#pragma once

#include <cstddef>
#include <cstdint>

struct FrameLook;
struct Renderer;

// What a palette on the card was made from.
struct PaletteState {
    size_t theme = 0;
    float colours = 0;
    float shift = 0;

    bool operator==(const PaletteState&) const = default;
};

// Makes the palettes of the picture anew when they have changed. `sector` is the number that
// decides its look.
void render_palettes_update(Renderer& renderer, const FrameLook& look, uint32_t sector);
