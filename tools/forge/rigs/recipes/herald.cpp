/*
 * Builds one large rig and its clips for three forms. Shapes are written once for the ray ahead
 * and turned into place by on_ray. For the clips, a placement is worked out as a Frame and say()
 * turns it into pose text, which standing(), ring_of(), crown() and lids() string together.
 * drawn() samples such text at even times to make the rows of a clip. Pivots given to say() must
 * be those given to part(), and the first pose of a form repeats the last pose of the one before,
 * so the numbers of neighbouring clips depend on each other.
 */
#include <cstdio>
#include "../kit.h"

// THE HERALD: a bud of eight plates on six legs under a crown of claws; then a lamp in a ring of
// plates; then a tall spider that wears them. All of it stands in rays round one axis, so shapes
// and poses are told for the ray ahead.

namespace {
// Holds a rotation and a shift. The axes must stay at unit length and square to each other,
// because back() and say() count on it.
struct Frame {
    Vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1}, at;
};  // where the axes point and where the middle lies
// The defaults are the third form at rest: body raised by 90, hood by 40. Clips change only what
// they need and end on these values to meet the "tall" pose.
struct Stance {
    Vec body{0, 90, 0};
    float hood = 40, lean = 0;
    Vec feet[6] = {};
};  // third form; feet: away from their rest, along their own ray
}  // namespace
// Turns without shifting, which is right for directions and axes; the operator below adds the
// shift and is meant for points.
static Vec turn(const Frame& f, Vec p) {
    return f.x * p.x + f.y * p.y + f.z * p.z;
}
static Vec operator*(const Frame& f, Vec p) {
    return turn(f, p) + f.at;
}
// The right-hand frame acts first. Long products further down are therefore read from right to
// left.
static Frame operator*(const Frame& a, const Frame& b) {
    return {turn(a, b.x), turn(a, b.y), turn(a, b.z), a * b.at};
}
// The inverse: rows and columns of the rotation swap, then the shift is turned back and negated.
// This holds for pure rotations only, not for a scaled frame.
static Frame back(const Frame& f) {
    Frame r{{f.x.x, f.y.x, f.z.x}, {f.x.y, f.y.y, f.z.y}, {f.x.z, f.y.z, f.z.z}, {}};
    r.at = turn(r, f.at) * -1;
    return r;
}
static Frame ray(float degrees) {  // from ahead to the right
    float c = cosine(degrees * 0.0174533f), s = sine(degrees * 0.0174533f);
    return {{c, 0, s}, {0, 1, 0}, {-s, 0, c}, {}};
}
static Frame tilt(Vec pivot, float degrees) {  // the top leans outward, along the ray ahead
    float c = cosine(degrees * 0.0174533f), s = sine(degrees * 0.0174533f);
    Frame f{{c, -s, 0}, {s, c, 0}, {0, 0, 1}, {}};
    // Makes the pivot stay put: f * pivot = turn(f, pivot) + pivot - turn(f, pivot) = pivot.
    f.at = pivot - turn(f, pivot);
    return f;
}
static std::string number(float v) {
    char s[24];
    snprintf(s, sizeof s, "%.2f", v);
    return s;
}
// Splits the rotation into nod, then roll, then yaw, and gives the shift as the way the pivot
// itself travels. tilt(pivot, 30) becomes "nod-30" with no shift. The clamp keeps rounding from
// pushing the sine past 1, where there is no angle. Near a roll of 90 degrees nod and yaw can no
// longer be told apart. The leading "; " lets results be joined end to end.
static std::string say(const std::string& part, Vec pivot,
                       const Frame& f) {  // a placement in the words of a pose
    const float deg = 57.29578f;
    Vec m = f * pivot - pivot;
    return "; " + part + " nod" + number(arc_tangent(f.x.y, f.y.y) * deg) + " roll" +
           number(arc_sine(std::fmax(-1.f, std::fmin(1.f, -f.z.y))) * deg) + " yaw" +
           number(arc_tangent(-f.z.x, f.z.z) * deg) + " x" + number(m.x) + " y" + number(m.y) +
           " z" + number(m.z);
}

// Joints of the leg on the ray ahead. herald_leg places its parts on them and standing() bends the
// leg by them, so shapes and poses stay in agreement only while both use these values.
const Vec HEART{0, 189, 0}, HIP{66, 84, 0}, KNEE{164, 128, 0}, ANKLE{165, 12, 0}, NECK{0, 250, 0};
const float SEAM = 11.46f;
static float leg_ray(int n) {
    return 60.f * (n - 1);
}
// A plate sits midway between two seams: plate 1 at 33.96 degrees, with seams at 11.46 and 56.46.
static float wall_ray(int n) {
    return SEAM + 22.5f + 45 * (n - 1);
}
static float tine_ray(int n) {
    return 360 / 7.f * (n - 1);
}
static std::string name(const char* what, int n) {
    return what + std::to_string(n);
}

static void on_ray(Rig& r, float degrees, const std::function<void()>& shapes) {
    Frame f = ray(degrees);
    placed(r, shapes, [=](Vec p) { return f * p; });
}

// The limits and radii repeat the outline of the hood drum in herald_cage: 119 up to y 227, 86 at
// y 268, 58 at y 294. Change that drum and this bend must follow, or the ribs leave its surface.
static Vec round_hood(Vec p) {  // bends an upright thing over an edge of the hood
    float r = p.y < 227   ? 119
              : p.y < 268 ? 119 - (p.y - 227) * 33 / 41
                          : 86 - (p.y - 268) * 28 / 26;
    return {p.x + r, p.y, p.z};
}

// ---- shapes --------------------------------------------------------------------------------
static void herald_cage(Rig& r) {
    part(r, "chassis", "-", HEART);
    drum(r, {.from = {0, 72, 0},
             .to = {0, 122, 0},
             .shape = {{0, 30}, {0.2, 46}, {0.6, 74}, {0.84, 87}, {1, 84}},
             .sides = 12,
             .skin = TRIM});  // hub
    drum(r, {.from = {0, 118, 0},
             .to = {0, 148, 0},
             .shape = {{0, 34}, {1, 17}},
             .sides = 8,
             .skin = BRASS});  // socket of the heart
    // The rods end at y 264. The hood's lower edge is at 204 and rises by up to 56 in "split", to
    // 260, so the rods still reach into it.
    for (int i = 0; i < 4; ++i)
        on_ray(r, 45.f + 90 * i, [&] {
            beam(r, {.from = {50, 112, 0},
                     .to = {50, 264, 0},
                     .shape = {{0, 8}, {1, 5}},
                     .skin = TRIM});
        });  // rods on which the hood rises

    part(r, "core", "chassis", HEART);
    drum(r, {.from = {0, 173, 0},
             .to = {0, 205, 0},
             .shape = {{0, 30}, {0.5, 34}, {1, 30}},
             .sides = 10,
             .glow = 0xFF1219});
    // Each cap starts 15 from the centre while the middle drum reaches 16, and it is slightly
    // narrower there, so the pieces overlap without a gap.
    for (float s : {-1.f, 1.f})
        drum(r, {.from = {0, 189 + 15 * s, 0},
                 .to = {0, 189 + 34 * s, 0},
                 .shape = {{0, 29.6f}, {0.55, 22}, {1, 9}},
                 .sides = 10,
                 .glow = 0xC4080E});  // darker toward its poles
    // A part of its own so that clips can spin it by yaw. Its axis is slanted, which makes the
    // spin visible as a wobble.
    part(r, "pulse", "core", HEART);
    ring(r, {.at = HEART,
             .axis = {0.35, 1, 0},
             .radius = 37,
             .wide = 4,
             .deep = 9,
             .sides = 12,
             .glow = 0xFFD8C0});

    part(r, "shock", "chassis", NECK);
    // Turned back by half a side, so the eight edges of the drum fall on the seam rays where the
    // ribs are laid.
    on_ray(r, SEAM - 22.5f, [&] {
        drum(r, {.from = {0, 204, 0},
                 .to = {0, 304, 0},
                 .shape = {{0, 106}, {0.05, 119}, {0.23, 119}, {0.64, 86}, {0.9, 58}, {1, 50}},
                 .sides = 8});
    });  // hood
    drum(r, {.from = {0, 210, 0},
             .to = {0, 198, 0},
             .shape = {{0, 80}, {1, 48}},
             .sides = 8,
             .skin = BRASS});  // its inner side, a lampshade
    for (int n = 1; n <= 8; ++n)
        on_ray(r, SEAM + 45 * (n - 1), [&] {
            // The bend is nested inside the turn because round_hood pushes along x, which is
            // outward only while the rib still stands on the ray ahead.
            placed(
                r,
                [&] {
                    beam(r, {.from = {0, 206, 0},
                             .to = {0, 300, 0},
                             .shape = {{0, 7, 10}, {0.22, 9, 11}, {0.62, 9, 11}, {1, 8, 10}},
                             .skin = BRASS});
                },  // ribs over the edges
                [](Vec p) { return round_hood(p); });
        });
    drum(r, {.from = {0, 290, 0},
             .to = {0, 312, 0},
             .shape = {{0, 68}, {0.2, 74}, {0.8, 74}, {1, 66}},
             .sides = 14,
             .skin = BRASS});  // band of the crown
    // Both spans are spelled out with the lower end first; multiplying one span by z would turn
    // its ends round.
    for (float z : {-1.f, 1.f})
        slab(r, {.side = {{72, 210}, {112, 208}, {132, 218}, {134, 244}, {118, 262}, {84, 262}},
                 .across = z < 0 ? Span{-36, -22} : Span{22, 36},
                 .bevel = 4,
                 .skin = TRIM});  // cheeks
    box(r, {.x = {80, 114}, .y = {212, 256}, .z = {-24, 24}, .skin = IRON});

    part(r, "emitter", "shock", {116, 232, 0});
    drum(r, {.from = {112, 232, 0},
             .to = {132, 232, 0},
             .shape = {{0, 18}, {0.55, 18}, {1, 12}},
             .sides = 10,
             .glow = 0xFFA058});
    drum(r, {.from = {128, 232, 0},
             .to = {133, 232, 0},
             .shape = {{0, 9}, {1, 7}},
             .sides = 8,
             .glow = 0xFFF0D8});
    // The two lids meet near y 232, the height of the emitter's centre, and hinge at 250 and 214.
    // Opposite nods of equal size open them.
    part(r, "lid_1", "shock", {112, 250, 0});
    slab(r, {.side = {{104, 254},
                      {126, 258},
                      {140, 246},
                      {142, 233},
                      {135, 232.5},
                      {132, 243},
                      {120, 252},
                      {104, 250}},
             .across = {-22, 22},
             .bevel = 2,
             .skin = BRASS});
    part(r, "lid_2", "shock", {112, 214, 0});
    slab(r, {.side = {{104, 210},
                      {126, 206},
                      {140, 218},
                      {142, 231.5},
                      {135, 232},
                      {132, 221},
                      {120, 212},
                      {104, 214}},
             .across = {-22, 22},
             .bevel = 2,
             .skin = BRASS});

    // With the hood down the ends are about 85 apart, and about 125 at its usual lift of 40. The
    // length of 138 leaves slack in both.
    for (int i = 0; i < 4; ++i)
        rope(r, {.part = "chassis",
                 .at = ray(i * 90.f + 24) * Vec{70, 121, 0},
                 .length = 138,
                 .links = 7,
                 .thick = 3,
                 .to = "shock",
                 .end = ray(i * 90.f + 24) * Vec{76, 206, 0}});

    for (int n = 1; n <= 7; ++n) {  // claws of the crown; one is broken
        // on_ray moves shapes but not pivots, so the pivot is turned by hand. crown() uses the
        // same point.
        part(r, name("tine_", n), "shock", ray(tine_ray(n)) * Vec{66, 304, 0});
        float high = n == 1 ? 420 : 404;
        on_ray(r, tine_ray(n), [&] {
            beam(r, {.from = {64, 296, 0},
                     .to = {88, 350, 0},
                     .shape = {{0, 30, 14}, {0.5, 40, 13}, {1, 32, 11}},
                     .skin = BRASS});
            // The sixth claw gets a jagged stub instead of a tip but keeps its name, so crown()
            // can run over all seven alike.
            if (n == 6)
                slab(r,
                     {.face = {{-15, 346}, {15, 346}, {11, 356}, {3, 362}, {-2, 355}, {-13, 368}},
                      .across = {82, 91},
                      .skin = IRON});
            else
                beam(r, {.from = {87, 346, 0},
                         .to = {46, high, 0},
                         .shape = {{0, 33, 11}, {0.5, 20, 8}, {1, 2, 2}},
                         .skin = BRASS});
        });
    }
}

static void herald_plates(Rig& r) {
    // Widest at y 166 with 119; at the plate's foot, y 116, u is -1 and the radius 94; at its top,
    // y 208, about 110. The curve is steeper below than above.
    auto belly = [](float y) {
        float u = (y - 166) / 50;
        return 119 - (u < 0 ? 25 : 13) * u * u;
    };  // radius of the bud at a height
    for (int n = 1; n <= 8; ++n) {
        // All plates pivot on the heart and not on their own middle. Every say() for a wall has to
        // pass HEART for that reason.
        part(r, name("wall_", n), "chassis", HEART);
        Frame f = ray(wall_ray(n));
        placed(
            r,
            [&] {
                // An eighth of the circle is about 98 wide at this radius and the plate at most
                // 87, which leaves a gap of about 11 for the thorn on each seam.
                beam(r, {.from = {0, 116, 0},
                         .to = {0, 208, 0},
                         .shape = {{0, 56, 11}, {0.3, 84, 14}, {0.68, 87, 14}, {1, 80, 11}},
                         .cut = 0.6});
                beam(r, {.from = {-8, 128, 0},
                         .to = {-8, 200, 0},
                         .shape = {{0, 56, 6}, {1, 64, 6}},
                         .skin = RUST});  // scarred inside
            },
            [=](Vec p) {
                return f * Vec{p.x + belly(p.y), p.y, p.z};
            });
    }
    for (int n = 1; n <= 8; ++n) {
        part(r, name("seam_", n), "chassis", ray(SEAM + 45 * (n - 1)) * Vec{120, 189, 0});
        on_ray(r, SEAM + 45 * (n - 1), [&] {  // a thorn from the hub up into the gap
            beam(r, {.from = {62, 110, 0},
                     .to = {117, 146, 0},
                     .shape = {{0, 11, 14}, {1, 6, 9}},
                     .skin = TRIM});
            beam(r, {.from = {114, 141, 0},
                     .to = {117, 204, 0},
                     .shape = {{0, 6, 9}, {1, 3, 4}},
                     .skin = TRIM});
        });
    }
}

// Thigh, shin and foot are nested parts, each pivoting at its own joint. Pivots and rope ends are
// turned with f by hand, while the shapes go through on_ray.
static void herald_leg(Rig& r, int n) {
    Frame f = ray(leg_ray(n));
    std::string leg = name("leg_", n), shin = name("shin_", n), foot = name("foot_", n);
    part(r, leg, "chassis", f * HIP);
    on_ray(r, leg_ray(n), [&] {
        drum(r,
             {.from = {66, 84, -15}, .to = {66, 84, 15}, .shape = {{0, 13}, {1, 13}}, .sides = 6});
        beam(r, {.from = {64, 83, 0},
                 .to = {164, 128, 0},
                 .shape = {{0, 18, 16}, {0.3, 29, 25}, {1, 19, 18}},
                 .cut = 0.35,
                 .skin = TRIM});
    });
    part(r, shin, leg, f * KNEE);
    on_ray(r, leg_ray(n), [&] {
        drum(r, {.from = {164, 128, -18},
                 .to = {164, 128, 18},
                 .shape = {{0, 12}, {1, 12}},
                 .sides = 6});
        beam(r, {.from = {168, 150, 0},
                 .to = {167, 14, 0},
                 .shape = {{0, 7, 8}, {0.22, 28, 30}, {0.55, 23, 24}, {1, 11, 11}},
                 .cut = 0.35});
        beam(r, {.from = {158, 120, 0},
                 .to = {161, 26, 0},
                 .shape = {{0, 7}, {1, 5}},
                 .skin = STEEL});  // ram
    });
    part(r, foot, shin, f * ANKLE);
    on_ray(r, leg_ray(n), [&] {
        drum(r, {.from = {165, 24, 0},
                 .to = {165, 3, 0},
                 .shape = {{0, 7}, {1, 12}},
                 .sides = 6,
                 .skin = TRIM});
        for (float a :
             {0.f, 120.f, 240.f}) {  // three claws; those of the foot that stamps are brass
            Vec d = ray(a).x;
            beam(r, {.from = Vec{165, 11, 0} + d * 6,
                     .to = Vec{165, 2.2f, 0} + d * 25,
                     .shape = {{0, 12, 13}, {1, 4, 2.4f}},
                     .skin = n == 1 ? BRASS : STEEL});
        }
    });
    limb(r, leg, shin, foot);
    // The ends are about 83 apart at rest, so a length of 104 leaves some 21 for the knee to open
    // and close.
    rope(r, {.part = "chassis",
             .at = f * Vec{76, 102, 0},
             .length = 104,
             .links = 6,
             .thick = 3,
             .to = shin,
             .end = f * Vec{158, 112, 0}});
}

// ---- poses ---------------------------------------------------------------------------------
static Frame facing(Vec d, Vec pole) {
    // The first axis follows d, and the second points toward the pole after its share along d is
    // taken out. A pole parallel to d would leave nothing to normalise.
    Vec a = unit(d), b = unit(pole - a * dot(pole, a));
    return {a, b, cross(a, b), {}};
}

// The legs as the kit will bend them, and the plates that ride on thighs and hood.
static std::string standing(const Stance& s) {
    // The chassis is only shifted here, never turned. That is why the legs below can allow for the
    // body by subtracting s.body; a turned chassis would need more.
    std::string out =
        "chassis x" + number(s.body.x) + " y" + number(s.body.y) + " z" + number(s.body.z);
    // The sign is flipped because tilt() leans the top ahead: a positive lean puts the hood back
    // and comes out as a positive nod.
    Frame hood = tilt(NECK, -s.lean);
    hood.at.y += s.hood;
    out += say("shock", NECK, hood);
    Vec along = unit(KNEE - HIP), up{-along.y, along.x, 0}, slope = unit({-61, 86, 0}),
        off{slope.y, -slope.x, 0}, middle{118, 162, 0};
    for (int n = 1; n <= 6; ++n) {
        Frame f = ray(leg_ray(n));
        // Hips, knees and targets are counted from the body. Taking s.body off the target keeps a
        // foot on its spot while the body moves: raised by 90, the leg must reach 90 further down.
        Vec move = f * s.feet[n - 1], hip = f * HIP, knee = f * KNEE, ankle = f * ANKLE,
            target = ankle + move - s.body;
        // Thigh and shin measure about 107.4 and 116. The reach is cut just below their sum, so a
        // target too far away gives a nearly straight leg and not a broken triangle.
        float a = length(KNEE - HIP), b = length(ANKLE - KNEE),
              d = std::fmin(length(target - hip), (a + b) * 0.998f);
        Vec line = unit(target - hip), rest = unit(ankle - hip), side = knee - hip;
        // Takes from the leg at rest the side on which its knee lies, then squares it to the new
        // line from hip to foot, so the knee keeps bending the same way.
        side = side - rest * dot(side, rest);
        Vec pole = unit(side - line * dot(side, line));
        // Law of cosines. In the default stance d is about 189.9, so the knee lies 89.9 along the
        // line and 58.8 off it. The fmax guards the root against a small negative from rounding.
        float x = (a * a + d * d - b * b) / (2 * d);
        Vec bent = line * x + pole * std::sqrt(std::fmax(a * a - x * x, 0.f));
        // Undoes the direction of the thigh at rest, then applies the new one; the next line pins
        // the result at the hip.
        Frame thigh = facing(bent, cross(line, pole)) * back(facing(knee - hip, cross(rest, side)));
        thigh.at = hip - turn(thigh, hip);
        Vec seat = HIP + along * 56 + up * 19;
        Frame worn = f * Frame{up, along * -1, cross(up, along * -1),
                               seat};  // the plate's outer side up, its foot to the knee
        Frame plain = ray(wall_ray(n)) * Frame{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, middle};
        // Read from the right: back(plain) brings the plate from the bud to the origin, worn lays
        // it on the resting thigh, and thigh carries it along. The walls are children of the
        // chassis, so nothing else makes them follow the leg.
        out += "; " + name("foot_", n) + " x" + number(move.x) + " y" + number(move.y) + " z" +
               number(move.z) + say(name("wall_", n), HEART, thigh * worn * back(plain));
    }
    // Six plates ride on the legs, and these two take what is left, 26 degrees to either side of
    // the rear. They are multiplied by hood for the same reason as the others by thigh.
    for (int n : {7, 8}) {  // two plates on the back of the hood
        Frame worn = ray(n == 7 ? 206 : 154) *
                     Frame{off, slope, cross(off, slope), Vec{90, 262, 0} + off * 16};
        out += say(
            name("wall_", n), HEART,
            hood * worn * back(ray(wall_ray(n)) * Frame{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, middle}));
    }
    return out;
}
static std::string plate(int n, float angle, float radius, float high,
                         float lean = 0) {  // a plate of the ring; angle from ahead
    // Turns the plate to the ray ahead, leans it about its middle, moves it out and up, then
    // swings it to the wanted angle. With its own ray, radius 118 and no height or lean it stays
    // at rest, so a radius of 190 means 72 outward.
    return say(name("wall_", n), HEART,
               ray(angle) * Frame{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {radius - 118, high, 0}} *
                   tilt({118, 162, 0}, lean) * ray(-wall_ray(n)));
}
static std::string ring_of(float radius, float high = 0, float lean = 0) {
    std::string out;
    for (int n = 1; n <= 8; ++n) out += plate(n, wall_ray(n), radius, high, lean);
    return out;
}
static std::string crown(float open) {  // 0 shut
    std::string out;
    for (int n = 1; n <= 7; ++n) {
        Frame f = ray(tine_ray(n));
        // The tilt is done on the ray ahead, between back(f) and f. The claws are children of the
        // hood and follow it by themselves, so no hood frame is needed here.
        out += say(name("tine_", n), f * Vec{66, 304, 0}, f * tilt({66, 304, 0}, open) * back(f));
    }
    return out;
}
static std::string lids(float open) {
    return "; lid_1 nod" + number(open) + "; lid_2 nod" + number(-open);
}
// Eases in and out. Being clamped, it stays at 0 before its start and at 1 after its end, so the
// clips below can add several timed moves without any branching.
static float glide(float u) {
    u = std::fmax(0.f, std::fmin(1.f, u));
    return u * u * (3 - 2 * u);
}
// Slow at first and fastest on arrival: half the time covers only an eighth of the way.
static float struck(float u) {
    u = std::fmax(0.f, std::fmin(1.f, u));
    return u * u * u;
}
static std::vector<Row> drawn(float seconds, int keys, const std::function<std::string(float)>& at,
                              bool loop = false) {  // a pose for each key
    std::vector<Row> rows;
    // A loop gets one row fewer, since its end is its beginning: 24 keys over 15 s stop at 14.375.
    // Rows are EVEN because the easing is already in the sampled pose.
    for (int i = 0; i < keys + !loop; ++i)
        rows.push_back({seconds * i / keys, at(seconds * i / keys), EVEN});
    return rows;
}

static void herald_clips(Rig& r) {
    // first form
    clip(r, {.name = "idle1",
             .seconds = 4,
             .loop = true,
             .keys = 16,
             .rows = {{0, crown(0)}, {2, crown(7) + "; shock y2.5"}}});
    // The shot falls between the rows at 0.95 and 1.05, where the hood goes from x0 to x-4 as
    // recoil. The row at 2.5 names no lids, which lets them close.
    clip(r, {.name = "beam1",
             .seconds = 3,
             .keys = 30,
             .rows = {{0, ""},
                      {0.1, lids(4)},
                      {0.4, lids(78) + crown(48) + "; shock y4; emitter x2", BRAKE},
                      {0.95, lids(82) + crown(56) + "; shock y6 nod3; emitter x9"},
                      {1.05, lids(86) + crown(40) + "; shock x-4 y4 nod5; emitter x11", BRAKE},
                      {1.3, lids(84) + crown(44) + "; shock x-3 y5 nod3; emitter x9"},
                      {1.5, lids(86) + crown(48) + "; shock x-4 y4 nod4; emitter x11"},
                      {1.75, lids(84) + crown(44) + "; shock x-3 y5 nod3; emitter x9"},
                      {2, lids(82) + crown(36) + "; shock y3; emitter x8"},
                      {2.5, crown(4), STRIKE},
                      {3, ""}},
             .events = {{1, "shot"}}});
    // Odd steps push the plates out, each time harder, and even steps let them fall back: step 7
    // reaches radius 124.3 and lean 3.5, step 8 is 118 again. The last step is at 1.2 s, so the
    // rows added after it must start later.
    std::vector<Row> strain = {{0, ""}};
    for (int i = 1; i <= 8; ++i)
        strain.push_back(
            {0.15f * i, ring_of(118 + (i & 1 ? 0.9f * i : 0), 0, i & 1 ? 0.5f * i : 0) +
                            "; shock y" + number(i & 1 ? i : 0) + " nod" + number(i & 1 ? 2 : -2)});
    strain.insert(strain.end(),
                  {{1.25, ring_of(122)},
                   {1.5, ring_of(214, 14, 14) + crown(40) + lids(84) + "; shock y56 nod4", BRAKE},
                   {2.1, ring_of(186, -4) + crown(4) + lids(74) + "; shock y36"},
                   {3, ring_of(190) + lids(78) + "; shock y40"}});
    clip(r,
         {.name = "split", .seconds = 3, .keys = 36, .rows = strain, .events = {{1.25, "open"}}});

    // second form: the plates circle, a wave is gathered behind and thrown ahead
    clip(r, {.name = "idle2",
             .seconds = 15,
             .loop = true,
             .keys = 24,
             .rows = drawn(
                 15, 24,
                 [](float t) {
                     // Every motion fits the 15 s loop in whole turns: the hood swings 3 times,
                     // the pulse turns 5 times and the ring once. At time 0 this is also the last
                     // pose of "split", with the hood at 40 and the plates level at radius 190.
                     std::string out = lids(78) + "; shock y" +
                                       number(40 + 3 * sine(t * 1.2566371f)) + "; pulse yaw" +
                                       number(t * 120);
                     for (int n = 1; n <= 8; ++n)
                         out += plate(n, wall_ray(n) + t * 24, 190,
                                      30 * sine((t / 15 + n / 4.f) * 6.2831853f * 2));
                     return out;
                 },
                 true)});
    clip(r, {.name = "sweep2",
             .seconds = 2.5,
             .keys = 30,
             .rows = drawn(
                 2.5, 30,
                 [](float t) {
                     // The throw ends at 1.16 + 0.17 = 1.33, the time of the "hit" event. Move one
                     // and the other must follow.
                     float back_there = glide(t / 0.45f), thrown = glide((t - 1.16f) / 0.17f),
                           home = glide((t - 1.55f) / 0.85f);
                     // The amounts cancel once all three moves are done: 10 - 16 + 6 = 0 in height
                     // and 9 - 17 + 8 = 0 in nod, so the hood ends where it began.
                     std::string out = lids(78) + "; shock y" +
                                       number(40 + 10 * back_there - 16 * thrown + 6 * home) +
                                       " nod" + number((9 * back_there - 17 * thrown + 8 * home)) +
                                       crown(22 * back_there * (1 - thrown));
                     for (int n = 1; n <= 8; ++n) {  // two rows of four
                         // Plates 1 and 2 get -57, 3 and 4 get -19, 5 and 6 get 19, 7 and 8 get
                         // 57. Of each two, the even one stands 104 higher.
                         float home_ray = wall_ray(n), place = ((n - 1) / 2 - 1.5f) * 38,
                               up = n & 1 ? 0 : 104;
                         float angle = home_ray + (180 + place - home_ray) * back_there;  // behind
                         // Plate 1 goes from 123 degrees to 57 and plate 8 from 237 to 303, so the
                         // halves sweep round opposite sides. Using 360 - place keeps the upper
                         // half from turning back through the other side.
                         angle += ((n <= 4 ? -place : 360 - place) - 180 - place) *
                                  thrown;  // round the sides, ahead
                         angle += (home_ray - (n <= 4 ? -place : 360 - place)) * home;
                         out += plate(n, angle, 190 + 26 * thrown * (1 - home),
                                      up * back_there * (1 - home) - 26 * thrown * (1 - home),
                                      (10 * back_there - 34 * thrown) * (1 - home));
                     }
                     return out;
                 }),
             .events = {{1.33, "hit"}}});

    // third form
    Stance tall;
    pose(r, "tall", standing(tall) + lids(78));
    std::vector<Row> rise = {{0, ring_of(190) + lids(78) + "; shock y40"}};
    auto lifted = [](float t) {
        Stance s;
        float u = (t - 1.5f) / 0.95f;
        // Sinks by 6 first, then springs up: halfway through the rise it is near 107, above the
        // goal, and settles at 90. At u = 0 and 1 the curve meets the pieces on either side.
        s.body.y = u <= 0   ? -6 * glide((t - 1.1f) / 0.3f)
                   : u >= 1 ? 90
                            : -6 + 96 * (1 - cosine(u * 4.712389f) * (1 - u) * (1 - u));
        return standing(s) + lids(78);
    };
    rise.push_back({0.25f, ring_of(206, 24, -12) + lids(78) + "; shock y44"});
    // The first of these rows, at 1.125 s, is reached by GLIDE, which carries the plates from the
    // ring to the legs. The later ones are close samples of a finished curve and stay EVEN.
    for (int i = 9; i <= 24; ++i)
        rise.push_back({3.f * i / 24, lifted(3.f * i / 24), i == 9 ? GLIDE : EVEN});
    clip(r, {.name = "rise", .seconds = 3, .keys = 24, .rows = rise, .events = {{1.5, "rise"}}});
    clip(r, {.name = "idle3",
             .seconds = 4,
             .loop = true,
             .keys = 16,
             .rows = drawn(
                 4, 16,
                 [](float t) {
                     return "tall; pulse yaw" + number(t * 90) +
                            crown(6 - 6 * cosine(t * 1.5707963f));
                 },
                 true),
             .waves = {{"emitter x2", 2}}});
    clip(r, {.name = "walk3",
             .seconds = 3,
             .loop = true,
             .keys = 24,
             .rows = drawn(
                 3, 24,
                 [](float t) {
                     Stance s;
                     s.body = {0, 84 + 4 * sine((t / 1.5f + 0.6f) * 6.2831853f),
                               5 * sine(t / 3 * 6.2831853f)};
                     s.lean = -2 + 2 * sine((t / 1.5f + 0.4f) * 6.2831853f);
                     for (int n = 0; n < 6; ++n) {
                         // Every other leg is half a loop late, so three step while three stand.
                         // The ground share of 0.6 is above one half, which leaves short spans
                         // with all six down. A standing foot slides back 57.6 in 1.8 s, or 32 a
                         // second, the same as a stride of 96 in 3 s, so it does not skate.
                         float phase = t / 3 - (n & 1) * 0.5f, reach = 96 * 0.6f / 2;
                         phase -= std::floor(phase);
                         Vec go{reach * (1 - 2 * phase / 0.6f), 0, 0};
                         if (phase > 0.6f) {
                             float u = (phase - 0.6f) / 0.4f;
                             go = {reach * (2 * glide((u - 0.04f) / 0.9f) - 1),
                                   40 * sine(3.1415927f * power(u, 0.85f)), 0};
                         }
                         // Feet are told along their own ray, but all six must step straight
                         // ahead. Turning the step back by the leg's ray cancels the turn that
                         // standing() applies.
                         s.feet[n] = back(ray(leg_ray(n + 1))) * go;
                     }
                     return standing(s) + lids(78);
                 },
                 true),
             .events = {{0, "step"}, {1.5, "step"}},
             .stride = 96});
    clip(r, {.name = "slam3",
             .seconds = 2,
             .keys = 20,
             .rows = drawn(2, 20,
                           [](float t) {
                               // The blow lands at 0.95 + 0.15 = 1.1, where the "hit" event sits.
                               // Multiplying by (1 - down) or (1 - home) takes each raised value
                               // back to rest, so the clip ends in the tall stance.
                               float told = glide(t / 0.42f),
                                     down = t < 0.95f ? 0 : struck((t - 0.95f) / 0.15f),
                                     home = glide((t - 1.3f) / 0.65f);
                               Stance s;
                               s.body = {(-20 * told + 32 * down) * (1 - home),
                                         90 + (9 * told - 20 * down) * (1 - home), 0};
                               s.lean = (10 * told - 20 * down) * (1 - home);
                               s.feet[0] = {30 * told * (1 - down),
                                            (150 + 5 * sine(t * 9)) * told * (1 - down), 0};
                               s.feet[1] = s.feet[5] =
                                   Vec{58, 128, 0} *
                                   (told * (1 - down));  // it rears: the pair beside it spreads
                               return standing(s) + lids(78) + crown(24 * told * (1 - down));
                           }),
             .events = {{1.1, "hit"}}});
    auto loaded = [](float lean, float open, float hood) {
        Stance s;
        s.hood = hood;
        s.lean = lean;
        return standing(s) + lids(78) + crown(open);
    };
    // First and last row are the tall stance with the crown shut. The hood drops from 48 to 20
    // across the shot at 1.25.
    clip(r, {.name = "salvo3",
             .seconds = 2.5,
             .keys = 30,
             .rows = {{0, loaded(0, 0, 40)},
                      {0.25, loaded(-4, -6, 32)},
                      {0.5, loaded(14, 74, 46), BRAKE},
                      {1.18, loaded(16, 80, 48)},
                      {1.3, loaded(6, 58, 20), BRAKE},
                      {1.5, loaded(11, 66, 34)},
                      {1.9, loaded(4, 30, 40)},
                      {2.5, loaded(0, 0, 40)}},
             .events = {{1.25, "shot"}}});

    // Moves the hood alone, from a height of 20, which lies between the 0 of the closed bud and
    // the 40 of the later forms. Legs and plates are not named.
    clip(r, {.name = "hurt",
             .seconds = 0.6,
             .keys = 12,
             .rows = {{0, "shock y20"},
                      {0.08, "shock x-8 y26 nod11 roll-5", BRAKE},
                      {0.28, "shock x4 y16 nod-7 roll4"},
                      {0.45, "shock y21 nod2"},
                      {0.6, "shock y20"}}});
    clip(r, {.name = "die",
             .seconds = 6,
             .keys = 25,
             .rows = drawn(6, 25,
                           [](float t) {
                               Stance s;
                               // A slow sag to 0.34 by 3.4 s, then a fall that speeds up until
                               // 4.68, when the "thud" event comes. The body goes from 90 to about
                               // 38 and then to -62.
                               float fall = t < 3.4f    ? 0.34f * glide((t - 0.8f) / 2.6f)
                                            : t < 4.68f ? 0.34f + 0.66f * struck((t - 3.4f) / 1.28f)
                                                        : 1;
                               s.body = {-8 * sine(t * 1.7f) * (1 - fall), 90 - 152 * fall,
                                         7 * sine(t * 2.3f) * (1 - fall)};
                               s.hood = 40 - 72 * glide((t - 3.6f) / 1.3f);
                               s.lean = 9 * sine(t * 2) * (1 - fall) - 5 * fall;
                               int order[6] = {2, 5, 1, 4, 6, 3};
                               // The legs give way in the order listed, 0.66 s apart, each drawn
                               // 82 inward in a low arc. The last starts at 3.7 and is done at
                               // 4.4, before the body hits the floor.
                               for (int i = 0; i < 6; ++i)
                                   s.feet[order[i] - 1] = {
                                       -82 * glide((t - 0.4f - i * 0.66f) / 0.7f),
                                       26 * sine(3.1415927f * glide((t - 0.4f - i * 0.66f) / 0.7f)),
                                       0};  // one by one
                               return standing(s) + lids(78 - 78 * glide((t - 4.2f) / 1.5f)) +
                                      crown(26 * glide(t / 0.6f) - 44 * glide((t - 3.6f) / 1.5f));
                           }),
             .events = {{4.68, "thud"}}});
}

// The cage must come first, since plates and legs hang on its chassis. The clips come last, once
// every part they name is there.
void make_herald(Maker& make) {
    Rig r{.name = "herald", .hull = 0x3A3E4A, .texture = 256, .finest = 1, .rust = 0.1};
    herald_cage(r);
    herald_plates(r);
    for (int n = 1; n <= 6; ++n) herald_leg(r, n);
    herald_clips(r);
    make(r.name, r);
}
