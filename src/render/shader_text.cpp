/*
 * Puts together the text of the shader: first the constants that it shares with the program, then
 * the two embedded sources. Numbers come from one table, and the sprite shapes from their enum,
 * whose names are read at compile time and written in capitals. A new shape thus reaches the
 * shader without an entry here.
 */
#include "render/shader_text.h"

#include <fmt/format.h>

#include <string_view>
#include <utility>

#include "base/embedded.h"
#include "base/tables.h"
#include "render_scene/drawn.h"
#include "render_scene/render_scene.h"
#include "rigs/rig.h"
#include "scene/scene.h"
#include "scene/wall_layers.h"

namespace {

struct ShaderNumber {
    std::string_view name;
    uint32_t value;
};
constexpr auto LAYERS = LEVEL_LAYER_BASES;
// Rock is two layers of the walls, so are the liquids, acid and melt. From THIN on, with the doors,
// relief is shallow.
constexpr auto SHADER_NUMBERS = std::to_array<ShaderNumber>({
    {"ROCKS",       uint32_t(LAYERS.wall + 7) },
    {"THIN",        uint32_t(LAYERS.door1)    },
    {"LIQUIDS",     uint32_t(LAYERS.door2 + 1)},
    {"TRIM",        TRIM_BIT                  },
    {"SMOOTH_ROCK", SMOOTH_ROCK_BIT           },
    {"DRAIN",       DRAIN_BIT                 },
    {"ABYSS",       ABYSS_BIT                 },
    {"C_GLOW",      GLOW_BIT                  },
    {"C_TEX",       SKIN_BIT                  },
    {"PLASMA",      PLASMA_PICTURE            },
    {"TILE",        PICTURE_TILE              },
});

// What the compiler writes as "Value = SpriteShape::halo" becomes HALO.
template <auto Value>
std::string capital_name() {
    const std::string_view text = __PRETTY_FUNCTION__;
    // Starts behind the first "::" after the value, so an enum inside a namespace would leave its
    // own name in the result. Compilers differ in what follows the name, hence the two end signs.
    const size_t start = text.find("::", text.find("Value = ")) + 2;
    std::string name;
    for (const char c : text.substr(start, text.find_first_of(";]", start) - start))
        name += c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c;
    return name;
}

template <size_t... Shape>
std::string shapes_text(std::index_sequence<Shape...>) {
    // The index is both the shape and its number in the shader, so the enum has to count up from 0
    // without gaps. The fold needs at least one shape.
    return (fmt::format("const {} = {}u;\n", capital_name<SpriteShape(Shape)>(), Shape) + ...);
}

}  // namespace

std::string shader_text(bool software, bool smooth) {
    // These two are printed as true or false, while the numbers below get a u and are unsigned in
    // the shader.
    std::string text = fmt::format("const SOFTWARE = {};\nconst SMOOTH = {};\n", software, smooth);
    for (const auto& [name, value] : SHADER_NUMBERS)
        text += fmt::format("const {} = {}u;\n", name, value);
    text += shapes_text(std::make_index_sequence<ENUM_SIZE<SpriteShape>>());
    return text.append(embedded_file("shader", "scene.wgsl"))
        .append(embedded_file("shader", "sky.wgsl"));
}
