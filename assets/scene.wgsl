// Everything that the graphics card draws. One pass over the scene: each face, model and sprite is
// lit, fogged and toned where it is drawn. Light, shadow and relief are worked out at the centre of
// the texture's pixels, so the lighting itself is pixel art and stays still when the camera moves.
//
// Light and colours are linear inside; textures and palettes hold the plain power 2.2 of them. The
// scene's depth is reversed, 0 far: the world fills 0 to 0.5, the weapon in hand 0.5 to 1.

const PI = 3.14159265;
const NEAR = 5.0;  // distance at which the shadow views of a lamp begin
const LUM = vec3f(0.3, 0.59, 0.11);
const GROUND = 2.0 / 255.0;  // mark of what one walks on

// The program puts before this text what both have to number alike: the layers of the textures, the
// bits of faces and colours, the shapes of sprites. And two constants. SMOOTH: the picture has the
// window's size instead of large pixels. SOFTWARE: a processor draws for want of a card; it works
// through both sides of every branch, through every loop once more than asked, and samples a texture
// faster than it loads from it.

struct Light {
    pos: vec3f,
    radius: f32,  // light is exactly 0 there
    col: vec3f,
    slot: f32,   // of its shadow in the atlas, below 0 none
    aim: vec4f,  // w: cosine of half the cone, below -1 all round
}

// The same in few words, since a processor fetches each by itself: see light_of.
struct PackedLight {
    pos: vec3f,
    reach: u32,
    col: u32,
    aim: u32,
}

struct Inst {
    r0: vec4f,
    r1: vec4f,
    r2: vec4f,
    tint: vec3f,  // on the edges of what was just hit
    light: f32,   // share of the received light
    mats: u32,    // first bone
    layer: u32,   // skin
    glow: f32,
    size: f32,  // grain of plain faces; above 3.5 the weapon in hand
    color: vec4f,  // of plain faces; w: life in the skin, 0 dead
    smear: u32,  // first bone of the smear, 0 none
    mark: f32,
    pad: vec2u,
}

struct Bone {
    r0: vec4f,
    r1: vec4f,
    r2: vec4f,
}

struct Caster {
    proj: mat4x4f,
}

struct Frame {
    view_proj: mat4x4f,
    inv_view_proj: mat4x4f,
    eye: vec3f,
    time: f32,
    fog: vec3f,
    outdoor: f32,
    sun_dir: vec3f,
    sun_on: f32,
    sun_col: vec3f,
    exposure: f32,
    sun_proj: mat4x4f,
    grid: vec4u,    // cells wide, cells deep, lamps, all lights
    atlas: vec4f,   // shadow atlas width, height, tile; count of air lights
    flash: vec4f,   // colour, strength
    hurt: vec4f,    // colour, strength
    air_from: array<vec4f, 6>,  // way from each air light to the eye; its square
    air_col: array<vec4f, 6>,
    pixel: vec4f,   // window pixels a picture pixel; pixel look; picture width, height
    torch: vec4f,   // direction; its light
    edge: vec4f,    // outline; its own colour; lit edge; edge toward the lamp
    grade: vec4f,   // contrast; saturation; shades; grey of the world, -1 off
    pal: vec4f,     // palette share; raster; side of the cube; two-tone flash
    night: vec4f,   // dark palette share; raster; share of the dark look
    flow: vec4f,    // running colours; their step; storm wall; direction of its wind
    haze: vec4f,    // light steps a doubling; raster; fog; glow of the air
    accent: vec4f,  // the one colour of things that matter
    rim: vec4f,     // colour that machines are outlined in
    sky: vec4f,     // map centre x, z; radius of the near ridge; which sky
    warp: vec4f,    // clock; ring radius; opening; on
    quality: vec4f, // relief steps, 0 for all; simple shadows; dust at the eye; storm front
}

struct WorldOut {
    @builtin(position) clip: vec4f,
    @location(0) p: vec3f,
    @location(1) uv: vec2f,
    @location(2) @interpolate(flat) span: vec2f,
    @location(3) @interpolate(flat) bits: u32,
    @location(4) trim: vec2f,  // corner shade, tone
}

struct ModelOut {
    @builtin(position) clip: vec4f,
    @location(0) p: vec3f,
    @location(1) n: vec3f,
    @location(2) uv: vec2f,
    @location(3) m: vec3f,  // where it is in the model
    @location(4) @interpolate(flat) color: u32,
    @location(5) @interpolate(flat) inst: u32,
}

struct SpriteOut {
    @builtin(position) clip: vec4f,
    @location(0) p: vec3f,
    @location(1) uv: vec2f,
    @location(2) col: vec4f,
    @location(3) @interpolate(flat) kind: vec2u,
}

struct ScreenOut {
    @builtin(position) clip: vec4f,
    @location(0) uv: vec2f,
}

// What a fragment hands to the lighting: the centre of its texture pixel.
struct Surface {
    p: vec3f,
    n: vec3f,
    albedo: vec3f,
    gloss: f32,
    ao: f32,
    seed: f32,
}

// All that a pixel shows but for the light that falls on it.
struct Shown {
    s: Surface,
    side: vec3f,    // from where lamps and shadows are looked for; may be longer than 1
    share: f32,     // of the light there
    room: f32,      // and more of the light of the room
    in_hand: bool,  // the weapon, which the suit lights
    raster: f32,    // where one step of light ends and the next begins
    own: vec3f,     // light that it gives itself
    mark: f32,
}

// The same in few words, for a processor: it lights each pixel of the picture once, not every
// surface that lies there, nor the rims of every small triangle.
struct Kept {
    @location(0) a: vec4u,
    @location(1) b: vec4u,
}

@group(0) @binding(0) var<uniform> fr: Frame;
@group(0) @binding(1) var<storage, read> lights: array<PackedLight>;
@group(0) @binding(2) var<storage, read> cells: array<u32>;
@group(0) @binding(3) var shadow_map: texture_depth_2d;
@group(0) @binding(4) var shadow_cmp: sampler_comparison;
@group(0) @binding(5) var sun_map: texture_depth_2d;
@group(0) @binding(6) var probes: texture_3d<f32>;
@group(0) @binding(7) var smooth_s: sampler;
@group(0) @binding(8) var pixel_s: sampler;
@group(0) @binding(9) var wall_tex: texture_2d_array<f32>;
@group(0) @binding(10) var wall_rel: texture_2d_array<f32>;
@group(0) @binding(11) var skin_tex: texture_2d_array<f32>;
@group(0) @binding(12) var skin_rel: texture_2d_array<f32>;
@group(0) @binding(13) var icon_tex: texture_2d_array<f32>;
@group(0) @binding(14) var<storage, read> insts: array<Inst>;
@group(0) @binding(15) var<storage, read> bones: array<Bone>;
@group(0) @binding(16) var hud_tex: texture_2d<f32>;
@group(0) @binding(17) var picture: texture_2d<f32>;
@group(0) @binding(18) var<storage, read> moving: array<u32>;  // lights by cell, for a processor

@group(1) @binding(0) var<uniform> caster: Caster;
@group(1) @binding(1) var drawn: texture_2d<f32>;
@group(1) @binding(2) var drawn_depth: texture_depth_2d;
@group(1) @binding(3) var lookup: texture_3d<u32>;
@group(1) @binding(4) var<uniform> palette: array<vec4f, 512>;
@group(1) @binding(5) var lookup_dark: texture_3d<u32>;
@group(1) @binding(6) var kept_a: texture_2d<u32>;
@group(1) @binding(7) var kept_b: texture_2d<u32>;
@group(1) @binding(8) var texel_s: sampler;  // of these pictures: nothing lies beyond their rims

// Set where a processor draws a sector without a sky: it works through both sides of every branch,
// so what only skies have is left out for good.
override INDOORS = false;

// --- Shared maths ---

// The built-in one refuses edges that fall.
fn smoothstep(e0: f32, e1: f32, x: f32) -> f32 {
    let t = saturate((x - e0) / (e1 - e0));
    return t * t * (3.0 - 2.0 * t);
}

fn luminance(c: vec3f) -> f32 {
    return dot(c, LUM);
}

fn brightest(c: vec3f) -> f32 {
    return max(c.r, max(c.g, c.b));
}

// Of a direction, in full turns, -0.5 to 0.5. Cards do not agree on that of no direction at all.
fn turn_of(way: vec2f) -> f32 {
    return atan2(way.y, way.x + 1e-6) / (2.0 * PI);
}

fn hash3(p: vec3f) -> f32 {
    var q = fract(p * vec3f(0.1031, 0.1030, 0.0973));
    q += dot(q, q.yxz + 33.33);
    return fract((q.x + q.y) * q.z);
}

// Value noise; the x of its cells begins anew every n.
fn puffw(p: vec2f, n: f32) -> f32 {
    let i = floor(p);
    let f = fract(p);
    let u = f * f * (3.0 - 2.0 * f);
    let x0 = i.x - n * floor(i.x / n);
    let x1 = select(x0 + 1.0, 0.0, x0 + 1.0 >= n);
    let low = mix(hash3(vec3f(x0, i.y, 4.0)), hash3(vec3f(x1, i.y, 4.0)), u.x);
    let high = mix(hash3(vec3f(x0, i.y + 1.0, 4.0)), hash3(vec3f(x1, i.y + 1.0, 4.0)), u.x);
    return mix(low, high, u.y);
}

fn puff(p: vec2f) -> f32 {
    let i = floor(p);
    let f = fract(p);
    let u = f * f * (3.0 - 2.0 * f);
    let low = mix(hash3(vec3f(i, 4.0)), hash3(vec3f(i + vec2f(1.0, 0.0), 4.0)), u.x);
    let high = mix(hash3(vec3f(i + vec2f(0.0, 1.0), 4.0)), hash3(vec3f(i + 1.0, 4.0)), u.x);
    return mix(low, high, u.y);
}

fn fbmw(p: vec2f, n: f32) -> f32 {
    return 0.55 * puffw(p, n) + 0.28 * puffw(2.0 * p + vec2f(0.0, 11.7), 2.0 * n) +
        0.17 * puffw(4.0 * p + vec2f(0.0, 3.1), 4.0 * n);
}

// Ordered 4 x 4 dither, 0 to 1. The table lies in two words: an array would land in slow memory.
fn bayer(p: vec2f) -> f32 {
    let q = vec2u(vec2i(floor(p)) & vec2i(3));
    let i = q.y * 4u + q.x;
    let row = select(0x6E4CA280u, 0x5D7F91B3u, i > 7u);
    return (f32((row >> ((i & 7u) * 4u)) & 15u) + 0.5) / 16.0;
}

// Taps spread over a unit disc by the golden angle: the i-th of n lies sqrt((i + 0.5) / n) out along
// its spoke.
fn next_spoke(spoke: vec2f) -> vec2f {
    return vec2f(dot(spoke, vec2f(-0.7373667, -0.6754927)), dot(spoke, vec2f(0.6754927, -0.7373667)));
}

fn tap(spoke: vec2f, i: i32, n: f32) -> vec2f {
    return spoke * sqrt((f32(i) + 0.5) / n);
}

// Depth that a lamp's shadow view stores for a distance along its axis, and back.
fn depth_of(m: f32, far: f32) -> f32 {
    return far / (far - NEAR) * (1.0 - NEAR / m);
}

fn dist_of(d: f32, far: f32) -> f32 {
    return NEAR / (1.0 - d * (far - NEAR) / far);
}

// A bright pool at the source, a long soft tail, exactly 0 at the radius. Of a distance's square.
fn falloff(d2: f32, radius: f32) -> f32 {
    let near = d2 / (radius * radius);
    let w = saturate(1.0 - near * near);
    return w * w / (1.0 + d2 / 9025.0);
}

fn linear(c: vec3f) -> vec3f {
    if (SOFTWARE) {
        // The same within a thousandth: roots cost less than powers.
        let root = sqrt(c);
        return c * c * (0.09245 - 0.11489 * root + 1.02212 * sqrt(root));
    }
    return pow(c, vec3f(2.2));
}

fn film(x: vec3f) -> vec3f {
    return saturate(x * (2.51 * x + 0.10) / (x * (2.43 * x + 0.59) + 0.14));
}

// The end of every lit colour. A curve a channel burns bright colours to white, one scale for all
// three keeps their hue: the mix does a little of both.
fn tone(c: vec3f, frag: vec2f) -> vec3f {
    let x = c * fr.exposure;
    let peak = brightest(x) + 1e-5;
    let m = mix(film(x), x * film(vec3f(peak)).x / peak, 0.55);
    let noise = fract(52.9829 * fract(dot(floor(frag), vec2f(0.06711, 0.00584)))) - 0.5;
    let o = pow(max(m, vec3f(0.0)), vec3f(1.0 / 2.2)) + noise / 255.0;
    return mix(o, fr.flash.rgb, fr.flash.a);
}

// +x, -x, +y, -y, +z, -z
fn normal_of(bits: u32) -> vec3f {
    let axis = (bits >> 1u) & 3u;
    let side = 1.0 - 2.0 * f32(bits & 1u);
    return side * vec3f(f32(axis == 0u), f32(axis == 1u), f32(axis == 2u));
}

fn screen_corner(i: u32) -> vec2f {
    return vec2f(f32(i & 1u), f32(i >> 1u)) * 4.0 - 1.0;
}

@vertex
fn vs_screen(@builtin(vertex_index) i: u32) -> ScreenOut {
    let p = screen_corner(i);
    return ScreenOut(vec4f(p, 0.0, 1.0), p * vec2f(0.5, -0.5) + 0.5);
}

// For a processor, which works through a program for every pixel that it is drawn on, seen or not:
// the screen in tiles, without those where there is nothing to do.
struct Tile {
    size: vec2f,  // of the picture
    low: vec2f,   // the tile's first pixel
}

fn tile_of(i: u32) -> Tile {
    let size = textureDimensions(drawn_depth);
    let across = (size.x + TILE - 1u) / TILE;
    return Tile(vec2f(size), vec2f(vec2u((i / 6u) % across, i / 6u / across) * TILE));
}

// The least and the greatest depth in a square of `side` x `side` pairs of pixels.
fn depth_range(low: vec2f, side: u32, size: vec2f) -> vec2f {
    var range = vec2f(1.0, 0.0);
    for (var k = 0u; k < side * side; k++) {
        let at = (low + 2.0 * vec2f(vec2u(k % side, k / side)) + 1.0) / size;
        let d = textureGather(drawn_depth, texel_s, at);
        range.x = min(range.x, min(min(d.x, d.y), min(d.z, d.w)));
        range.y = max(range.y, max(max(d.x, d.y), max(d.z, d.w)));
    }
    return range;
}

fn tile_corner(i: u32, tile: Tile, drawn_on: bool) -> ScreenOut {
    let corner = vec2f(vec2u((0x1Au >> (i % 6u)) & 1u, (0x34u >> (i % 6u)) & 1u));
    let uv = (tile.low + f32(TILE) * corner) / tile.size;
    let p = (2.0 * uv - 1.0) * vec2f(1.0, -1.0);
    return ScreenOut(vec4f(select(vec2f(2.0), p, drawn_on), 0.0, 1.0), uv);
}

// Where the sky is seen.
@vertex
fn vs_open(@builtin(vertex_index) i: u32) -> ScreenOut {
    let tile = tile_of(i);
    return tile_corner(i, tile, depth_range(tile.low, TILE / 2u, tile.size).x <= 0.0);
}

// Where anything else is seen.
@vertex
fn vs_covered(@builtin(vertex_index) i: u32) -> ScreenOut {
    let tile = tile_of(i);
    return tile_corner(i, tile, depth_range(tile.low, TILE / 2u, tile.size).y > 0.0);
}

// Whether a pixel of the tile may lie beside one that is much farther away: see rimmed and
// figure_before.
fn has_lines(tile: Tile) -> bool {
    let depth = depth_range(tile.low - 2.0, TILE / 2u + 2u, tile.size);
    return depth.y > 0.5 || depth.y * (1.0 - 10.0 * depth.x) > 1.09 * depth.x;
}

@vertex
fn vs_lined(@builtin(vertex_index) i: u32) -> ScreenOut {
    let tile = tile_of(i);
    return tile_corner(i, tile, has_lines(tile));
}

@vertex
fn vs_unlined(@builtin(vertex_index) i: u32) -> ScreenOut {
    let tile = tile_of(i);
    return tile_corner(i, tile, !has_lines(tile));
}

// --- Light and air ---

// Where the cell search looks across into the cell beside, for trims.
var<private> lamp_side: vec2f;

// Skies with an air of their own.
fn sky_is(kind: f32) -> bool {
    return !INDOORS && abs(fr.sky.w - kind) < 0.5;
}
const DUSK = 0.0;
const VISTA = 1.0;      // the titans' country
const GRAVEYARD = 2.0;  // dust over the ships
const SHATTERED = 3.0;

// What far things fade into. At dusk the distance is blue too.
fn far_haze() -> vec3f {
    return select(fr.fog, vec3f(0.086, 0.066, 0.126), sky_is(DUSK) && fr.outdoor > 0.0);
}

// What the open sky lends to a surface. Away from a low red sun it is blue, so that shade and sunlit
// rock are never of one colour.
fn sky_light(n: vec3f) -> vec3f {
    if (sky_is(DUSK)) {
        return vec3f(0.27, 0.38, 0.76) * (0.92 - 0.66 * dot(n, fr.sun_dir));
    }
    // So that shade has more than one tone, most of it comes from where the sun is not.
    let fill = 1.0 + 0.6 * n.y - 0.7 * dot(n, fr.sun_dir);
    return select(2.0, 0.85, sky_is(VISTA)) * far_haze() * vec3f(0.85, 0.95, 1.45) * fill;
}

// Of a sandstorm round the eye, 0 to 1.
fn dust_here() -> f32 {
    return select(fr.quality.z, 0.0, INDOORS);
}

fn dust_colour() -> vec3f {
    return vec3f(0.150, 0.098, 0.056) + 0.018 * fr.sun_col;
}

// How far a place lies behind the front of the storm; its band of dust is 2100 deep.
fn storm_depth(xz: vec2f) -> f32 {
    return fr.quality.w - dot(xz - fr.sky.xy, vec2f(cos(fr.flow.w), sin(fr.flow.w)));
}

// The vista's chasms end in a sea of fog at height 0.
fn sea_amount(y: f32) -> f32 {
    return smoothstep(70.0, -150.0, y);
}

fn sea_colour() -> vec3f {
    return far_haze() * vec3f(1.45, 1.35, 1.55) + 0.012 * fr.sun_col;
}

fn light_of(i: u32) -> Light {
    let packed = lights[i];
    let fine = vec3f(vec3u(packed.col, packed.col >> 9u, packed.col >> 18u) & vec3u(511u));
    let scale = bitcast<f32>(((packed.col >> 27u) + 103u) << 23u);
    return Light(packed.pos, f32(packed.reach >> 12u) / 16.0, scale * fine,
                 f32(packed.reach & 4095u) - 1.0, unpack4x8snorm(packed.aim));
}

// Share of a lamp that arrives: 1 without anything in its way.
fn lamp_shadow(l: Light, p: vec3f, n: vec3f, seed: f32) -> f32 {
    if (l.slot < 0.0) {
        return 1.0;
    }
    let tile = fr.atlas.z;
    let to = p - l.pos;
    let reach = abs(to);
    let texel = 2.0 * max(reach.x, max(reach.y, reach.z)) / tile;
    let d = to + n * (0.6 + 1.3 * texel);  // off the surface, by more where texels are larger
    let a = abs(d);
    let m = max(a.x, max(a.y, a.z));
    let on_x = a.x >= max(a.y, a.z);
    let on_y = !on_x && a.y >= a.z;
    let ahead = select(select(d.z, d.y, on_y), d.x, on_x) > 0.0;
    let face = select(select(4.0, 2.0, on_y), 0.0, on_x) + select(1.0, 0.0, ahead);
    let turned = select(-d, d, ahead);
    let uv = vec2f(select(select(turned.x, d.x, on_y), -turned.z, on_x),
                   select(-d.y, turned.z, on_y));
    if (m <= NEAR) {
        return 1.0;
    }
    // A face is drawn a little wider than a right angle, for the taps beyond its edge.
    let guard = 1.0 - 8.0 / tile;
    let per_row = floor(fr.atlas.x / tile);
    let id = l.slot * 6.0 + face;
    let row = floor(id / per_row);
    let corner = vec2f(id - row * per_row, row) * tile;
    let at = corner + (uv / m * guard * 0.5 + 0.5) * tile;
    let depth = depth_of(m - 0.5 - 0.4 * texel, l.radius);
    let low = corner + 1.0;
    let high = corner + tile - 1.0;
    if (SOFTWARE) {
        // One tap; the surface's own pixels make a raster of the edge.
        let q = (at + 2.0 * vec2f(seed, fract(seed * 7.0)) - 1.0) / fr.atlas.xy;
        return textureSampleCompareLevel(shadow_map, shadow_cmp, q, depth);
    }
    var spoke = vec2f(cos(seed * 2.0 * PI), sin(seed * 2.0 * PI));
    var sum = 0.0;
    if (fr.quality.y > 0.0) {
        for (var i = 0; i < 4; i++) {
            let q = clamp(at + 1.5 * tap(spoke, i, 4.0), low, high) / fr.atlas.xy;
            sum += textureSampleCompareLevel(shadow_map, shadow_cmp, q, depth);
            spoke = next_spoke(spoke);
        }
        return sum / 4.0;
    }
    // The nearest blocker tells how wide the soft edge is.
    var block = 0.0;
    var hits = 0.0;
    var search = spoke;
    for (var i = 0; i < 4; i++) {
        let q = clamp(at + 4.5 * tap(search, i, 4.0), low, high);
        let stored = textureLoad(shadow_map, vec2i(q), 0);
        if (stored < depth) {
            block += dist_of(stored, l.radius);
            hits += 1.0;
        }
        search = next_spoke(search);
    }
    if (hits == 0.0) {
        return textureSampleCompareLevel(shadow_map, shadow_cmp, at / fr.atlas.xy, depth);
    }
    let near = block / hits;
    let width = clamp((m - near) / near * 9.0 / texel, 0.7, 7.0);
    for (var i = 0; i < 6; i++) {
        let q = clamp(at + width * tap(spoke, i, 6.0), low, high) / fr.atlas.xy;
        sum += textureSampleCompareLevel(shadow_map, shadow_cmp, q, depth);
        spoke = next_spoke(spoke);
    }
    return sum / 6.0;
}

fn sun_shadow(p: vec3f, n: vec3f, seed: f32) -> f32 {
    let q = fr.sun_proj * vec4f(p + 1.6 * n, 1.0);
    let uv = q.xy * vec2f(0.5, -0.5) + 0.5;
    if (any(uv < vec2f(0.0)) || any(uv > vec2f(1.0)) || q.z > 1.0) {
        return 1.0;
    }
    let side = vec2f(textureDimensions(sun_map));
    var spoke = vec2f(cos(seed * 6.28), sin(seed * 6.28));
    if (SOFTWARE) {
        return textureSampleCompareLevel(sun_map, shadow_cmp, uv + spoke / side, q.z - 0.0012);
    }
    let wide = 1.6 / side;
    var sum = 0.0;
    for (var i = 0; i < 5; i++) {
        let at = uv + tap(spoke, i, 5.0) * wide;
        sum += textureSampleCompareLevel(sun_map, shadow_cmp, at, q.z - 0.0012);
        spoke = next_spoke(spoke);
    }
    return sum / 5.0;
}

// A lamp's light with nothing in its way. The cheap questions come first: most lamps of a list end
// before their shadow is looked up.
fn open_light(l: Light, s: Surface, view: vec3f, flat_n: vec3f) -> vec3f {
    let to = l.pos - s.p;
    let d2 = dot(to, to);
    if (d2 >= l.radius * l.radius || dot(flat_n, to) <= 0.0) {  // the face decides, not its relief
        return vec3f(0.0);
    }
    let dir = to * inverseSqrt(max(d2, 1e-6));
    var k = falloff(d2, l.radius);
    if (l.aim.w > -1.0) {
        // A bright cone with a soft rim; a little spills out of the housing.
        k *= 0.02 + smoothstep(l.aim.w, mix(l.aim.w, 1.0, 0.45), dot(-dir, l.aim.xyz));
    }
    let ndl = saturate(dot(s.n, dir));
    let shine = saturate(dot(s.n, normalize(dir + view)));
    let power = k * (ndl + pow(shine, 6.0 + 42.0 * s.gloss) * s.gloss * 1.6);
    return select(l.col * power, vec3f(0.0), power * brightest(l.col) < 0.0015);
}

fn one_light(l: Light, s: Surface, view: vec3f, flat_n: vec3f) -> vec3f {
    let light = open_light(l, s, view, flat_n);
    if (brightest(light) <= 0.0) {
        return vec3f(0.0);
    }
    return light * lamp_shadow(l, s.p, flat_n, s.seed);
}

// Light that comes from one of the six sides, between the middles of four cells.
fn probe(at: vec2f, slice: i32, seed: f32) -> vec3f {
    if (!SOFTWARE) {
        let place = vec3f(at / vec2f(fr.grid.xy), (f32(slice) + 0.5) / 6.0);
        return textureSampleLevel(probes, smooth_s, place, 0.0).rgb;
    }
    // One of the four, the nearer the likelier.
    let size = vec2f(fr.grid.xy);
    let near = clamp(at - 0.5 + vec2f(seed, fract(seed * 7.0)), vec2f(0.5), size - 0.5);
    return textureSampleLevel(probes, pixel_s, vec3f(near / size, (f32(slice) + 0.5) / 6.0), 0.0).rgb;
}

// Light that came round corners. Shadows lean cold against the warm lamps and are never quite black.
fn ambient(p: vec3f, n: vec3f, seed: f32) -> vec3f {
    let at = (p.xz + 14.0 * n.xz) / 64.0;  // in cells
    let slice = vec3i(1, 3, 5) - vec3i(n > vec3f(0.0));
    let b = probe(at, slice.x, seed) * n.x * n.x + probe(at, slice.y, seed) * n.y * n.y +
        probe(at, slice.z, seed) * n.z * n.z;
    let least = vec3f(0.024, 0.035, 0.062) * (1.0 + dot(n, vec3f(0.40, 0.60, 0.25)));
    let light = b * vec3f(0.80, 0.95, 1.25) + least;
    if (INDOORS) {
        return light;
    }
    return light + fr.outdoor * sky_light(n);
}

// First word of the list of lamps that reach the cell of a point.
fn cell_head(xz: vec2f) -> u32 {
    let c = max(min(vec2i(floor(xz / 64.0)), vec2i(fr.grid.xy) - 1), vec2i(0));
    return (u32(c.y) * fr.grid.x + u32(c.x)) * 2u;
}

// The player's torch: a bright middle, a ring of the reflector, a soft edge.
fn torch_beam(c: f32) -> f32 {
    if (c < 0.80) {
        return 0.0;
    }
    let a = acos(min(c, 1.0));
    return 0.42 * smoothstep(0.64, 0.46, a) + smoothstep(0.36, 0.10, a) +
        0.25 * smoothstep(0.05, 0.0, abs(a - 0.40));
}

// The lamps at a point, for a processor: of all that moves only the torch throws shadows there.
// Loops that ask at their end do no round in vain.
fn few_lights(s: Surface, view: vec3f, flat_n: vec3f, first: u32, count: u32, beam: f32) -> vec3f {
    let torch = u32(fr.torch.w);
    var sum = vec3f(0.0);
    var k = 0u;
    loop {
        let is_lamp = k < count;
        let i = select(torch, cells[select(0u, first + k, is_lamp)], is_lamp);
        sum += one_light(light_of(i), s, view, flat_n) * select(beam, 1.0, is_lamp);
        k++;
        continuing {
            break if k > count;
        }
    }
    let here = cell_head(s.p.xz);
    let others = moving[here + 1u];
    k = 0u;
    loop {
        let light = open_light(light_of(moving[moving[here] + k]), s, view, flat_n);
        sum += select(vec3f(0.0), light, k < others);
        k++;
        continuing {
            break if k >= others;
        }
    }
    return sum;
}

// All the light at a point; `room` is its ambient one. flat_n may be longer than 1: then lamps and
// shadows are looked for farther off the surface.
fn light_at(s: Surface, flat_n: vec3f, room: vec3f) -> vec3f {
    let view = normalize(fr.eye - s.p);
    var sum = room * s.ao;
    let head = cell_head(s.p.xz + 2.0 * flat_n.xz + lamp_side);
    let first = cells[head];
    let count = min(cells[head + 1u], select(10u, 4u, SOFTWARE));  // the strongest come first
    let torch = u32(fr.torch.w);
    let beam = torch_beam(dot(normalize(s.p - lights[torch].pos), fr.torch.xyz));
    if (SOFTWARE) {
        sum += few_lights(s, view, flat_n, first, count, beam);
    } else {
        // The cell's lamps, then everything that moves.
        let all = count + fr.grid.w - fr.grid.z;
        for (var k = 0u; k < all; k++) {
            var i = fr.grid.z + k - count;
            if (k < count) {
                i = cells[first + k];
            }
            let share = select(1.0, beam, i == torch);
            if (share > 0.0) {
                sum += one_light(light_of(i), s, view, flat_n) * share;
            }
        }
    }
    if (!INDOORS && fr.sun_on > 0.0) {
        let ndl = saturate(dot(s.n, fr.sun_dir));
        if (ndl > 0.0 && dot(flat_n, fr.sun_dir) > 0.0) {
            let shine = saturate(dot(s.n, normalize(fr.sun_dir + view)));
            sum += fr.sun_col * (ndl + pow(shine, 24.0) * s.gloss) *
                sun_shadow(s.p, flat_n, s.seed);
        }
    }
    return sum;
}

// Where two steps of light meet they interleave in a raster of the surface's own pixels. `fine`:
// texture pixels a screen pixel.
fn step_raster(grid: vec2f, fine: f32) -> f32 {
    return 0.5 + select(0.0, fr.haze.y * (bayer(grid) - 0.5), fine < 1.1);
}

// Light falls in steps like a hand-picked ramp.
fn stepped(light: vec3f, raster: f32) -> vec3f {
    let l = luminance(light);
    if (SMOOTH || fr.haze.x <= 0.0 || l < 0.0004) {
        return light;
    }
    return light * exp2(floor(log2(l) * fr.haze.x + raster) / fr.haze.x) / l;
}

// The angle under which a stretch of a ray is seen from beside it, of its sine and cosine times any
// length. The sine is never negative.
fn angle_of(y: f32, x: f32) -> f32 {
    if (!SOFTWARE) {
        return atan2(y, x);
    }
    let a = min(y, abs(x)) / max(y, abs(x));
    let s = a * a;
    let low = a * (0.99932 - s * (0.32229 - s * (0.14904 - 0.04087 * s)));
    let half = select(low, 0.5 * PI - low, y > abs(x));
    return select(half, PI - half, x < 0.0);
}

// The glow of one lamp along a ray.
fn air_glow(i: u32, dir: vec3f, far: f32) -> vec3f {
    let q = fr.air_from[i];
    let b = dot(dir, q.xyz);
    let h2 = max(q.w - b * b, 4.0);
    let h = sqrt(h2);
    return fr.air_col[i].rgb * (angle_of(far * h, h2 + b * (far + b)) / h);
}

// Light that the air scatters from a few lamps toward the eye, solved exactly along the ray: halos
// that walls cut off, without a pass of their own.
fn airlight(dir: vec3f, dist: f32) -> vec3f {
    if (fr.haze.w <= 0.0 || fr.atlas.w <= 0.0) {
        return vec3f(0.0);
    }
    let far = min(dist, 1500.0);
    if (SOFTWARE) {  // at most three; numbers known beforehand are found faster
        return air_glow(0u, dir, far) + air_glow(1u, dir, far) + air_glow(2u, dir, far);
    }
    var sum = vec3f(0.0);
    for (var i = 0u; i < u32(fr.atlas.w); i++) {
        sum += air_glow(i, dir, far);
    }
    return sum;
}

// Where little of this light is left it takes on the blue of the shadows: else they turn to grey haze.
fn thinned(glow: vec3f) -> vec3f {
    let light = luminance(glow);
    return glow * mix(vec3f(0.46, 0.74, 1.40), vec3f(1.0), light / (light + 0.03));
}

// How much the wave of dust hides of what stands inside it out there.
fn lost_in_storm(xz: vec2f, dist: f32) -> f32 {
    if (!sky_is(GRAVEYARD) || fr.flow.z < -0.5) {
        return 0.0;
    }
    let d = storm_depth(xz);
    return smoothstep(-40.0, 240.0, d) * smoothstep(2100.0, 1500.0, d) * 0.88 *
        smoothstep(150.0, 900.0, dist);
}

// The end of every surface: fog, dust, glowing air, tone. The mark goes to the grade in alpha.
fn finish(light: vec3f, p: vec3f, frag: vec2f, mark: f32) -> vec4f {
    let ray = p - fr.eye;
    let dist = length(ray);
    let dust = dust_here();
    var far = mix(1150.0, 2800.0, fr.outdoor);
    if (sky_is(VISTA) || sky_is(SHATTERED)) {
        far = 4500.0;
    }
    if (sky_is(GRAVEYARD)) {
        // The dust lies low: what is tall stands out of it.
        far = mix(far, 9000.0, smoothstep(130.0, 380.0, p.y));
    }
    far = mix(far, 230.0, dust);
    let thick = dist * fr.haze.z / far;
    var f = 1.0 - exp(-thick * thick);
    var fog = mix(far_haze(), dust_colour(), dust);
    let wall = lost_in_storm(p.xz, dist);
    f = max(f, wall);
    fog = mix(fog, 0.8 * dust_colour(), wall);
    var c = mix(light, fog, f);
    if (sky_is(VISTA)) {
        c = mix(c, sea_colour(), sea_amount(p.y));
    }
    c += thinned(airlight(ray / max(dist, 0.001), dist)) * (1.0 - 0.7 * dust);
    return vec4f(tone(c, frag), mark);
}

// What a pixel shows, in the light there.
fn lighted(x: Shown, p: vec3f, frag: vec2f) -> vec4f {
    var room = ambient(x.s.p, x.s.n, x.s.seed);
    var lit = light_at(x.s, x.side, room) * x.share;
    if (x.in_hand) {
        // The weapon in hand is never lost in the dark: light from the suit.
        lit += vec3f(0.17, 0.18, 0.20) * (0.60 + 0.40 * x.side.y);
    }
    if (x.room > 0.0) {
        if (!SOFTWARE) {
            room = ambient(p, x.side, x.s.seed);
        }
        // Never so little that a figure is lost in the dark.
        lit += x.room * max(room, vec3f(0.12, 0.135, 0.16));
    }
    return finish(x.s.albedo * stepped(lit, x.raster) + x.own, p, frag, x.mark);
}

// The side is 1, 4 or 10 long; gloss below 0 marks the weapon in hand.
fn kept(x: Shown) -> Kept {
    let far = length(x.side);
    let across = vec2u(lamp_side / 18.0 + 1.0);
    let search = u32(far + 0.5) | (across.x << 4u) | (across.y << 6u);
    let gloss = max(x.s.gloss, 0.01) * select(1.0, -1.0, x.in_hand);
    return Kept(vec4u(bitcast<vec3u>(x.s.p), pack4x8snorm(vec4f(x.s.n, gloss))),
                vec4u(pack4x8unorm(vec4f(sqrt(x.s.albedo), x.s.ao)),
                      pack4x8unorm(vec4f(sqrt(x.own / 8.0), x.mark)),
                      (pack4x8snorm(vec4f(x.side / far, 0.0)) & 0xFFFFFFu) | (search << 24u),
                      pack4x8unorm(vec4f(x.share / 2.0, x.room / 6.0, x.raster, x.s.seed))));
}

@fragment
fn fs_light(in: ScreenOut) -> @location(0) vec4f {
    let a = textureLoad(kept_a, vec2i(in.clip.xy), 0);
    let b = textureLoad(kept_b, vec2i(in.clip.xy), 0);
    let n = unpack4x8snorm(a.w);
    let albedo = unpack4x8unorm(b.x);
    let own = unpack4x8unorm(b.y);
    let search = b.z >> 24u;
    let more = unpack4x8unorm(b.w);
    lamp_side = 18.0 * (vec2f(vec2u(search >> 4u, search >> 6u) & vec2u(3u)) - 1.0);
    var x: Shown;
    x.s = Surface(bitcast<vec3f>(a.xyz), n.xyz, albedo.rgb * albedo.rgb, abs(n.w), albedo.a, more.w);
    x.side = unpack4x8snorm(b.z).xyz * f32(search & 15u);
    x.share = 2.0 * more.x;
    x.room = 6.0 * more.y;
    x.in_hand = n.w < 0.0;
    x.raster = more.z;
    x.own = 8.0 * own.rgb * own.rgb;
    x.mark = own.a;
    return lighted(x, x.s.p, in.clip.xy);
}

// --- Texture pixels ---

// A texture with square pixels, uv in pixels. Derivatives come from the caller, who takes them
// before any branch.
fn pixel_art_at(t: texture_2d_array<f32>, uv: vec2f, layer: u32, dx: vec2f, dy: vec2f) -> vec4f {
    if (SOFTWARE) {
        let fine = max(dot(dx, dx), dot(dy, dy));
        let level = u32(clamp(0.5 * log2(fine) + 0.5, 0.0, 6.0));
        return textureSampleLevel(t, pixel_s, uv / vec2f(textureDimensions(t)), layer, f32(level));
    }
    let size = vec2f(textureDimensions(t));
    var at = uv;
    if (!SMOOTH) {
        let far = max(dot(dx, dx), dot(dy, dy)) > 1.0;
        at = select(floor(uv) + 0.5, uv, far);
    } else {
        // One screen pixel of blending between texture pixels.
        let w = clamp(abs(dx) + abs(dy), vec2f(1e-4), vec2f(1.0));
        let f = fract(uv);
        at = floor(uv) + clamp(f / w, vec2f(0.0), vec2f(0.5)) +
            clamp((f - 1.0) / w + 0.5, vec2f(0.0), vec2f(0.5));
    }
    return textureSampleGrad(t, smooth_s, at / size, layer, dx / size, dy / size);
}

// The way from a point of a surface to the centre of its texture pixel, and how the world changes
// with u and v.
struct Snap {
    off: vec3f,
    u: vec3f,
    v: vec3f,
}

fn snap_at(uv: vec2f, px: vec3f, py: vec3f, ux: vec2f, uy: vec2f) -> Snap {
    let det = ux.x * uy.y - uy.x * ux.y;
    if (abs(det) < 1e-9) {
        return Snap();
    }
    let u = (px * uy.y - py * ux.y) / det;
    let v = (py * ux.x - px * uy.x) / det;
    if (max(length(ux), length(uy)) >= 1.2) {
        return Snap(vec3f(0.0), u, v);
    }
    let o = floor(uv) + 0.5 - uv;
    return Snap(u * o.x + v * o.y, u, v);
}

fn relief(flat_n: vec3f, s: Snap, slope: vec2f) -> vec3f {
    let r = 2.0 * slope - 1.0;
    let u = s.u / max(length(s.u), 1e-5);
    let v = s.v / max(length(s.v), 1e-5);
    return normalize(flat_n + u * r.x + v * r.y);
}

// Seams, gratings and cracks lie deeper than their surface: where the view ends, in texture pixels,
// and how high up that is (1 on top).
fn sink(px: vec2f, layer: u32, g: Snap, view: vec3f, n: vec3f, dist: f32) -> vec3f {
    let close = smoothstep(460.0, 260.0, dist);
    let deep = select(12.0, 4.0, layer >= THIN) * close;
    let up = dot(view, n);
    if (deep <= 0.0 || up < 0.05) {
        return vec3f(px, 1.0);
    }
    let side = vec2f(dot(view, normalize(g.u + 1e-9)), dot(view, normalize(g.v + 1e-9))) /
        max(up, 0.22);
    let steps = select(14, i32(fr.quality.x), fr.quality.x > 0.0);
    let wrap = vec2i(textureDimensions(wall_rel)) - 1;
    var at = px;
    var d = 0.0;
    for (var k = 0; k <= steps; k++) {
        d = f32(k) / f32(steps);
        at = px - side * d * deep;
        if (d >= 1.0 - textureLoad(wall_rel, vec2i(floor(at)) & wrap, layer, 0).a) {
            break;
        }
    }
    return vec3f(at, 1.0 - d * close);
}

// Corners are dark.
fn edge_ao(d: f32) -> f32 {
    return 1.0 - 0.62 * exp(-d / 9.0);
}

// Colours flow through a drawing that stands still, the way old games turned a palette.
fn running(c: vec3f, px: vec2f, near: f32) -> vec3f {
    let q = floor(px);
    let place = 2.4 * puff(q * vec2f(0.026, 0.042)) +
        near * (0.4 * puff(0.10 * q + 9.0) + 0.45 * sqrt(luminance(c)));
    let wave = 1.0 - abs(2.0 * fract(place - 0.125 * fr.flow.y) - 1.0);
    let k = floor(4.99 * wave) / 4.0;
    let pure = c / max(brightest(c), 0.002);
    return mix(c, c * (0.30 + 1.15 * k) + 0.26 * k * k * k * pure, fr.flow.x);
}

// Light runs along screens, coils and lamps.
fn lamp_run(px: vec2f, fine: f32) -> f32 {
    let q = floor(px);
    let k = floor(4.0 * fract((q.x + 2.0 * q.y - fr.flow.y) * 0.125)) / 3.0;
    return mix(1.0, 0.30 + 1.30 * k, fr.flow.x * saturate(1.6 - fine));
}

// --- The world ---

// Its faces lean, and some are seen from behind the plane of their wall.
fn is_broken_rock(bits: u32) -> bool {
    let layer = (bits >> 3u) & 255u;
    return (layer == ROCKS || layer == ROCKS + 1u) && (bits & SMOOTH_ROCK) == 0u;
}

@vertex
fn vs_world(@location(0) p: vec3f, @location(1) uv: vec2f, @location(2) span: vec2f,
            @location(3) bits: u32) -> WorldOut {
    var out: WorldOut;
    out.p = p;
    out.uv = uv;
    out.span = span;
    out.bits = bits;
    out.trim = vec2f(f32((bits >> 16u) & 255u) / 255.0, f32(bits >> 24u) / 128.0);
    let to = fr.eye - p;
    var q = p;
    if ((bits & TRIM) != 0u) {
        // Trims lie in the plane of their surface, so they come a hair nearer; each its own hair,
        // made of its bits, or two of them would flicker.
        let d = length(to);
        let hair = f32((bits * 2654435761u) >> 24u) / 255.0;
        q += to / max(d, 1.0) * min((0.05 + 0.0006 * d) * (1.0 + hair), 0.25 * d);
    } else if (!is_broken_rock(bits) && dot(normal_of(bits), to) < -0.01) {
        out.clip = vec4f(0.0, 0.0, -1.0, 1.0);  // seen from behind: outside of the picture
        return out;
    }
    out.clip = fr.view_proj * vec4f(q, 1.0);
    return out;
}

// What acid does around the hole that it runs into: colour and glow.
struct Wet {
    albedo: vec3f,
    glow: f32,
    gloss: f32,
}

// Three arms of foam wind in toward a black throat in a ring of light, all as strong as w.
fn whirl(p: vec3f, hole: vec2f, w: f32, albedo: vec3f, glow: f32, gloss: f32) -> Wet {
    let d = p.xz - hole;
    let r = length(d);
    let reach = 60.0 + 110.0 * w;
    let k = saturate(1.0 - r / reach);
    let throat = 6.0 + 18.0 * w;
    if (r < throat) {
        return Wet(vec3f(0.004, 0.018, 0.002), 0.4 * saturate(r / throat), gloss);
    }
    let funnel = smoothstep(0.75 * reach, throat, r) * w;
    let arm = fract(3.0 * turn_of(d) + 1.3 * log2(r + 6.0) - fr.time * (0.7 + 2.4 * w));
    let stripe = smoothstep(0.0, 0.05, arm) * smoothstep(0.2, 0.1, arm);
    let clots = smoothstep(0.3, 0.6, puff(0.15 * p.xz + vec2f(1.7, -1.3) * fr.time));
    let speck = f32(hash3(vec3f(floor(0.5 * p.xz), floor(12.0 * fr.time))) >= 0.45);
    let foam = stripe * clots * saturate(2.2 * k) * w * speck;
    let ring = smoothstep(throat - 1.0, throat + 1.5, r) *
        smoothstep(throat + 5.0 + 9.0 * w, throat + 2.5, r) * w;
    var c = mix(albedo * mix(1.0, 0.3, funnel), vec3f(0.46, 0.78, 0.26), saturate(1.5 * foam));
    c = mix(c, vec3f(0.80, 1.0, 0.55), ring);  // the acid pours over the lip
    return Wet(c, glow * mix(1.0, 0.45, funnel) + 0.7 * foam + 2.2 * ring, gloss);
}

// The floor that the acid left: film, slime and puddles, streaks toward the grate over the hole.
fn drained_floor(p: vec3f, hole: vec2f, albedo: vec3f, glow: f32, gloss: f32) -> Wet {
    let d = p.xz - hole;
    let r = length(d);
    if (r < 30.0) {
        if (r > 25.5) {
            return Wet(vec3f(0.16, 0.17, 0.15), 0.0, 0.6);
        }
        let bar = abs(fract(10.0 * turn_of(d)) - 0.5) < 0.17 || abs(r - 15.0) < 2.2;
        if (bar) {
            return Wet(vec3f(0.10, 0.11, 0.10), 0.0, gloss);
        }
        return Wet(vec3f(0.01, 0.06, 0.005), 0.9 * (1.0 - r / 30.0), gloss);
    }
    let wet = 0.55 * puff(0.075 * p.xz) + 0.45 * puff(0.21 * p.xz + 7.0);
    let puddle = smoothstep(0.64, 0.67, wet);
    let slime = smoothstep(0.58, 0.63, wet) * (1.0 - puddle);
    let arm = fract(3.0 * turn_of(d) + 1.3 * log2(r + 6.0));
    let streak = smoothstep(0.08, 0.16, arm) * smoothstep(0.4, 0.28, arm) * saturate(1.0 - r / 200.0);
    var c = albedo * vec3f(0.46, 0.54, 0.34) + vec3f(0.004, 0.012, 0.002);
    c = mix(c, vec3f(0.07, 0.12, 0.025), 0.7 * slime);
    c = mix(c, vec3f(0.018, 0.06, 0.01), puddle);
    c = mix(c, vec3f(0.03, 0.11, 0.02), 0.75 * streak);
    return Wet(c, 0.3 * glow + 0.5 * puddle * smoothstep(0.7, 0.74, wet), max(gloss, puddle));
}

// The walls of a drained pool: a crust where the acid stood, stains that run below it.
fn drained_wall(p: vec3f, below: f32, albedo: vec3f, glow: f32, gloss: f32) -> Wet {
    if (below <= -2.5) {
        return Wet(albedo, glow, gloss);
    }
    if (below < 2.5) {
        return Wet(vec3f(0.30, 0.40, 0.12), 0.12, gloss);
    }
    let run = puff(vec2f((p.x + p.z) * 0.11, 0.01 * p.y));
    let c = albedo * vec3f(0.42, 0.60, 0.34);
    return Wet(mix(c, vec3f(0.03, 0.10, 0.015), 0.75 * smoothstep(0.45, 0.75, run)), glow, gloss);
}

// Worn hazard paint along the sides of a floor where a step too far is the last one.
fn brink_paint(p: vec3f, sides: u32, albedo: vec3f, seed: f32) -> vec3f {
    let c = fract(p.xz / 64.0) * 64.0;
    var d = 64.0;
    if ((sides & 1u) != 0u) { d = min(d, 64.0 - c.x); }
    if ((sides & 2u) != 0u) { d = min(d, c.x); }
    if ((sides & 4u) != 0u) { d = min(d, 64.0 - c.y); }
    if ((sides & 8u) != 0u) { d = min(d, c.y); }
    if (d < 10.0 || d > 19.0 || seed < 0.12) {
        return albedo;
    }
    let amber = fract((p.x + p.z) / 16.0) < 0.5;
    return select(vec3f(0.02), vec3f(0.80, 0.42, 0.04), amber) * (0.7 + 0.4 * seed);
}

// Light that rises out of an abyss, from the fire under a plain or from the cold deep.
fn risen_light(p: vec3f, bottom: f32, albedo: vec3f) -> vec3f {
    let deep = saturate((bottom + 1400.0 - p.y) / 140.0);
    let tint = mix(vec3f(0.10, 0.22, 0.40), vec3f(1.0, 0.26, 0.05), f32(fr.outdoor > 0.0));
    return tint * (albedo + 0.03) * (1.2 + 1.8 * deep);
}

// Shade toward the darkened edges of a floor, a ceiling or a wall.
fn corner_shade(p: vec3f, n: vec3f, edges: u32, span: vec2f) -> f32 {
    var ao = 1.0;
    if (abs(n.y) > 0.5) {
        let c = fract(p.xz / 64.0) * 64.0;
        if ((edges & 1u) != 0u) { ao *= edge_ao(64.0 - c.x); }
        if ((edges & 2u) != 0u) { ao *= edge_ao(c.x); }
        if ((edges & 4u) != 0u) { ao *= edge_ao(64.0 - c.y); }
        if ((edges & 8u) != 0u) { ao *= edge_ao(c.y); }
        return ao;
    }
    let along = fract(select(p.x, p.z, abs(n.x) > 0.5) / 64.0) * 64.0;
    ao = edge_ao(p.y - span.x) * edge_ao(span.y - p.y);
    if ((edges & 1u) != 0u) { ao *= edge_ao(64.0 - along); }
    if ((edges & 2u) != 0u) { ao *= edge_ao(along); }
    return ao;
}

// Only few sectors have pools to drain: the others do without that part.
@fragment
fn fs_world(in: WorldOut) -> @location(0) vec4f {
    return lighted(world_shown(in, false), in.p, in.clip.xy);
}

@fragment
fn fs_world_kept(in: WorldOut) -> Kept {
    return kept(world_shown(in, false));
}

@fragment
fn fs_pools(in: WorldOut) -> @location(0) vec4f {
    return lighted(world_shown(in, true), in.p, in.clip.xy);
}

@fragment
fn fs_pools_kept(in: WorldOut) -> Kept {
    return kept(world_shown(in, true));
}

fn world_shown(in: WorldOut, pools: bool) -> Shown {
    let face_n = normal_of(in.bits);
    let layer = (in.bits >> 3u) & 255u;
    let edges = in.bits >> 11u;
    let trim = (in.bits & TRIM) != 0u;
    let rock = layer == ROCKS || layer == ROCKS + 1u;
    let liquid = layer == LIQUIDS || layer == LIQUIDS + 1u;
    var px = 2.0 * in.uv;
    if (liquid && fr.flow.x <= 0.0) {
        // Liquids drift in whole pixels, and each row sways by itself.
        let t = 2.2 * fr.time;
        px += floor(vec2f(t + 5.0 * sin(0.11 * floor(px.y) + 0.35 * t), 0.6 * t));
    }
    let dx = dpdx(px);
    let dy = dpdy(px);
    let pdx = dpdx(in.p);
    let pdy = dpdy(in.p);
    let fine = max(length(dx), length(dy));
    let facet = normalize(cross(pdy, pdx));
    let grid = snap_at(px, pdx, pdy, dx, dy);

    let to_eye = fr.eye - in.p;
    let dist = length(to_eye);
    var sunk = vec3f(px, 1.0);
    if (!liquid) {
        sunk = sink(px, layer, grid, to_eye / dist, face_n, dist);
    }
    // Far rock has only its large shapes, or small figures would drown in its grain.
    let coarse = select(1.0, 1.0 + 5.0 * smoothstep(350.0, 1100.0, dist), rock);
    let tex = pixel_art_at(wall_tex, sunk.xy, layer, coarse * dx, coarse * dy);
    let rel = pixel_art_at(wall_rel, sunk.xy, layer, coarse * dx, coarse * dy);

    var s: Surface;
    s.p = in.p + grid.off;
    var n = face_n;
    var soft = 0.75;
    if (trim) {
        let side = vec2f(f32(edges & 1u) - f32((edges >> 1u) & 1u),
                         f32((edges >> 2u) & 1u) - f32((edges >> 3u) & 1u));
        lamp_side = 18.0 * side;
        if (n.y < 0.5) {
            // The sides of a notch, and what hangs over, look for light from the open side.
            n = vec3f(side.x, 0.0, side.y);
            if (all(side == vec2f(0.0))) {
                n = vec3f(0.0, 1.0, 0.0);
                soft = 1.6;
            }
            n = normalize(n);
        }
    } else {
        s.p = mix(s.p, in.p, abs(face_n));
        if (rock) {
            // Half the slope of the facet: a whole one turned from the lamp looks like a hole.
            n = normalize(n + facet * select(-0.8, 0.8, dot(facet, n) > 0.0));
        }
    }
    let bent = select(n, normalize(soft * n + facet), trim);
    s.n = relief(bent, grid, (rel.xy - 0.5) * 1.45 + 0.5);
    s.albedo = linear(tex.rgb);
    s.gloss = rel.z;
    s.seed = hash3(floor(2.0 * s.p));

    var ao = in.trim.x;
    let brink = (in.bits >> 24u) & 15u;
    if (trim) {
        s.albedo *= in.trim.y;
    } else {
        if (brink != 0u && face_n.y > 0.5 && !liquid) {
            s.albedo = brink_paint(s.p, brink, s.albedo, s.seed);
        }
        ao = corner_shade(s.p, face_n, edges, in.span);
    }
    ao *= mix(0.22, 1.0, sunk.z * sunk.z);  // little light finds its way into a crack
    s.ao = ao;

    var glow = tex.a;
    // Far away only the large shapes of a liquid are left: fine ones would flicker.
    let near = saturate(1.5 - 0.6 * fine);
    if (liquid) {
        s.albedo = mix(0.16 * s.albedo / max(brightest(s.albedo), 0.002), s.albedo, near);
        glow = mix(0.3, glow, near);
    }
    if (fr.flow.x > 0.0) {
        if (liquid) {
            s.albedo = running(s.albedo, px, near);
        } else if (glow > 0.3) {
            glow *= lamp_run(px, fine);
        }
    }
    if (pools && (in.bits & (DRAIN | TRIM)) == DRAIN) {
        let level = f32(in.bits >> 24u);
        var wet: Wet;
        if (liquid) {
            wet = whirl(s.p, in.span, level / 255.0, s.albedo, glow, s.gloss);
        } else if (face_n.y > 0.5) {
            wet = drained_floor(s.p, in.span, s.albedo, glow, s.gloss);
        } else {
            wet = drained_wall(s.p, in.span.x + 2.0 * level - s.p.y, s.albedo, glow, s.gloss);
        }
        s.albedo = wet.albedo;
        s.gloss = wet.gloss;
        glow = wet.glow;
    }

    // From where lamps and shadows are looked for: dents of rock lie behind the line of the wall.
    var side = n;
    if (trim) {
        side = 4.0 * n;
    } else if (is_broken_rock(in.bits)) {
        side = 10.0 * face_n;
    }
    let share = mix(1.0, ao, 0.45) * mix(0.30, 1.0, sunk.z);
    var own = 2.6 * glow * s.albedo;
    if (!trim && (in.bits & ABYSS) != 0u) {
        own += risen_light(s.p, in.span.x, s.albedo);
    }
    if (liquid) {
        s.albedo *= 0.12;  // liquids shine by themselves
    }
    let ground = face_n.y > 0.5 && (trim || (in.bits & ABYSS) == 0u);
    let mark = select(select(0.0, GROUND, ground), 0.5, liquid);
    return Shown(s, side, share, 0.0, false, step_raster(px, fine), own, mark);
}

// --- Models and shadows ---

fn bone(id: u32, p: vec4f) -> vec3f {
    return vec3f(dot(bones[id].r0, p), dot(bones[id].r1, p), dot(bones[id].r2, p));
}

struct Posed {
    p: vec3f,
    n: vec3f,
}

fn pose(inst: u32, p: vec3f, n: vec3f, bind: u32) -> Posed {
    let mats = insts[inst].mats;
    let a = mats + (bind & 255u);
    let w = f32((bind >> 16u) & 255u) / 255.0;
    var q = bone(a, vec4f(p, 1.0));
    var m = bone(a, vec4f(n, 0.0));
    if (w > 0.0) {
        let b = mats + ((bind >> 8u) & 255u);
        q = mix(q, bone(b, vec4f(p, 1.0)), w);
        m = mix(m, bone(b, vec4f(n, 0.0)), w);
    }
    let r0 = insts[inst].r0;
    let r1 = insts[inst].r1;
    let r2 = insts[inst].r2;
    let at = vec4f(q, 1.0);
    return Posed(vec3f(dot(r0, at), dot(r1, at), dot(r2, at)),
                 normalize(vec3f(dot(r0.xyz, m), dot(r1.xyz, m), dot(r2.xyz, m))));
}

// How far the trailing side of a fast part hangs back along its arc.
fn drag(mats: u32, smear: u32, part: u32, p: vec3f) -> vec3f {
    let at = smear + 3u * part;
    let now = bones[at + 2u].r0;  // middle of the part, its radius
    let way = bones[at + 2u].r1;  // direction of its motion, strength of the smear
    if (way.w <= 0.0) {
        return vec3f(0.0);
    }
    let here = bone(mats + part, vec4f(p, 1.0));
    let s = saturate(0.55 - 0.45 * dot(here - now.xyz, way.xyz) / now.w);
    // Uneven like a brush, but by the place in the model, so that the mesh stays closed.
    let rough = 0.72 + 0.28 * hash3(floor(p / 2.5));
    let t = min(s * s * (3.0 - 2.0 * s) * way.w * rough, 1.0);
    let half_way = bone(at, vec4f(p, 1.0));
    let old = bone(at + 1u, vec4f(p, 1.0));
    return here * t * (2.0 * t - 3.0) + half_way * 4.0 * t * (1.0 - t) + old * t * (2.0 * t - 1.0);
}

fn smeared(inst: u32, at: vec3f, p: vec3f, bind: u32) -> vec3f {
    let mats = insts[inst].mats;
    let smear = insts[inst].smear;
    let w = f32((bind >> 16u) & 255u) / 255.0;
    let d = drag(mats, smear, bind & 255u, p) * (1.0 - w) +
        drag(mats, smear, (bind >> 8u) & 255u, p) * w;
    return at + vec3f(dot(insts[inst].r0.xyz, d), dot(insts[inst].r1.xyz, d),
                      dot(insts[inst].r2.xyz, d));
}

@vertex
fn vs_model(@builtin(instance_index) inst: u32, @location(0) p: vec3f, @location(1) n: vec4f,
            @location(2) uv: vec2f, @location(3) bind: u32, @location(4) color: u32) -> ModelOut {
    var posed = pose(inst, p, n.xyz, bind);
    if (insts[inst].smear > 0u) {
        posed.p = smeared(inst, posed.p, p, bind);
    }
    return ModelOut(fr.view_proj * vec4f(posed.p, 1.0), posed.p, posed.n, uv, p, color, inst);
}

@fragment
fn fs_model(in: ModelOut) -> @location(0) vec4f {
    return lighted(model_shown(in), in.p, in.clip.xy);
}

@fragment
fn fs_model_kept(in: ModelOut) -> Kept {
    return kept(model_shown(in));
}

fn model_shown(in: ModelOut) -> Shown {
    let size = insts[in.inst].size;
    let mark = insts[in.inst].mark;
    let n = normalize(in.n);
    let uvx = dpdx(in.uv);
    let uvy = dpdy(in.uv);
    let pdx = dpdx(in.p);
    let pdy = dpdy(in.p);
    // Plain faces get their grain from a grid in the model.
    let grain = (in.m.xz + in.m.yy) * size;
    let grain_fine = max(length(dpdx(grain)), length(dpdy(grain)));
    var fine = max(length(uvx), length(uvy));
    var grid = in.uv;

    var s: Surface;
    s.p = in.p;
    s.n = n;
    s.ao = 0.75 + 0.25 * n.y;
    var lamp = 0.0;
    var glow = 0.0;
    if ((in.color & C_TEX) != 0u) {
        let layer = insts[in.inst].layer;
        let tex = pixel_art_at(skin_tex, in.uv, layer, uvx, uvy);
        let rel = pixel_art_at(skin_rel, in.uv, layer, uvx, uvy);
        let g = snap_at(in.uv, pdx, pdy, uvx, uvy);
        s.p += g.off;
        s.n = relief(n, g, rel.xy);
        s.albedo = linear(tex.rgb);
        s.gloss = rel.z;
        s.seed = hash3(vec3f(floor(in.uv), 3.0));
        lamp = tex.a;
        glow = lamp;
        if (fr.flow.x > 0.0 && glow > 0.3) {
            glow *= lamp_run(in.uv, fine);
        }
    } else {
        let c = vec3f(f32((in.color >> 16u) & 255u), f32((in.color >> 8u) & 255u),
                      f32(in.color & 255u)) / 255.0 * insts[in.inst].color.rgb;
        s.seed = hash3(floor(in.m * size) + 7.0);
        s.albedo = linear(c) * (0.8 + 0.4 * s.seed);
        s.gloss = 0.25;
        lamp = f32((in.color & C_GLOW) != 0u);
        glow = lamp;
        grid = grain;
        fine = grain_fine;
    }

    // Dead machines are ash: dark, cold and dull.
    let life = insts[in.inst].color.w;
    let ash = vec3f(0.14, 0.18, 0.27) * luminance(s.albedo);
    s.albedo = mix(ash, s.albedo, 0.08 + 0.92 * life);
    s.gloss *= 0.3 + 0.7 * life;

    // A thin edge of the room's light parts figures from a dark background.
    let to_eye = normalize(fr.eye - in.p);
    let rim = 1.0 - saturate(dot(n, to_eye));
    // In the shade marines and machines still show their planes, the farther the more.
    let far = mix(0.35, 1.0, smoothstep(150.0, 400.0, length(fr.eye - in.p)));
    let planes = select(0.0, far * (1.5 + 1.2 * n.y), mark > 1.0 && mark < 1.2);
    let room = planes + 2.0 * life * rim * rim * rim * rim;

    let turned = 1.0 - saturate(dot(s.n, normalize(fr.eye - s.p)));
    let hot = 0.05 + 1.4 * turned * turned;  // a hit lights the edges, not the whole body
    // In the dark the eyes of the machines burn brighter.
    let eyes = select(0.0, 3.0 * fr.night.z, mark > 1.0 && mark < 1.2);
    let own = s.albedo * glow * (1.5 + eyes + 3.0 * insts[in.inst].glow) +
        insts[in.inst].tint * hot;
    var shown = max(min(mark, 1.0) * f32(lamp >= 0.25), mark - 1.0);
    if (mark > 1.2) {
        shown = mark - 1.0;
    }
    return Shown(s, n, insts[in.inst].light, room, size > 3.5, step_raster(grid, fine), own, shown);
}

@vertex
fn vs_world_shadow(@location(0) p: vec3f) -> @builtin(position) vec4f {
    return caster.proj * vec4f(p, 1.0);
}

@vertex
fn vs_model_shadow(@builtin(instance_index) inst: u32, @location(0) p: vec3f, @location(1) n: vec4f,
                   @location(3) bind: u32) -> @builtin(position) vec4f {
    return caster.proj * vec4f(pose(inst, p, n.xyz, bind).p, 1.0);
}

// Resets a tile of the atlas to the far depth.
@vertex
fn vs_clear(@builtin(vertex_index) i: u32) -> @builtin(position) vec4f {
    return vec4f(screen_corner(i), 1.0, 1.0);
}

// --- Sprites ---
//
// Everything that is no mesh is a flat quad: pictures, light, smoke, drawn effects and marks. All are
// made of square pixels on a grid that is fixed to the quad. The low byte of kind.x says what it
// shows, the rest is its mark for the grade; what the other values mean depends on the program.

const DIM = 0.25;  // mark of what keeps its colour but does not shine

@vertex
fn vs_sprite(@location(0) p: vec3f, @location(1) uv: vec2f, @location(2) col: vec4f,
             @location(3) kind: vec2u) -> SpriteOut {
    return SpriteOut(fr.view_proj * vec4f(p, 1.0), p, uv, col, kind);
}

// What lies on a surface stays in its place, but its depth moves toward the eye: then the surface,
// its trims and small steps never come through.
@vertex
fn vs_flat(@location(0) p: vec3f, @location(1) uv: vec2f, @location(2) col: vec4f,
           @location(3) kind: vec2u) -> SpriteOut {
    let k = kind.x & 255u;
    let to = fr.eye - p;
    let d = length(to);
    var pull = 0.0;
    if (k >= TARGET) {  // the wide ones
        pull = 2.0 + 0.04 * d;
    } else if (k >= SPLASH && k != ORB) {
        pull = 0.5 + 0.012 * d;
    }
    let there = fr.view_proj * vec4f(p, 1.0);
    let nearer = fr.view_proj * vec4f(p + to / max(d, 1.0) * min(pull, 0.5 * d), 1.0);
    let clip = vec4f(there.xy / there.w * nearer.w, nearer.zw);
    return SpriteOut(select(there, clip, pull > 0.0), p, uv, col, kind);
}

fn mark_of(kind: vec2u) -> f32 {
    return f32(kind.x >> 8u) / 255.0;
}

// 1 in the middle of each whole step of a, 0 between two.
fn ray_of(a: f32) -> f32 {
    return 1.0 - 2.0 * abs(fract(a) - 0.5);
}

// What flies into the eye or bursts there thins out to a raster: it never covers the whole picture.
fn is_thinned(p: vec3f, frag: vec2f) -> bool {
    return bayer(frag) >= smoothstep(10.0, 110.0, length(fr.eye - p));
}

// Light of the room on something without a shape.
fn room_light(p: vec3f, seed: f32) -> vec3f {
    return ambient(p, vec3f(0.0, 1.0, 0.0), seed) + ambient(p, normalize(fr.eye - p), seed);
}

@fragment
fn fs_icon(in: SpriteOut) -> @location(0) vec4f {
    let tex = textureSampleLevel(icon_tex, pixel_s, in.uv, in.kind.y, 0.0);
    if (tex.a < 0.5 || is_thinned(in.p, in.clip.xy)) {
        discard;
    }
    let cell = floor(16.0 * in.uv) + 0.5;
    var c: vec3f;
    if (in.kind.y == PLASMA) {
        // One picture for every ball of energy: its own colour from the rim to a white-hot core.
        let r = length(cell / 8.0 - 1.0);
        let hot = floor(4.0 * saturate(1.15 - r)) / 4.0;
        c = in.col.rgb * (0.30 + 1.05 * hot) * brightest(tex.rgb) + select(0.0, 0.85, r <= 0.26);
        // Those of machines turn like a screw.
        if (in.col.a > 3.5 && fract((2.0 * cell.x - cell.y) / 16.0) < 0.4) {
            c *= 0.3;
        }
    } else {
        let light = room_light(in.p, hash3(vec3f(cell, 2.0)));
        c = linear(tex.rgb) * (light + in.col.rgb * in.col.a);
    }
    return finish(c, in.p, in.clip.xy, mark_of(in.kind));
}

// The beam of a spot lamp in dusty air: soft at the sides, thinning out toward the floor.
fn shaft_glow(p: vec3f, uv: vec2f) -> f32 {
    let v = saturate(uv.y);  // smooth edges are looked up a little outside
    let x = abs(2.0 * uv.x - 1.0) / mix(0.10, 1.0, v);
    let swirl = 0.8 + 0.4 * hash3(floor(p / 9.0 + vec3f(0.0, 0.35 * fr.time, 0.0)));
    let soft = saturate(1.0 - x);
    return 0.30 * soft * soft * (3.0 - 2.0 * soft) * pow(1.0 - v, 1.4) * swirl +
        0.05 * soft * (1.0 - v * v);
}

// u runs in world units along a beam; its flicker changes every two of them.
fn beam_glow(uv: vec2f) -> f32 {
    let x = abs(2.0 * uv.y - 1.0);
    let n = hash3(vec3f(floor(0.5 * uv.x), floor(40.0 * fr.time), 5.0));
    let soft = saturate(1.0 - x);
    return select(0.0, 1.4, x < 0.22 + 0.12 * n) +
        floor(6.0 * soft * soft) / 6.0 * (0.6 + 0.4 * n);
}

fn halo_glow(uv: vec2f) -> f32 {
    let cell = floor(28.0 * uv);
    let f = saturate(1.0 - length((cell + 0.5) / 14.0 - 1.0));
    return floor(12.0 * f * f + 0.9 * hash3(vec3f(cell, 1.0))) / 12.0;
}

// Light that is added to the picture.
@fragment
fn fs_glow(in: SpriteOut) -> @location(0) vec4f {
    let kind = in.kind.x & 255u;
    var a = 1.0;
    if (kind == HALO) {
        a = halo_glow(in.uv);
    } else if (kind == SHAFT) {
        a = shaft_glow(in.p, in.uv);
    } else if (kind != SPECK) {
        a = beam_glow(in.uv);
    }
    // The pillar of a beacon is seen across the plain.
    let thick = length(in.p - fr.eye) * fr.haze.z / select(1300.0, 4200.0, kind == SHAFT);
    let power = in.col.a * a * exp(-thick * thick);
    let mark = min(1.5 * power, 1.0) * mark_of(in.kind);
    if (kind == BEAM && fr.pal.x > 0.0) {
        // A palette would turn its middle into plain white.
        let c = mix(in.col.rgb, vec3f(1.0), select(0.0, 0.35, power >= 1.2));
        return vec4f(c * min(pow(power, 0.7), 1.0), mark);
    }
    return vec4f(pow(in.col.rgb * power, vec3f(1.0 / 1.6)), mark);
}

@fragment
fn fs_smoke(in: SpriteOut) -> @location(0) vec4f {
    let cell = floor(22.0 * in.uv);
    let q = (cell + 0.5) / 11.0 - 1.0;
    let seed = f32(in.kind.y);
    let rough = 0.35 * hash3(vec3f(floor(cell / 3.0), seed)) + 0.2 * hash3(vec3f(cell, seed + 7.0));
    let body = saturate(2.2 * (1.0 - length(q) - rough));
    let a = floor(5.0 * body + 0.5) / 5.0 * in.col.a;
    if (a < 0.02) {
        discard;
    }
    let shade = 0.75 - 0.25 * q.y;  // lighter at the top
    let c = (in.col.rgb + 0.22 * room_light(in.p, rough)) * shade;
    return vec4f(finish(c, in.p, in.clip.xy, 0.0).rgb, a);
}

// --- Drawn effects, in a few flat colours ---

// From soot to white heat, in steps of 1.
fn flame(level: f32, c: vec3f) -> vec3f {
    if (level < 1.0) {
        return vec3f(0.13, 0.10, 0.12);
    } else if (level < 2.0) {
        return 0.5 * c * c * c * c * c + vec3f(0.04, 0.01, 0.05);
    } else if (level < 3.0) {
        return 0.95 * c * c * c;
    } else if (level < 4.0) {
        return c;
    }
    return mix(c, vec3f(1.0), 0.65);
}

// What the drawings below give for a pixel: a level of the flame, or one of these.
const GONE = -1.0;
const DARK = -2.0;  // the colour comes with it

struct Drawn {
    level: f32,
    dark: vec3f,
}

fn burning(level: f32) -> Drawn {
    return Drawn(max(level, 0.0), vec3f(0.0));
}

fn dark(c: vec3f) -> Drawn {
    return Drawn(DARK, c);
}

fn gone() -> Drawn {
    return Drawn(GONE, vec3f(0.0));
}

// Uneven rays; later only its rim is left.
fn star(q: vec2f, t: f32, seed: f32) -> Drawn {
    let n = 5.0 + floor(4.0 * hash3(vec3f(seed, 1.0, 2.0)));
    let a = turn_of(q) * n + n * hash3(vec3f(seed, 2.0, 2.0)) + n;
    let reach = 0.55 + 0.45 * hash3(vec3f(floor(a) % n, seed, 3.0));
    let r = length(q) / mix(0.24, reach, pow(ray_of(a), 2.4));
    let late = t > 0.5;
    if (r > 1.0 || (late && r < 0.55)) {
        return gone();
    }
    let level = select(select(2.5, 3.5, r < 0.72), 4.5, r < 0.42);
    return burning(level - select(0.0, 1.0, late));
}

// Runs out and breaks up.
fn ring(q: vec2f, t: f32, seed: f32) -> Drawn {
    let h = hash3(vec3f(floor(18.0 * (turn_of(q) + 0.5)), seed, 6.0));
    let at = mix(0.30, 0.90, 1.0 - (1.0 - t) * (1.0 - t)) + 0.10 * (h - 0.5);
    let x = 1.0 - abs(length(q) - at) / mix(0.36, 0.10, t);
    if (x < 0.0 || h < 1.6 * (t - 0.45)) {
        return gone();
    }
    return burning(2.2 + 2.6 * x - floor(2.0 * t));
}

// Everything rushes into one point, which then goes out.
fn inrush(q: vec2f, t: f32, seed: f32) -> Drawn {
    let r = length(q);
    let a = 16.0 * (turn_of(q) + 0.5);
    let h = hash3(vec3f(floor(a), seed, 7.0));
    let at = (0.45 + 0.55 * h) * pow(1.0 - t, 1.4);
    let hole = 0.30 * (1.0 - t);
    if (r < hole) {
        return dark(vec3f(0.045, 0.015, 0.085));
    } else if (r < hole + 0.13) {
        return burning(4.5 - floor(2.0 * t));
    } else if (abs(fract(a) - 0.5) < 0.34 && r > at && r < at + 0.26 * (1.0 - t) + 0.05) {
        return burning(select(3.5, 2.5, h > 0.5));
    }
    return gone();
}

// Smoke has three tones of the light in the room.
fn smoke_tone(p: vec3f, side: f32, seed: f32) -> vec3f {
    let light = room_light(p, seed);
    let dim = 0.10 * (luminance(light) * vec3f(1.04, 1.0, 0.95) + 0.4 * light) +
        vec3f(0.011, 0.010, 0.010);
    let room = pow(film(dim * fr.exposure), vec3f(1.0 / 2.2));
    return room * select(select(0.50, 0.95, side > -0.20), 1.60, side > 0.48);
}

// A heap of balls that swell, rise and burn out from within.
fn heap(p: vec3f, q: vec2f, t: f32, seed: f32, fire: bool) -> Drawn {
    let grow = 1.0 - (1.0 - t) * (1.0 - t) * (1.0 - t);
    var best = -1.0;
    var side = 0.0;  // how far it faces the light
    for (var i = 0; i < select(5, 10, fire); i++) {
        let k = f32(i);
        let h1 = hash3(vec3f(k, seed, 1.0));
        let h2 = hash3(vec3f(k, seed, 2.0));
        let h3 = hash3(vec3f(k, seed, 3.0));
        let turn = 2.4 * k + 1.5 * h1 + seed;
        let off = (0.06 + 0.56 * sqrt(h2)) * (0.30 + 0.70 * grow);
        let at = vec2f(cos(turn), sin(turn)) * off - vec2f(0.0, 0.26 * t * h3);
        let old = saturate(1.2 * t - 0.18 * h2 + 0.05);
        let r = (0.22 + 0.17 * h3) * (0.50 + 0.65 * grow) *
            (1.0 - 0.75 * smoothstep(0.55 + 0.25 * h1, 1.05, old));
        let d = (q - at) / r;
        let l = length(d);
        let burnt_out = length(d - vec2f(0.28, -0.22)) < 1.15 * smoothstep(0.50, 1.0, old);
        if (l > 1.0 || burnt_out) {
            continue;
        }
        let heat = 1.5 * (1.0 - l) + select(0.0, 2.5 * (1.0 - 1.75 * old), fire);
        if (heat > best) {
            best = heat;
            side = dot(d, vec2f(-0.45, -0.75));
        }
    }
    if (best < 0.0 && side == 0.0) {
        return gone();
    }
    // Toward its end a fire breaks up pixel by pixel, and of its heat only embers are left.
    let grain = hash3(vec3f(61.0 * q, seed + 5.0));
    if (fire && grain < 1.1 * smoothstep(0.45, 1.0, t)) {
        return gone();
    } else if (fire && best >= 1.0 && (best >= 2.0 || fract(7.0 * grain) > 2.4 * t - 0.4)) {
        return burning(min(best, 4.5));
    }
    return dark(smoke_tone(p, side, hash3(vec3f(q, seed))));
}

// A ball of nothing: a black core that takes the light, a thin rim of fire and three arms that wind
// in. t shrinks the core to a point.
fn orb(q: vec2f, t: f32, c: vec3f) -> Drawn {
    let r = length(q);
    let angle = 2.0 * PI * turn_of(q);
    let core = mix(0.40, 0.10, t);
    if (r < core) {
        // A faint swirl in the black, so that it reads as a ball and not as a hole.
        let w = angle + 9.0 * r - 5.0 * fr.time;
        let shines = fract(w / PI) >= 0.82 && r >= 0.45 * core;
        return dark(select(vec3f(0.010, 0.004, 0.012), 0.30 * c * c * c * c, shines));
    } else if (r < core + 0.07 + 0.05 * t) {
        return burning(4.5);
    }
    let spin = fr.time * (3.0 + 9.0 * t);
    let arm = ray_of(3.0 * angle / (2.0 * PI) + 1.1 * log(max(r - core, 0.02)) + spin);
    let reach = mix(0.95, 0.62, t);
    if (r < reach && arm < 0.30 * (1.0 - (r - core) / (reach - core))) {
        return burning(select(2.5, 3.5, r < core + 0.2));
    }
    return gone();
}

// --- Marks on floors and walls ---

struct Spot {
    cell: vec2f,  // pixel of the picture
    q: vec2f,     // its middle, -1 to 1
    r: f32,
    lumps: f32,  // unevenness of the ground
    seed: f32,
    t: f32,  // 0 new, 1 over
    on_wall: bool,
}

// Disc, ring and cross hairs; they blink faster toward the end.
fn target_drawn(s: Spot) -> Drawn {
    let blink = select(0.0, 1.0, fract(fr.time * (2.0 + 7.0 * s.t)) >= 0.35);
    let is_dash = fract(12.0 * turn_of(s.q) + 0.4 * fr.time) <= 0.62;
    let on_hair = min(abs(s.q.x), abs(s.q.y)) < 0.07 && s.r > 0.24 && s.r < 0.72;
    let fill = 0.86 * s.t;
    if (s.r > 0.86 && s.r < 1.0 && is_dash) {
        return burning(3.6 + 0.8 * blink);
    } else if (s.r < 0.1) {
        return burning(3.5 + blink);
    } else if (abs(s.r - fill) < 0.05 && s.t > 0.05) {
        return burning(4.4);
    } else if (on_hair) {
        return burning(2.6 + blink);
    } else if (s.r < fill) {
        return burning(1.6 + 0.6 * blink);
    }
    return gone();
}

// A shadow that spreads and darkens, a glowing ring round it and one that runs in.
fn fall_drawn(s: Spot) -> Drawn {
    let blink = select(0.0, 1.0, fract(fr.time * (3.0 + 9.0 * s.t)) >= 0.4);
    let closing = 0.86 * (1.0 - fract(fr.time * (0.7 + 2.6 * s.t)));
    if (s.r > 0.88 - 0.05 * hash3(vec3f(s.cell, s.seed)) && s.r < 1.0) {
        return burning(3.3 + 0.8 * blink + 0.6 * s.t);
    } else if (abs(s.r - closing) < 0.035 && s.t > 0.08) {
        return burning(2.6 + 1.4 * s.t);
    } else if (s.r < mix(0.25, 0.95, s.t * s.t) &&
               hash3(vec3f(s.cell, s.seed + 3.0)) < 0.30 + 0.62 * s.t) {
        return dark(vec3f(0.016, 0.011, 0.009));
    }
    return gone();
}

// Soot in a ragged bowl, cracks running out, embers in the middle that cool within seconds.
fn crater(s: Spot) -> Drawn {
    let lumpy = s.r + 0.45 * s.lumps;
    if (lumpy > 1.0 || hash3(vec3f(s.cell, s.seed + 5.0)) < 5.0 * (s.t - 0.8)) {
        return gone();
    }
    let heat = 9.0 * (0.6 - s.r) - 34.0 * s.t + 2.5 * s.lumps;
    let crack = abs(fract(7.0 * turn_of(s.q) + 0.13 * s.seed + s.lumps) - 0.5);
    if (heat > 1.0) {
        return burning(min(heat, 4.3));
    } else if (crack < 0.035 + 0.025 * s.r && s.r > 0.3) {
        return dark(vec3f(0.008, 0.006, 0.006));
    }
    return dark(mix(vec3f(0.130, 0.086, 0.064), vec3f(0.240, 0.155, 0.100),
                    smoothstep(0.55, 0.95, lumpy)));
}

// A hot spot that cools to soot.
fn scorch(s: Spot) -> Drawn {
    if (s.r + s.lumps > 1.05) {
        return gone();
    }
    let heat = 6.5 * (1.0 - 1.55 * s.r - 0.5 * s.lumps) - 6.0 * s.t;
    if (heat < 1.0) {
        return dark(vec3f(0.055, 0.045, 0.065));
    }
    return burning(min(heat, 4.5));
}

// Fingers that shoot out, or a puddle that sags and drips.
fn puddle(s: Spot, shoots: bool) -> Drawn {
    let a = 11.0 * turn_of(s.q) + s.seed;
    let reach = hash3(vec3f((floor(a) + 22.0) % 11.0, s.seed, 8.0));
    var edge = s.r / (mix(0.34, 0.45 + 0.55 * reach, pow(ray_of(a), 1.6)) *
                      select(0.80, 0.35 + 0.65 * sqrt(s.t), shoots));
    if (!shoots && s.on_wall && s.q.y > 0.0) {
        // Every few pixels a drop runs down at its own pace.
        let run = hash3(vec3f(floor(s.cell.x / 2.0), s.seed, 4.0));
        if (run > 0.45 && abs(s.q.x) < 0.5 && s.q.y < 0.25 + (run - 0.3) * min(4.0 * s.t, 1.0)) {
            edge = min(edge, 0.75);
        }
    }
    if (edge > 1.0) {
        return gone();
    } else if (shoots) {
        return burning(max(4.4 - 2.2 * edge, 1.0) + 0.01);
    }
    let wave = fract(2.0 * puff(0.22 * s.cell + s.seed) + 0.5 * edge - 0.11 * floor(7.0 * fr.time));
    let level = 1.0 + floor(3.0 * wave) + select(0.0, 1.0, edge <= 0.55) - floor(2.2 * s.t);
    return burning(max(level, 1.0) + 0.01);
}

fn landed(kind: u32, s: Spot) -> Drawn {
    if (kind == TARGET) {
        return target_drawn(s);
    } else if (kind == FALL) {
        return fall_drawn(s);
    } else if (kind == CRATER) {
        return crater(s);
    } else if (hash3(vec3f(s.cell, s.seed + 5.0)) < 3.0 * (s.t - 0.65)) {
        return gone();  // pixel by pixel
    } else if (kind == SCORCH) {
        return scorch(s);
    }
    return puddle(s, kind == SPLASH);
}

// Stays, and goes pixel by pixel in its last fifth: a pit in a ring of soot.
fn bullet_hole(s: Spot, mark: f32) -> vec4f {
    let edge = s.r + 0.8 * s.lumps;
    if (edge > 1.0 || hash3(vec3f(s.cell, s.seed + 9.0)) < 5.0 * (s.t - 0.8)) {
        discard;
    }
    return vec4f(select(vec3f(0.05, 0.042, 0.045), vec3f(0.012, 0.010, 0.012), edge < 0.42), mark);
}

fn painted(drawn: Drawn, in: SpriteOut) -> vec4f {
    if (drawn.level == GONE || ((in.kind.x & 255u) < SPLASH && is_thinned(in.p, in.clip.xy))) {
        discard;
    } else if (drawn.level == DARK) {
        return vec4f(drawn.dark, DIM);
    }
    return vec4f(flame(drawn.level, in.col.rgb), mark_of(in.kind));
}

// The middle of the picture's own pixel, -1 to 1.
fn middle_of(cell: vec2f, kind: vec2u) -> vec2f {
    return (cell + 0.5) / f32(kind.y >> 16u) * 2.0 - 1.0;
}

// Fire and smoke fill much of a fight. A processor would work out all other drawings for them, too.
@fragment
fn fs_heap(in: SpriteOut) -> @location(0) vec4f {
    let q = middle_of(floor(f32(in.kind.y >> 16u) * in.uv), in.kind);
    let seed = f32(in.kind.y & 0xFFFFu);
    return painted(heap(in.p, q, in.col.a, seed, (in.kind.x & 255u) == FIRE), in);
}

@fragment
fn fs_flat(in: SpriteOut) -> @location(0) vec4f {
    let kind = in.kind.x & 255u;
    let mark = mark_of(in.kind);
    if (kind == CHIP) {
        return vec4f(in.col.rgb, mark);
    }
    let t = in.col.a;
    let cell = floor(f32(in.kind.y >> 16u) * in.uv);
    let q = middle_of(cell, in.kind);
    let seed = f32(in.kind.y & 0xFFFFu);
    var drawn: Drawn;
    if (kind == ORB) {
        drawn = orb(q, t, in.col.rgb);
    } else if (kind >= SPLASH) {
        let own = f32((in.kind.y >> 1u) & 0x7FFFu);
        let lumps = 0.16 * hash3(vec3f(cell, own)) + 0.40 * puff(0.35 * cell + own);
        let spot = Spot(cell, q, length(q), lumps, own, t, (in.kind.y & 1u) == 1u);
        if (kind == HOLE) {
            return bullet_hole(spot, mark);
        }
        drawn = landed(kind, spot);
    } else if (kind == STAR) {
        drawn = star(q, t, seed);
    } else if (kind == RING) {
        drawn = ring(q, t, seed);
    } else if (kind == INRUSH) {
        drawn = inrush(q, t, seed);
    } else {
        drawn = heap(in.p, q, t, seed, kind == FIRE);
    }
    return painted(drawn, in);
}

// --- Grade and present ---

// The distance that a depth stands for; the weapon in hand counts as near.
fn away(d: f32) -> f32 {
    if (d > 0.5) {
        return 0.15 / max((d - 0.5) * 2.0, 1e-5);
    }
    return 0.6 / max(2.0 * d, 1e-5);
}

// Where in the sector a picture pixel lies.
fn place_of(q: vec2i, depth: f32) -> vec3f {
    let d = select(depth, depth - 0.5, depth > 0.5) * 2.0;
    let at = (vec2f(q) + 0.5) / fr.pixel.zw;
    let h = fr.inv_view_proj * vec4f(2.0 * at.x - 1.0, 1.0 - 2.0 * at.y, max(d, 1e-5), 1.0);
    return h.xyz / h.w;
}

// How much the storm hides of what stands that far away in the direction of a picture pixel.
fn dusted(q: vec2i, depth: f32, dist: f32) -> f32 {
    let dust = dust_here();
    if (depth > 0.5 || (dust <= 0.0 && !sky_is(GRAVEYARD))) {
        return 0.0;
    }
    let p = fr.eye + dist * normalize(place_of(q, depth) - fr.eye);
    let thick = dist / mix(2800.0, 230.0, dust);
    // The clouds of the wave, which leave no depth, stand before it as well.
    return max(1.0 - exp(-thick * thick), lost_in_storm(p.xz, 2.5 * dist));
}

// The strongest lamp at a picture pixel: its direction on the screen (x right, y up), its light.
struct Near {
    dir: vec2f,
    col: vec3f,
}

fn strongest(q: vec2i, depth: f32) -> Near {
    let p = place_of(q, depth);
    let head = cell_head(p.xz);
    let first = cells[head];
    let count = cells[head + 1u];
    let torch = u32(fr.torch.w);
    var best = 0.0;
    var to = vec3f(0.0);
    var near: Near;
    let others = select(fr.grid.w - fr.grid.z, moving[head + 1u], SOFTWARE);
    for (var k = 0u; k < count + others; k++) {
        var i = fr.grid.z + k - count;
        if (SOFTWARE) {
            i = moving[moving[head] + k - count];
        }
        if (k < count) {
            i = cells[first + k];
        }
        if (i == torch) {  // it lights everything alike
            continue;
        }
        let l = light_of(i);
        let v = l.pos - p;
        let far = length(v);
        if (far >= l.radius) {
            continue;
        }
        var strength = falloff(far * far, l.radius);
        if (l.aim.w > -1.0) {
            // A spot lamp rims what stands beside its beam as well.
            strength *= 0.35 +
                smoothstep(l.aim.w, mix(l.aim.w, 1.0, 0.45), dot(-v, l.aim.xyz) / max(far, 0.001));
        }
        let power = strength * brightest(l.col);
        if (power > best) {
            best = power;
            to = v;
            near.col = l.col * strength;
        }
    }
    let m = fr.view_proj;
    let right = normalize(vec3f(m[0].x, m[1].x, m[2].x));
    let up = normalize(vec3f(m[0].y, m[1].y, m[2].y));
    let s = vec2f(dot(right, to), dot(up, to));
    near.dir = s / max(length(s), 0.001);
    return near;
}

// Of a picture pixel, and of those to its left, to its right, above and below.
struct Around {
    depth: f32,
    depths: vec4f,
    marks: vec4f,
}

// Four pixels that meet in a corner are looked up at once.
fn around_of(q: vec2i) -> Around {
    let low = vec2f(q) / fr.pixel.zw;
    let high = vec2f(q + 1) / fr.pixel.zw;
    let d0 = textureGather(drawn_depth, texel_s, low);
    let d1 = textureGather(drawn_depth, texel_s, high);
    let m0 = textureGather(3, drawn, texel_s, low);
    let m1 = textureGather(3, drawn, texel_s, high);
    return Around(d0.y, vec4f(d0.x, d1.z, d0.z, d1.x), vec4f(m0.x, m1.z, m0.z, m1.x));
}

// Whether a depth lies farther away than that, without a division for each.
fn is_beyond(d: f32, near: vec2f) -> bool {
    return d < near.x || (d > 0.5 && d - 0.5 < near.y);
}

// Whether a pixel of the ground lies at the edge of a step less than 60 deep, with no liquid below.
// `beyond` is 1 for the pixels around it that are much farther away.
fn is_low_step(mark: f32, q: vec2i, around: Around, beyond: vec4f) -> bool {
    if (abs(mark - GROUND) > 0.5 * GROUND || dot(around.marks, beyond) > 0.3) {
        return false;
    }
    let depths = around.depths;
    let behind = away(min(min(depths.x, depths.y), min(depths.z, depths.w)));
    let below = fr.eye.y - place_of(q, around.depth).y;
    return below * (behind / away(around.depth) - 1.0) < 60.0;
}

// The outline: pixels beside something much farther away. On the side of the lamp it is lit.
fn rimmed(c: vec3f, mark: f32, q: vec2i, around: Around) -> vec3f {
    let depth = around.depth;
    let me = away(depth);
    let far = vec2f(0.3, 0.075) / (1.10 * me + 3.0);  // as depths of world and weapon
    let l = f32(is_beyond(around.depths.x, far));
    let r = f32(is_beyond(around.depths.y, far));
    let u = f32(is_beyond(around.depths.z, far));
    let d = f32(is_beyond(around.depths.w, far));
    if (l + r + u + d == 0.0) {
        return c;
    }
    let peak = brightest(c);
    let figure = f32(mark > 0.02 && mark < 0.06);
    // Machines, whose mark is higher than that of marines, are told from far away by a coloured rim.
    let machine = figure * f32(mark > 0.038);
    let reach = 1.0 + 1.2 * figure;
    let close = (1.0 - smoothstep(380.0 * reach, 900.0 * reach, me)) *
        (1.0 - smoothstep(0.62, 0.88, peak)) * (1.0 - smoothstep(0.06, 0.22, mark)) *
        (1.0 - dusted(q, depth, me));
    if (close <= 0.0) {
        return c;
    }
    if (is_low_step(mark, q, around, vec4f(l, r, u, d))) {
        return c * (1.0 - 0.3 * fr.edge.x * close);
    }
    var lit = u == 1.0 && l + r + d == 0.0;
    var shine = vec3f(0.043);
    var shining = fr.edge.z;
    if (fr.edge.w > 0.0) {
        let lamp = strongest(q, depth);
        lit = dot(vec2f(r - l, u - d), lamp.dir) > 0.35 && luminance(lamp.col) > 0.03;
        shine = lamp.col / (0.35 + brightest(lamp.col)) * 0.34 + 0.02;
        if (depth > 0.5) {
            shining *= 0.45;  // the weapon fills a quarter of the view
        }
    }
    var o = c * (1.0 + shining) + shine * shining;
    if (!lit) {
        // The pixel's own colour, purer and darker, greys leaning to cold violet.
        let pure = pow(c / max(peak, 0.01), vec3f(2.6)) * vec3f(0.85, 0.62, 0.95) +
            vec3f(0.06, 0.0, 0.12);
        let own = pure * max(peak, 0.12) * (1.0 - 0.62 * fr.edge.x);
        o = mix(c * (1.0 - fr.edge.x), own, fr.edge.y);
    }
    let ghost = mix(vec3f(luminance(c)), fr.rim.rgb, 0.25) * 0.5 + vec3f(0.22, 0.24, 0.30);
    o = max(o, ghost * figure * fr.night.z * fr.edge.x);
    o = mix(o, 0.8 * fr.rim.rgb, 0.85 * machine * smoothstep(120.0, 360.0, me) * fr.edge.x);
    return mix(c, o, close);
}

// The distance of a figure with that depth and mark which stands right before something; 0 for none.
fn figure_before(near: f32, mark: f32, depth: f32) -> f32 {
    if (near > 0.5 || near * (1.0 - 10.0 * depth) <= 1.1 * depth) {
        return 0.0;
    }
    return select(0.0, away(near), mark > 0.02 && mark < 0.06);
}

// Far away, where the outline has faded, a dark line round marines and machines parts them from a
// wall of their own colour. It lies on the wall, so that thin limbs keep their light.
fn contoured(c: vec3f, q: vec2i, around: Around) -> vec3f {
    let depth = around.depth;
    if (depth > 0.5) {
        return c;
    }
    let near = around.depths;
    let across = max(figure_before(near.x, around.marks.x, depth),
                     figure_before(near.y, around.marks.y, depth));
    let upright = max(figure_before(near.z, around.marks.z, depth),
                      figure_before(near.w, around.marks.w, depth));
    let figure = max(across, upright);
    if (figure <= 380.0) {
        return c;
    }
    // Thin dust before a wall has the mark of a figure.
    let line = fr.edge.x * smoothstep(380.0, 600.0, figure) * (1.0 - dusted(q, depth, figure));
    return mix(c, c * 0.2 * vec3f(0.95, 0.85, 1.1), line);
}

// Contrast and saturation.
fn adjust(colour: vec3f) -> vec3f {
    var c = colour;
    if (fr.grade.x != 1.0) {
        c = 0.22 * pow(max(c, vec3f(0.0)) / 0.22, vec3f(fr.grade.x));
    }
    if (fr.grade.y != 1.0) {
        c = max(mix(vec3f(luminance(c)), c, fr.grade.y), vec3f(0.0));
    }
    return saturate(c);
}

// The world loses its colour, fire and shots keep theirs, and what matters takes the accent.
fn greyed(c: vec3f, mark: f32) -> vec3f {
    let grey = luminance(c) * vec3f(0.98, 0.99, 1.05);
    let world = mix(c, grey, fr.grade.w * (1.0 - smoothstep(0.03, 0.22, mark)));
    let peak = brightest(c);
    let hot = smoothstep(0.70, 1.0, min(c.r, min(c.g, c.b)));
    let own = mix(fr.accent.rgb * peak * 1.1, vec3f(peak), hot);
    return mix(world, own, smoothstep(0.55, 0.90, mark) * min(0.25 + fr.grade.w, 0.9));
}

// The nearest palette colour, or the second one where the raster has its turn.
fn paletted(c: vec3f, depth: f32, raster: f32) -> vec3f {
    let at = vec3u(pow(saturate(c), vec3f(0.7)) * (fr.pal.z - 1.0) + 0.5);
    // Far away and in the dark the raster would be all there is to see.
    let near = (1.0 - 0.9 * smoothstep(260.0, 900.0, away(depth))) *
        (0.3 + 0.7 * smoothstep(0.06, 0.18, luminance(c)));
    var day = c;
    var dark = c;
    if (fr.night.z < 1.0) {
        let t = textureLoad(lookup, at, 0);
        let index = select(t.x, t.y, f32(t.z) / 255.0 * fr.pal.y * near > raster);
        day = mix(c, palette[index].rgb, fr.pal.x);
    }
    if (fr.night.z > 0.0) {
        let t = textureLoad(lookup_dark, at, 0);
        let index = select(t.x, t.y, f32(t.z) / 255.0 * fr.night.y * near > raster);
        dark = mix(c, palette[256u + index].rgb, fr.night.x);
    }
    return mix(day, dark, fr.night.z);
}

// How red wounds make a place of the window.
fn hurt_at(uv: vec2f) -> f32 {
    let v = 0.72 * length(2.0 * uv - 1.0);
    return saturate(fr.hurt.a * v * v * v);
}

// Turns the rendered picture into a drawn one.
@fragment
fn fs_grade(in: ScreenOut) -> @location(0) vec4f {
    let q = vec2i(in.clip.xy);
    let raw = textureSampleLevel(drawn, texel_s, in.uv, 0.0);
    let around = around_of(q);
    var c = raw.rgb;
    if (fr.edge.x + fr.edge.z > 0.0) {
        c = contoured(rimmed(c, raw.a, q, around), q, around);
    }
    return coloured(in, vec4f(c, raw.a), around.depth);
}

// The same where there are no lines.
@fragment
fn fs_grade_unlined(in: ScreenOut) -> @location(0) vec4f {
    let depth = textureSampleLevel(drawn_depth, texel_s, in.uv, 0);
    return coloured(in, textureSampleLevel(drawn, texel_s, in.uv, 0.0), depth);
}

// The colours of the drawn picture, from those of the rendered one and its mark.
fn coloured(in: ScreenOut, raw: vec4f, depth: f32) -> vec4f {
    let raster = bayer(in.clip.xy);
    var c = adjust(raw.rgb);
    if (fr.grade.w >= 0.0) {
        c = greyed(c, raw.a);
    }
    if (fr.pal.x + fr.night.x * fr.night.z > 0.0) {
        c = paletted(c, depth, raster);
    } else if (fr.grade.z > 0.0) {
        c = floor(c * fr.grade.z + 0.6 * raster + 0.2) / fr.grade.z;
    }
    if (fr.pal.w > 0.0) {
        // For a moment there are only two colours, neither of them that of a wound.
        let on = luminance(c) > 0.17 + (raster - 0.5) * 0.08;
        let bright = vec3f(0.46, 0.50, 0.52);
        c = mix(c, select(vec3f(0.020, 0.012, 0.030), bright, on), fr.pal.w);
    }
    if (SOFTWARE) {  // here it costs less than for each pixel of the window
        c = mix(c, fr.hurt.rgb, hurt_at(in.uv));
    }
    return vec4f(c, 1.0);
}

// The page over the picture, whole and centred, and the red that closes in from the edges.
fn hud_over(uv: vec2f) -> vec4f {
    let size = vec2f(textureDimensions(hud_tex));
    let screen = 1.0 / fwidth(uv);
    let k = min(screen.x / size.x, screen.y / size.y);
    let at = (uv - 0.5) * screen / k + 0.5 * size;
    // Odd pixels of the window beyond the page look like its edge.
    var c = textureLoad(hud_tex, vec2i(clamp(at, vec2f(0.0), size - 1.0)), 0);
    c.a = 1.0 - c.a;  // the page holds transparency
    if (fr.hurt.a <= 0.0) {
        return c;
    }
    let hurt = hurt_at(uv) * (1.0 - c.a);
    let a = c.a + hurt;
    return vec4f((c.rgb * c.a + fr.hurt.rgb * hurt) / max(a, 0.001), a);
}

// Blows the small picture up to the window in whole pixels, the page over it in the same trip.
@fragment
fn fs_present(in: ScreenOut) -> @location(0) vec4f {
    if (SOFTWARE && !SMOOTH) {
        let at = in.clip.xy / (fr.pixel.x * fr.pixel.zw);
        let small = textureSampleLevel(picture, pixel_s, at, 0.0);
        let over = textureSampleLevel(hud_tex, pixel_s, in.uv, 0.0);
        return vec4f(mix(over.rgb, small.rgb, over.a), 1.0);  // the page holds transparency
    }
    let page = hud_over(in.uv);
    let p = vec2i(floor(in.clip.xy / fr.pixel.x));
    var c = textureLoad(picture, clamp(p, vec2i(0), vec2i(fr.pixel.zw) - 1), 0).rgb;
    if (SMOOTH) {  // it has no grade of its own
        c = adjust(c);
    }
    return vec4f(mix(c, page.rgb, page.a), 1.0);
}

@fragment
fn fs_hud(in: ScreenOut) -> @location(0) vec4f {
    return hud_over(in.uv);
}
