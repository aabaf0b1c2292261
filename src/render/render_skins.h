#pragma once

#include <span>

#include "render/render_resources.h"

// The skin of each rig on the card: its texture, and a relief that follows from its brightness.

// Empty layers for so many rigs.
void skins_make(const RenderDevice& card, size_t rigs, RenderResources& out);

// Paints the skins of these models where a frame shows them for the first time. All at once would
// be the longest part of the program's start, so of the others each frame paints one.
void skins_paint(const RenderDevice& card, std::span<const NamedRig> rigs,
                 std::span<const Inst> insts, RenderResources& out);
