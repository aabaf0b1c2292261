#pragma once

#include <cmath>
#include <cstdint>
#include <functional>
#include <limits>
#include <map>
#include <string>
#include <vector>

#include "base/numbers.h"
#include "base/trig.h"
#include "base/vectors.h"

// The words in which a recipe describes a rig: which masses stand where, of what stuff, and how
// they move. Bevels, wear, shade, texture, planted feet and keys are the kit's work.
//
// Units are rig units, angles degrees; +x ahead, +y up, +z right. Everything is given where it
// stands at rest, and only the middle and the right side are told.

using Vec = Vec3;

Vec unit(Vec a);  // of length 1; what has no length looks ahead

// A range along an axis.
struct Span {
    float a = std::numeric_limits<float>::quiet_NaN();
    float b = a;

    bool set() const { return a == a; }
};

// A corner of an outline.
struct Spot {
    float x = 0;
    float y = 0;
};

enum Skin {
    HULL,
    TRIM,
    IRON,
    STEEL,
    AMBER,
    HAZARD,
    GRILLE,
    RUST,
    SOOT,
    BRASS,
    GLASS,
    RUBBER,
    CLOTH,
    CLEAN,
    PALE,
    LEATHER,
    SKINS
};

// Shapes. Each becomes a body of its own, in the part named last. All of them can glow in a colour
// instead of wearing a skin, and have a mirrored twin on the left with `both`.

// A block by its ranges, and other ranges for one of its ends.
struct Box {
    struct Top {
        Span x{};
        Span z{};
    };
    struct Front {
        Span y{};
        Span z{};
    };
    struct Out {
        Span x{};
        Span y{};
    };

    Span x{};
    Span y{};
    Span z{};
    Top top{};
    Front front{};
    Out out{};  // the end on the right
    float bevel = 0;
    Skin skin = HULL;
    bool both = false;
    uint32_t glow = 0;
};

// An outline with thickness, seen from one of three sides.
struct Slab {
    std::vector<Spot> side{};  // from the right: x, y
    std::vector<Spot> face{};  // from ahead: z, y
    std::vector<Spot> plan{};  // from above: x, z
    Span across{};             // its thickness, along the third axis
    float bevel = 0;           // how far its rim draws in
    float slope = 0;           // how much of the thickness the rim takes, 0 as much as it draws in
    Skin skin = HULL;
    bool both = false;
    uint32_t glow = 0;
};

// A cross-section between 0, the start, and 1, the end. Without a depth it is as deep as wide.
struct Station {
    float t = 0;
    float across = 0;
    float deep = 0;
};

// Rectangles along a line.
struct Beam {
    Vec from{};
    Vec to{};
    std::vector<Station> shape{};
    float cut = 0;  // share of half the smaller width that its edges lose
    Skin skin = HULL;
    bool both = false;
    uint32_t glow = 0;
};

// Something round along a line; `across` is the radius.
struct Drum {
    Vec from{};
    Vec to{};
    std::vector<Station> shape{};
    int sides = 8;
    Skin skin = IRON;
    bool both = false;
    bool open = false;
    bool hollow = false;  // open, and seen from within
    uint32_t glow = 0;
};

// A soft tube through some points.
struct Hose {
    std::vector<Vec> along{};
    float radius = 0.6f;
    int sides = 4;
    Skin skin = RUBBER;
    bool both = false;
    std::string into{};  // the part at its far end, when it is another one
};

// A bent limb through some points, each with its radius; closed at both ends.
struct Stalk {
    struct Point {
        Vec at{};
        float radius = 1;
    };

    std::vector<Point> along{};
    int sides = 5;
    Skin skin = LEATHER;
};

struct Ring {
    Vec at{};
    Vec axis{};
    float radius = 0;
    float wide = 0;  // outward
    float deep = 0;  // along the axis
    int sides = 12;
    Skin skin = HULL;
    bool both = false;
    uint32_t glow = 0;
};

// A glowing pane in a dark frame. It comes out of the body that it is put on.
struct Lamp {
    Vec at{};
    float wide = 2;
    float high = 2;
    uint32_t glow = 0xFF5030;
    float yaw = 0;
    float nod = 0;
    float frame = 0.5f;
    bool both = false;
};

// What of the part lies in the ranges wears another skin.
struct Paint {
    Skin skin = HULL;
    Span x{};
    Span y{};
    Span z{};
    int part = -1;
};

enum Side { RIGHT, FRONT, BACK };

// Figures on a flank.
struct Stencil {
    std::string text{};
    Vec at{};        // upper left corner
    float size = 1;  // of the squares they are made of, 3 x 5 a figure
    Side side = RIGHT;
    int part = -1;
};

struct Rope {
    bool chain = false;
    std::string part{};
    Vec at{};
    float length = 0;
    int links = 5;
    float thick = 1.5f;
    uint32_t colour = 0x181B1E;
    std::string to{};  // part of its other end; without one it hangs free
    Vec end{};
};

// Movement. A pose is a text of parts, each with words that tell how it differs from rest:
// "chassis y-9 nod-8; arm nod30 out10". poses.h has the words.

enum Ease { GLIDE, STRIKE, BRAKE, SETTLE, EVEN };

// A pose at a moment, and how the clip gets there.
struct Row {
    float at = 0;
    std::string pose{};
    Ease ease = GLIDE;
};

// A pose that comes and goes over the whole clip.
struct Wave {
    std::string pose{};
    float cycles = 1;
    float phase = 0;
};

struct Event {
    float at = 0;
    std::string name{};
};

struct Foot {
    std::string part{};
    float lands = 0;  // phase of the walk
};

struct Gait {
    float ground = 0;      // covered in one round
    float planted = 0.6f;  // share of the round for which a foot stands
    float lift = 6;
    float shift = 0;
    float toe = 25;
    bool back = false;
    std::vector<Foot> feet{};
};

// What the floor does to the lowest point of a pose.
enum Floor {
    ABOVE,  // keeps it from sinking in
    TOUCH,  // has it lie on the floor
    FREE,
};

struct Clip {
    std::string name{};
    float seconds = 1;
    bool loop = false;
    int keys = 0;  // 0 for 12 a second, 6 where it only sways
    std::vector<Row> rows{};
    std::vector<Wave> waves{};
    std::vector<Event> events{};
    Gait gait{};
    float stride = 0;
    Floor floor = ABOVE;
};

// What the words above add up to.

struct Part {
    std::string name{};
    int parent = -1;
    int carrier = -1;  // the part that it moves with, mostly its parent
    Vec pivot{};
    int twin = -1;  // the other one of a pair
    bool left = false;
    float lag = 0;  // seconds behind the rest
};

struct Vertex {
    Vec place{};
    int part = -1;
    int into = -1;  // a second part that it follows
    float share = 0;
};

struct Face {
    std::vector<int> corners{};  // vertices
    Skin skin = HULL;
    bool rim = false;   // a bevel
    uint32_t glow = 0;  // its colour, when it glows
    int body = -1;
    bool hidden = false;     // inside another body
    std::vector<Spot> uv{};  // in texels
};

struct Body {
    int part = -1;
    bool both = false;
    int first = 0;  // its faces
    int last = 0;   // and the one behind them
    Vec low{};
    Vec high{};
    bool solid = true;
};

struct Limb {
    int upper = -1;
    int lower = -1;
    int end = -1;
    int frame = -1;  // the part that carries its end
    bool level = false;
    Vec grip{};
    bool fixed = false;  // its end stays at the grip
};

struct Rig {
    std::string name{};  // a variant bears the name of its base
    uint32_t hull = 0x6A6C66;
    uint32_t clean = 0xB0B0A8;
    int texture = 128;  // texels along a side
    float finest = 2;   // texels a unit, at most
    float rust = 0.3f;  // 0 none, 1 a wreck
    float smooth = 50;  // faces that meet at less than this shade as one
    float joint = 0;    // length of a link of a chained body

    std::vector<Part> parts{};
    std::vector<Vertex> vertices{};
    std::vector<Face> faces{};
    std::vector<Body> bodies{};
    std::vector<Paint> paints{};
    std::vector<Stencil> stencils{};
    std::vector<Rope> ropes{};
    std::vector<Limb> limbs{};
    std::vector<Clip> clips{};
    std::map<std::string, std::string> poses{};
    int now = -1;  // the part named last
};

// Parts, parents first. What a pair is given, both of it have.
void part(Rig& rig, const std::string& name, const std::string& parent, Vec pivot, float lag = 0);
void pair(Rig& rig, const std::string& right, const std::string& left, const std::string& parent,
          Vec pivot, float lag = 0);
void carry(Rig& rig, const std::string& name, const std::string& carrier);
void on(Rig& rig, const std::string& name);  // goes on with an earlier part

void box(Rig& rig, const Box& box);
void slab(Rig& rig, const Slab& slab);
void beam(Rig& rig, const Beam& beam);
void drum(Rig& rig, const Drum& drum);
void hose(Rig& rig, const Hose& hose);
void stalk(Rig& rig, const Stalk& stalk);
void ring(Rig& rig, const Ring& ring);
void lamp(Rig& rig, const Lamp& lamp);

// Makes shapes, then moves each of their corners.
void placed(Rig& rig, const std::function<void()>& shapes, const std::function<Vec(Vec)>& place);
// A place on a ring about the y axis, from ahead to the right; and a place turned the same way.
Vec around(float radius, float y, float degrees);
Vec turned(Vec place, float degrees);

void paint(Rig& rig, Paint paint);
void stencil(Rig& rig, Stencil stencil);
void rope(Rig& rig, const Rope& rope);

// Three parts whose end goes where the pose puts it, while the joint between bends by itself. The
// end moves in the room, or with a frame; there it stays on the grip, if one is given. A level end
// keeps its own turn whatever the frame does.
void limb(Rig& rig, const std::string& upper, const std::string& lower, const std::string& end,
          const std::string& frame = "-", Vec grip = {}, bool level = false);
void pose(Rig& rig, const std::string& name, const std::string& text);
void clip(Rig& rig, const Clip& clip);
void hurt(Rig& rig, float sway = 1);  // the flinch that all machines share

enum Rank { COMMON, ARMOURED, CHAMPION };

struct NamedRig {
    std::string name{};
    Rig rig{};
};

// Takes what a recipe makes: a rig under its name, or the links of a chained body, which share one
// texture.
struct Maker {
    std::vector<std::vector<NamedRig>> groups{};

    void operator()(const std::string& name, Rig rig) {
        groups.push_back({
            {name, std::move(rig)}
        });
    }
    void operator()(std::vector<NamedRig> links) { groups.push_back(std::move(links)); }
};
