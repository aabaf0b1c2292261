/*
 * Paints small pictures of figures, ammunition and pickups from lists of coloured shapes.
 * texture_build_sprite looks up a side, a seed and a list in SPRITE_TABLE, while
 * texture_build_marine_sprite makes its list from the colour it is given. Both hand the list to
 * shapes_paint, which starts from transparent texels, draws the shapes in order and then varies
 * the brightness. Order matters twice: a later shape hides an earlier one, and the table is
 * indexed by the enum.
 */
#include "textures/sprites.h"

#include <span>

#include "base/tables.h"
#include "textures/paint.h"

namespace {

// A shape lies in the rows and columns given, both ends included.
enum class Form : uint8_t { box, ellipse, disc };

// The four edges serve all forms: shape_covers works out centre and radii from them. As both ends
// count, equal top and bottom give a shape one row high.
struct Shape {
    Form form;
    int top;
    int bottom;
    int left;
    int right;
    uint32_t colour;
};

// Rows come before columns here, while ellipse and disc take the column x first. All are plain
// ints, so a mix-up still compiles. box(46, 60, 24, 28) is 15 rows high and 5 columns wide.
constexpr Shape box(int top, int bottom, int left, int right, uint32_t colour) {
    return {Form::box, top, bottom, left, right, colour};
}
// ellipse(32, 42, 8, 13) spans columns 24 to 40 and rows 29 to 55. Both radii must be above 0,
// because shape_covers divides by them.
constexpr Shape ellipse(int x, int y, int rx, int ry, uint32_t colour) {
    return {Form::ellipse, y - ry, y + ry, x - rx, x + rx, colour};
}
constexpr Shape disc(int x, int y, int radius, uint32_t colour) {
    return {Form::disc, y - radius, y + radius, x - radius, x + radius, colour};
}

// Expects a texel already within the shape's edges, as the loops in shapes_paint supply; that is
// why a box needs no test.
bool shape_covers(const Shape& shape, int x, int y) {
    if (shape.form == Form::box) return true;
    const float rx = float(shape.right - shape.left) / 2;
    const float ry = float(shape.bottom - shape.top) / 2;
    const float dx = float(x) - float(shape.left) - rx;
    const float dy = float(y) - float(shape.top) - ry;
    // Whole squares are compared without a division, so rim texels are exact: at radius 5, the
    // texel 4 across and 3 down gives 16 + 9 = 25 and is covered.
    if (shape.form == Form::disc) return dx * dx + dy * dy <= rx * rx;
    // At the middle of an edge the sum is 1 and the texel is covered; at a corner of the bounds it
    // is 2 and the texel stays as it was.
    return dx / rx * (dx / rx) + dy / ry * (dy / ry) <= 1;
}

// Later shapes cover earlier ones.
Texture shapes_paint(size_t side, std::span<const Shape> shapes, uint32_t seed) {
    // Shapes are not clipped to the picture, so their edges must lie in 0 .. side - 1 on both
    // axes.
    Texture texture{.texels = std::vector(side * side, TRANSPARENT), .width = side};
    for (const Shape& shape : shapes)
        for (int y = shape.top; y <= shape.bottom; ++y)
            for (int x = shape.left; x <= shape.right; ++x)
                if (shape_covers(shape, x, y)) texture.texels[size_t(y) * side + x] = shape.colour;
    // Comes after all the shapes, so that each visible texel is scaled once, however many shapes
    // overlap there. A draw of one half gives a factor of about 1.
    texture_brightness_jitter(texture, seed, 0.88f, 0.24f);
    return texture;
}

// Three boxes make each hand: round column 18, row 49 they cover the same texels as a disc of
// radius 3. The eyes and mouth must follow the head that they lie on.
constexpr Shape GREY_FIGURE[] = {
    box(46, 60, 24, 28, 0x788276),  // legs and feet
    box(46, 60, 36, 40, 0x788276),   box(59, 62, 22, 29, 0x555F55),
    box(59, 62, 35, 42, 0x555F55),   ellipse(32, 42, 8, 13, 0x8A9484),
    box(32, 47, 16, 21, 0x7E887A),  // arms and hands
    box(32, 47, 43, 48, 0x7E887A),   box(46, 52, 18, 18, 0x687264),
    box(47, 51, 16, 20, 0x687264),   box(49, 49, 15, 21, 0x687264),
    box(46, 52, 46, 46, 0x687264),   box(47, 51, 44, 48, 0x687264),
    box(49, 49, 43, 49, 0x687264),   ellipse(32, 20, 12, 14, 0xA6B09E),  // head, eyes, mouth
    ellipse(27, 19, 3, 5, 0x080A0C), ellipse(37, 19, 3, 5, 0x080A0C),
    box(29, 30, 29, 35, 0x3C413A),
};

constexpr Shape ROBOT_FIGURE[] = {
    box(44, 58, 23, 29, 0x3C464E),  // legs and feet
    box(44, 58, 35, 41, 0x3C464E),   box(57, 62, 21, 30, 0x262C32),
    box(57, 62, 34, 43, 0x262C32),   ellipse(32, 36, 14, 15, 0x4E5C64),
    box(30, 40, 22, 42, 0x607078),   box(33, 35, 24, 40, 0x46C878),
    ellipse(16, 31, 8, 7, 0x6E7E86),                                     // shoulders
    ellipse(48, 31, 8, 7, 0x6E7E86), ellipse(32, 17, 10, 10, 0x58666E),  // head and visor
    box(15, 20, 24, 40, 0x46D282),   box(16, 17, 25, 39, 0xB4FFD2),
    box(36, 42, 44, 58, 0x2C323A),  // weapon
    box(34, 38, 52, 60, 0x1E2228),   box(35, 36, 55, 60, 0x46DC8C),
};

// Each eye is a cross of three boxes, the same texels as a disc of radius 2 round row 13.
constexpr Shape BEAST_FIGURE[] = {
    box(46, 62, 16, 27, 0x603E36),  // legs and feet
    box(46, 62, 37, 48, 0x603E36),     box(60, 63, 13, 28, 0x3C2824),
    box(60, 63, 36, 51, 0x3C2824),     ellipse(32, 34, 21, 19, 0x8C5442),
    ellipse(32, 38, 13, 12, 0xAA6C52), ellipse(9, 34, 8, 14, 0x7E4C3C),  // arms and claws
    ellipse(55, 34, 8, 14, 0x7E4C3C),  disc(8, 49, 5, 0xBEA08C),
    disc(56, 49, 5, 0xBEA08C),         ellipse(32, 14, 11, 10, 0x965C48),  // head and horns
    box(6, 10, 20, 24, 0x503C32),      box(6, 10, 40, 44, 0x503C32),
    box(11, 15, 28, 28, 0xFFC828),  // eyes
    box(12, 14, 27, 29, 0xFFC828),     box(13, 13, 26, 30, 0xFFC828),
    box(11, 15, 36, 36, 0xFFC828),     box(12, 14, 35, 37, 0xFFC828),
    box(13, 13, 34, 38, 0xFFC828),     box(19, 20, 28, 36, 0x321814),
};

constexpr Shape BULLET[] = {
    box(3, 14, 7, 8, 0xDCD278),
    box(1, 3, 6, 9, 0xFFF0B4),
    box(14, 15, 7, 8, 0xA09650),
};

constexpr Shape SHELL[] = {
    box(3, 13, 6, 9, 0x969CA6),    box(1, 3, 7, 8, 0xDC3C28),   box(11, 14, 4, 5, 0x5A606A),
    box(11, 14, 10, 11, 0x5A606A), box(13, 15, 6, 9, 0xFFB43C),
};

// The last two boxes cross to make the sign, 6 columns wide upright and 5 rows high across.
constexpr Shape HEALTH[] = {
    box(6, 27, 8, 23, 0xD2D8D2),   box(6, 7, 8, 23, 0x969C96),   box(9, 10, 9, 22, 0xE04838),
    box(12, 24, 13, 18, 0xD82818), box(16, 20, 9, 22, 0xD82818),
};

constexpr Shape ARMOUR[] = {
    ellipse(16, 12, 10, 9, 0x4682D2), box(12, 20, 6, 25, 0x4682D2), box(20, 26, 8, 23, 0x386CB4),
    box(22, 24, 10, 21, 0x28508C),    box(8, 14, 12, 20, 0x82BEF5), box(10, 12, 14, 18, 0xD2F0FF),
};

// The crate comes first, so that the cartridges, which reach down to row 13, show in front of its
// upper edge at rows 12 and 13.
constexpr Shape SHELLS[] = {
    box(12, 28, 4, 27, 0x8C3228), box(12, 14, 4, 27, 0xB44637), box(16, 17, 6, 25, 0x5A1E18),
    box(7, 13, 7, 10, 0xD2B450),  box(4, 6, 7, 10, 0xBE6E3C),   box(6, 13, 14, 17, 0xD2B450),
    box(4, 6, 14, 17, 0xBE6E3C),  box(7, 13, 21, 24, 0xD2B450), box(4, 6, 21, 24, 0xBE6E3C),
};

constexpr Shape NAILS[] = {
    box(13, 28, 4, 27, 0x464E5A), box(13, 15, 4, 27, 0x646E7C), box(5, 13, 6, 7, 0xD2D282),
    box(3, 5, 6, 7, 0xFAFAC8),    box(5, 13, 11, 12, 0xD2D282), box(3, 5, 11, 12, 0xFAFAC8),
    box(5, 13, 16, 17, 0xD2D282), box(3, 5, 16, 17, 0xFAFAC8),  box(5, 13, 21, 22, 0xD2D282),
    box(3, 5, 21, 22, 0xFAFAC8),
};

constexpr Shape ROCKETS[] = {
    box(14, 28, 4, 27, 0x3C5036), box(14, 16, 4, 27, 0x5A744E), box(9, 15, 8, 13, 0x969CA6),
    box(8, 15, 18, 25, 0x969CA6), box(6, 8, 8, 13, 0xD23C28),   box(6, 8, 18, 25, 0xD23C28),
};

// The first four boxes are nested, each 2 texels further in; in the opposite order the largest
// would hide the rest.
constexpr Shape CELLS[] = {
    box(6, 27, 8, 23, 0x283C48),   box(8, 25, 10, 21, 0x1E82A0), box(10, 23, 12, 19, 0x5ADCEB),
    box(12, 21, 14, 17, 0xDCFFFF), box(10, 23, 6, 8, 0x18222A),  box(10, 23, 23, 25, 0x18222A),
};

constexpr Shape FUSE[] = {
    box(14, 18, 8, 23, 0x2E2C26),  box(16, 16, 10, 21, 0xD29628), box(10, 20, 13, 18, 0x785C1E),
    box(11, 19, 14, 17, 0xFABE3C), box(13, 17, 15, 16, 0xFFE68C), box(8, 9, 12, 19, 0x3C382C),
};

struct SpriteRecipe {
    size_t side;
    uint32_t seed;
    std::span<const Shape> shapes;
};
// Rows follow the order of Sprite. Every side must hold the whole of its shapes.
constexpr SpriteRecipe SPRITE_TABLE[] = {
    {64, 0xA11E0001, GREY_FIGURE },
    {64, 0xA11E0003, ROBOT_FIGURE},
    {64, 0xA11E0003, BEAST_FIGURE},
    {16, 0xA11E0005, BULLET      },
    {16, 0xA11E0005, SHELL       },
    {32, 0xA11E0007, HEALTH      },
    {32, 0xA11E0007, ARMOUR      },
    {32, 0xA11E0009, SHELLS      },
    {32, 0xA11E0009, NAILS       },
    {32, 0xA11E000B, ROCKETS     },
    {32, 0xA11E000B, CELLS       },
    {32, 0xA11E000D, FUSE        },
};
// Catches a sprite without a row, but not two rows in the wrong order.
static_assert(std::size(SPRITE_TABLE) == ENUM_SIZE<Sprite>);

}  // namespace

Texture texture_build_sprite(Sprite sprite) {
    const auto& [side, seed, shapes] = SPRITE_TABLE[size_t(sprite)];
    return shapes_paint(side, shapes, seed);
}

// Shades are in steps of 1/256: a channel of 100 becomes 41, 59, 84, 139 and 175 from darker to
// lighter. Bright channels stop at 255, so a light colour loses contrast in its highlights.
Texture texture_build_marine_sprite(uint32_t colour) {
    const uint32_t darker = rgb_scaled(colour, 107u);
    const uint32_t dark = rgb_scaled(colour, 153u);
    const uint32_t mid = rgb_scaled(colour, 217u);
    const uint32_t light = rgb_scaled(colour, 358u);
    const uint32_t lighter = rgb_scaled(colour, 448u);
    const Shape shapes[] = {
        box(56, 62, 21, 30, darker),  // boots and legs
        box(56, 62, 34, 43, darker),   box(42, 58, 23, 29, colour),
        box(42, 58, 35, 41, colour),   box(46, 49, 22, 30, light),
        box(46, 49, 34, 42, light),    box(53, 55, 23, 29, dark),
        box(53, 55, 35, 41, dark),     ellipse(32, 33, 13, 14, colour),  // body and belt
        box(26, 38, 21, 43, light),    box(28, 30, 23, 41, lighter),
        box(36, 38, 23, 41, dark),     box(41, 44, 21, 43, darker),
        box(41, 44, 30, 34, 0x96823C), ellipse(15, 25, 9, 7, light),  // shoulders and arms
        ellipse(49, 25, 9, 7, light),  ellipse(15, 24, 6, 4, mid),
        ellipse(49, 24, 6, 4, mid),    box(30, 45, 10, 16, colour),
        box(30, 45, 48, 54, colour),   disc(13, 47, 4, dark),
        disc(51, 47, 4, dark),         ellipse(32, 14, 10, 11, colour),  // helmet and visor
        box(6, 9, 23, 41, light),      box(12, 18, 25, 39, 0x287878),
        box(12, 17, 26, 38, 0x78EBDC), box(13, 14, 27, 32, 0xD7FFFA),
        box(19, 23, 28, 36, dark),     box(20, 21, 30, 34, darker),
        box(34, 39, 14, 46, 0x262A30),  // rifle
        box(35, 37, 18, 44, 0x424850), box(36, 38, 44, 57, 0x424850),
        box(35, 39, 45, 48, 0x262A30), box(36, 37, 55, 57, 0x50C896),
        box(40, 47, 30, 36, 0x262A30), box(33, 40, 17, 21, 0x262A30),
    };
    // The lowest bit of blue is masked out, so 0x4682D2 and 0x4682D3 share a jitter pattern, and
    // the seed is odd for every colour.
    return shapes_paint(64, shapes, (colour & 0xFFFFFE) ^ 0xA11E1001);
}
