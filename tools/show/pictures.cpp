/*
 * Builds the textures of one sector and lays them out on a PNG sheet, twelve to a line. They are
 * first gathered into one flat list, whose order alone decides where each lands. Transparent
 * texels are skipped, so the sheet's zero stays there.
 */
#include <fmt/format.h>

#include "base/text.h"
#include "png.h"
#include "show.h"
#include "textures/texture.h"

namespace {

constexpr size_t COLUMNS = 12;
constexpr size_t STEP = 68;  // from one picture to the next

std::vector<Texture> all_pictures(const TextureSet& set) {
    std::vector<Texture> out{set.tread_plate,      set.hazard_panel,  set.door_panel_red,
                             set.door_panel_green, set.indicator_lit, set.indicator_unlit};
    for (const auto* list : {&set.wall_specials, &set.floors, &set.ceilings, &set.photo_textures,
                             &set.marine_sprites, &set.explosion_frames})
        out.insert(out.end(), list->begin(), list->end());
    for (const Texture* texture :
         {&set.figure_sprite_1, &set.figure_sprite_2, &set.figure_sprite_3, &set.plasma_ball,
          &set.bullet_sprite, &set.shell_sprite, &set.item_icon_1, &set.item_icon_2,
          &set.item_icon_3, &set.item_icon_4, &set.item_icon_5, &set.item_icon_6, &set.item_icon_7,
          &set.planet, &set.lamp_glow, &set.vortex})
        out.push_back(*texture);
    while (out.size() % COLUMNS != 0)
        out.emplace_back();  // the tall ones last, in rows of their own
    out.insert(out.end(), set.tall_walls.begin(), set.tall_walls.end());
    return out;
}

int pictures_show(Words words) {
    const auto look = text_number<uint32_t>(words.empty() ? "0" : words[0]);
    if (!look || words.size() > 2) return 1;
    const std::vector<Texture> pictures = all_pictures(textures_build_set(*look));
    const size_t width = COLUMNS * STEP;
    // The division rounds down, so one added line takes in a last line that is not full, and the
    // other leaves room for pictures taller than a step. 65 pictures give 5 + 2 = 7 lines, or 476
    // pixels.
    const size_t height = (pictures.size() / COLUMNS + 2) * STEP;
    std::vector<uint32_t> sheet(width * height);
    for (size_t i = 0; i < pictures.size(); ++i) {
        const Texture& picture = pictures[i];
        const size_t corner = i / COLUMNS * STEP * width + i % COLUMNS * STEP;
        for (size_t texel = 0; texel < picture.texels.size(); ++texel)
            if (picture.texels[texel] != TRANSPARENT)
                sheet[corner + texel / picture.width * width + texel % picture.width] =
                    picture.texels[texel];
    }
    const std::string path = words.size() == 2 ? words[1] : "pictures.png";
    png_write(path, sheet, int(width), int(height));
    fmt::print("{}: {} pictures\n", path, pictures.size());
    return 0;
}

const bool added =
    show_add({"pictures", "SECTOR [PNG]", "what the processor draws with", pictures_show});

}  // namespace
