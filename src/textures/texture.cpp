/*
 * Puts together the pictures of a look in three stages, each starting from the set of the one
 * before: icons, then all that frames show, then the rest. Surfaces are computed in their plain
 * colours and then turned by look_tint, which overwrites them in place. A surface must pass
 * through it once only, since a second pass would tint the tinted colours. The photo textures come
 * from an embedded text that photo_list_parse reads.
 */
#include "textures/texture.h"

#include <algorithm>
#include <initializer_list>
#include <span>

#include "base/embedded.h"
#include "base/text.h"
#include "textures/paint.h"
#include "textures/sprites.h"
#include "textures/surfaces.h"
#include "textures/tints.h"

namespace {

constexpr size_t PHOTO_SIDE = 64;

Texture tinted(const Texture& source, const Mat3& tint) {
    // Takes over texels and width but no mips, so smaller levels have to be made after the tint.
    Texture out{.texels = source.texels, .width = source.width};
    for (uint32_t& texel : out.texels) {
        // The mark must keep its exact value; tinted, it would turn into a colour that is drawn.
        if (texel == TRANSPARENT) continue;
        const Vec3 colour =
            tint * Vec3{float(texel >> 16), float(texel >> 8 & 255), float(texel & 255)};
        // Rows of a tint may add up to more than 1: white under GREEN_TINT has a red of 280.5
        // here.
        texel = rgb(colour.x, colour.y, colour.z);
    }
    return out;
}

// Turns the surfaces to the colours of a look; look 0 has them as they were made.
void look_tint(std::initializer_list<std::span<Texture>> surfaces, uint32_t look) {
    constexpr const Mat3* TURNS[] = {&GREEN_TINT, &VIOLET_TINT, &RUST_TINT, &COLD_TINT, &SAND_TINT};
    // Must come before `look - 1`, which would wrap around for 0.
    if (look == 0) return;
    // Looks beyond the fifth start over: 1 and 6 are both green. The spans point into the caller's
    // set, so the assignment replaces its textures.
    for (const std::span<Texture> list : surfaces)
        for (Texture& texture : list) texture = tinted(texture, *TURNS[(look - 1) % 5]);
}

// Lets a single picture stand in a list beside whole vectors. The span owns nothing.
std::span<Texture> one(Texture& texture) {
    return {&texture, 1};
}

}  // namespace

TextureSet textures_build_icons() {
    TextureSet set;
    set.plasma_ball = texture_build_plasma_ball();
    set.bullet_sprite = texture_build_sprite(Sprite::bullet);
    set.shell_sprite = texture_build_sprite(Sprite::shell);
    set.item_icon_1 = texture_build_sprite(Sprite::health);
    set.item_icon_2 = texture_build_sprite(Sprite::armour);
    set.item_icon_3 = texture_build_sprite(Sprite::shells);
    set.item_icon_4 = texture_build_sprite(Sprite::nails);
    set.item_icon_5 = texture_build_sprite(Sprite::rockets);
    set.item_icon_6 = texture_build_sprite(Sprite::cells);
    set.item_icon_7 = texture_build_sprite(Sprite::fuse);
    set.explosion_frames = texture_build_explosion();
    set.vortex = texture_build_vortex();
    return set;
}

TextureSet textures_build_drawn(uint32_t look) {
    TextureSet set = textures_build_icons();
    set.wall_specials = texture_build_wall_specials();
    set.tread_plate = texture_build_tread_plate();
    set.planet = texture_build_planet();
    set.door_panel_red = texture_build_door_panel(false);
    set.hazard_panel = texture_build_hazard_panel();
    set.tall_walls = texture_build_tall_walls();
    set.floors = texture_build_floors();
    set.ceilings = texture_build_ceilings();
    // Icons and the door panel are not listed and keep their colours in each look.
    look_tint({set.wall_specials, set.tall_walls, set.floors, set.ceilings, one(set.tread_plate),
               one(set.planet), one(set.hazard_panel)},
              look);
    return set;
}

TextureSet textures_build_set(uint32_t look) {
    TextureSet set = textures_build_drawn(look);
    set.figure_sprite_1 = texture_build_sprite(Sprite::grey_figure);
    set.figure_sprite_2 = texture_build_sprite(Sprite::robot_figure);
    set.figure_sprite_3 = texture_build_sprite(Sprite::beast_figure);
    for (const uint32_t colour : {0x469678, 0xBE483C, 0xAA9637, 0x5F73CD})
        set.marine_sprites.push_back(texture_build_marine_sprite(colour));
    set.photo_textures = photo_list_parse(embedded_file("textures", "surfaces.txt"));
    // On their own, because textures_build_drawn has already tinted its surfaces. The panels and
    // the glow built below stay untinted.
    look_tint({set.photo_textures}, look);
    set.door_panel_green = texture_build_door_panel(true);
    set.indicator_lit = texture_build_indicator_panel(true);
    set.indicator_unlit = texture_build_indicator_panel(false);
    set.lamp_glow = texture_build_lamp_glow();
    return set;
}

std::vector<Texture> photo_list_parse(std::string_view text) {
    std::vector<Texture> pictures;
    for (std::string_view line : text_lines(text)) {
        line = text_trim(line);
        if (line.starts_with('#')) continue;
        // Taken off first so that digits in a name are not read as texels.
        text_take_word(line);  // its name
        std::vector<uint32_t> numbers;
        for (const std::string_view word : text_words(line))
            for (const std::string_view piece : text_split(word, ','))
                if (const auto number = text_number<uint32_t>(piece)) numbers.push_back(*number);
        // Whole texels are counted: 12288 numbers make 4096, and one or two left over do no harm,
        // as the loop below stops before them. A blank line has none and is dropped here.
        if (numbers.size() / 3 != PHOTO_SIDE * PHOTO_SIDE) continue;
        // Held to 255, as a larger number would spill into the channel beside it.
        const auto channel = [&](size_t i) { return std::min(numbers[i], 255u); };
        Texture picture{.width = PHOTO_SIDE};
        for (size_t i = 0; i + 2 < numbers.size(); i += 3)
            picture.texels.push_back(channel(i) << 16 | channel(i + 1) << 8 | channel(i + 2));
        pictures.push_back(std::move(picture));
    }
    return pictures;
}
