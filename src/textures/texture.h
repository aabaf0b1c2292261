#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>
#include <vector>

// A texel of this value is left out where the picture is drawn.
constexpr uint32_t TRANSPARENT = 0x00FF00FF;

// A picture of 0x00RRGGBB texels, row by row. Its height is the texel count over the width.
struct Texture {
    std::vector<uint32_t> texels{};
    std::vector<Texture> mips{};  // level 1 first; only world surfaces have them
    size_t width = 0;

    size_t height() const { return width ? texels.size() / width : 0; }
};

// The pictures of one look. Sizes are 64 x 64 unless a comment says otherwise.
struct TextureSet {
    std::vector<Texture> wall_specials{};  // riveted panels, dark ribs, metal tiles
    std::vector<Texture> tall_walls{};     // 7 of 64 x 128, picked by the style of a cell
    std::vector<Texture> floors{};         // 7
    std::vector<Texture> ceilings{};       // 7
    Texture tread_plate{};
    Texture hazard_panel{};
    Texture door_panel_red{};  // status lamp
    Texture planet{};

    // In the air, the same in every look.
    Texture plasma_ball{};    // 32 x 32
    Texture bullet_sprite{};  // 16 x 16
    Texture shell_sprite{};   // 16 x 16
    Texture item_icon_1{};    // icons are 32 x 32
    Texture item_icon_2{};
    Texture item_icon_3{};
    Texture item_icon_4{};
    Texture item_icon_5{};
    Texture item_icon_6{};
    Texture item_icon_7{};
    std::vector<Texture> explosion_frames{};  // 7, the first the smallest
    Texture vortex{};

    // No frame shows these yet.
    Texture figure_sprite_1{};
    Texture figure_sprite_2{};
    Texture figure_sprite_3{};
    std::vector<Texture> marine_sprites{};  // by colour
    std::vector<Texture> photo_textures{};
    Texture door_panel_green{};
    Texture indicator_lit{};
    Texture indicator_unlit{};
    Texture lamp_glow{};  // 32 x 32
};

// Those alone that hang in the air: things, shots and blasts.
TextureSet textures_build_icons();

// All that frames show, for a sector's look.
TextureSet textures_build_drawn(uint32_t look);

// The same, and those that no frame shows.
TextureSet textures_build_set(uint32_t look);

// Pictures of 64 x 64 from a text with one a line: a name and the numbers r,g,b,r,g,b of its
// texels. A line that is no whole picture adds none.
std::vector<Texture> photo_list_parse(std::string_view text);
