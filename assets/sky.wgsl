// What lies behind everything: space outside of the station, the skies of the sectors under the
// open sky, and the tunnel of the flight between sectors. All of it is worked out at the centre of a
// grid that is fixed to the sky, about a picture pixel wide, so nothing swims when the view turns.
// Clouds are flat layers at their heights, ridges stand on circles round the map: they move against
// each other as a marine walks. The clock begins anew after 600 s; noise along the wind repeats.

const WIND = vec2f(0.94, 0.34);  // in which clouds drift
const HEAP_HEIGHT = 1500.0;      // of the deck of heaped clouds, above the eye
const HEAP_SIZE = vec2f(1500.0, 950.0);
const SEA = 0.0;  // height of the fog in the titans' country

struct SkyRay {
    dir: vec3f,
    el: f32,     // above the horizon, radians like the next one
    az: f32,
    cell: vec2f,  // of the grid
    k: f32,       // cells a radian
    dith: f32,
    s: f32,       // cosine to the sun; the next one on the ground
    toward: f32,
}

fn view_ray(x: f32, y: f32) -> vec3f {
    let q = fr.inv_view_proj * vec4f(x, y, 0.5, 1.0);
    return normalize(q.xyz / q.w - fr.eye);
}

fn sky_ray(in: ScreenOut) -> SkyRay {
    let dir = view_ray(2.0 * in.uv.x - 1.0, 1.0 - 2.0 * in.uv.y);
    let fov = acos(clamp(dot(view_ray(0.0, 1.0), view_ray(0.0, -1.0)), -1.0, 1.0));
    let k = select(fr.pixel.w / max(fov, 0.2), 4000.0, SMOOTH);
    let row = floor(asin(clamp(dir.y, -1.0, 1.0)) * k);
    let el = (row + 0.5) / k;
    let per = max(floor(2.0 * PI * k * cos(el)), 1.0);
    let col = floor((turn_of(dir.xz) + 0.5) * per);
    let az = ((col + 0.5) / per - 0.5) * 2.0 * PI;
    let at = vec3f(cos(el) * cos(az), sin(el), cos(el) * sin(az));
    let sun = normalize(fr.sun_dir.xz);
    return SkyRay(at, el, az, vec2f(col, row), k, bayer(in.clip.xy), dot(at, fr.sun_dir),
                  dot(normalize(at.xz + vec2f(1e-4, 0.0)), sun));
}

// In steps, with a raster between them.
fn in_steps(x: f32, steps: f32, dith: f32) -> f32 {
    return floor(x * steps + dith) / steps;
}

// The angle from one bearing to another, -PI to PI.
fn bearing_off(start: f32, end: f32) -> f32 {
    return (fract((end - start) / (2.0 * PI) + 0.5) - 0.5) * 2.0 * PI;
}

// --- Space, from inside the station ---

// The red planet below, lit from the side. It hides the stars behind it.
fn wastes_planet(c: vec3f, dir: vec3f) -> vec3f {
    let axis = normalize(vec3f(0.34, -0.90, 0.28));
    if (dot(dir, axis) <= 0.80) {
        return c;
    }
    let side = normalize(cross(axis, vec3f(0.0, 0.0, 1.0)));
    let up = cross(side, axis);
    var q = vec2f(dot(dir, side), dot(dir, up)) / 0.6;
    q = (floor(46.0 * q) + 0.5) / 46.0;
    let z = sqrt(max(1.0 - dot(q, q), 0.0));
    let lit = max(dot(vec3f(q, z), normalize(vec3f(0.72, 0.46, 0.30))), 0.0);
    let land = 0.6 * puff(3.1 * q + 2.0) + 0.4 * puff(8.3 * q);
    let clouds = smoothstep(0.52, 0.70, puff(q * vec2f(2.2, 7.0) + vec2f(0.012 * fr.time, 4.0)));
    let ground = mix(vec3f(0.16, 0.050, 0.026), vec3f(0.36, 0.15, 0.075), land);
    let g = mix(ground, vec3f(0.42, 0.30, 0.24), 0.6 * clouds);
    let rim = 1.0 - z;
    return 1.25 * g * in_steps(lit, 9.0, hash3(vec3f(91.0 * q, 1.0))) +
        vec3f(0.30, 0.09, 0.04) * rim * rim * rim * (0.15 + lit);
}

fn space(dir: vec3f) -> vec3f {
    let a = vec2f(70.0 * atan2(dir.z, dir.x), 110.0 * dir.y);
    let star = hash3(vec3f(floor(1.6 * a), 5.0));
    let band = puff(a * vec2f(0.05, 0.09)) * puff(0.21 * a + 3.0);
    let c = vec3f(0.0022, 0.0026, 0.0050) + vec3f(0.85, 0.90, 1.0) * 70.0 * max(star - 0.985, 0.0) +
        vec3f(0.030, 0.014, 0.022) * smoothstep(0.22, 0.62, band);
    return wastes_planet(c, dir);
}

// --- What stands on a circle round the map ---

struct Round {
    t: f32,  // way to it on the ground
    y: f32,  // height at which the ray meets it
    u: f32,  // turn round the map, 0 to 1
}

fn round_at(dir: vec3f, radius: f32) -> Round {
    let flat = max(length(dir.xz), 0.05);
    let d = dir.xz / flat;
    let o = fr.eye.xz - fr.sky.xy;
    let b = dot(o, d);
    let t = -b + sqrt(max(b * b - dot(o, o) + radius * radius, 0.0));
    let at = o + d * t;
    return Round(t, fr.eye.y + t * dir.y / flat, turn_of(at) + 0.5);
}

// Heights of the i-th ridge of mountains, counted from the nearest.
fn ridge(i: f32, u: f32) -> f32 {
    let n = 26.0 - 6.0 * i;
    let x = vec2f(u * n, 7.0 + 13.0 * i);
    var height = 0.62 * puffw(x, n) + 0.26 * puffw(2.0 * x, 2.0 * n);
    height += 0.36 * abs(puffw(6.0 * x + vec2f(0.0, 5.0), 6.0 * n) - 0.5);
    return 520.0 + 520.0 * i + (1250.0 + 650.0 * i) * height;
}

// The nearest is the darkest, the farthest hardly more than dust. Slopes that fall toward the sun
// catch it along their crest.
fn dusty_ridge(c: vec3f, r: SkyRay, i: f32) -> vec3f {
    let at = round_at(r.dir, fr.sky.z * (1.0 + 0.6 * i));
    let top = ridge(i, at.u);
    if (at.y >= top) {
        return c;
    }
    var face = 0.3;
    if (!SOFTWARE) {
        let slope = (ridge(i, at.u + 0.0015) - top) / 0.0015;
        let sun = atan2(fr.sun_dir.z, fr.sun_dir.x);
        face = saturate(-slope * sign(bearing_off(at.u * 2.0 * PI - PI, sun)) / 9000.0);
    }
    var m = mix(vec3f(0.020, 0.012, 0.014), far_haze(), 0.30 + 0.25 * i);
    m += fr.sun_col * (0.05 * face * (1.0 - 0.3 * i));
    if (top - at.y < 1.6 * at.t / r.k) {
        m += fr.sun_col * (0.10 * (0.3 + face) * (1.0 - 0.3 * i));
    }
    let low = saturate(1.0 - (at.y - fr.eye.y + 60.0) / 500.0);
    return mix(m, far_haze(), 0.6 * in_steps(low, 4.0, r.dith));
}

fn dusty_ridges(c: vec3f, r: SkyRay) -> vec3f {
    return dusty_ridge(dusty_ridge(dusty_ridge(c, r, 2.0), r, 1.0), r, 0.0);
}

// --- Gradient, stars and sun ---

// How high the ray looks, 0 to 1 in bands.
fn sky_band(r: SkyRay) -> f32 {
    return in_steps(pow(saturate(r.el / 1.25), 0.55), 22.0, r.dith);
}

// The sun's side of the horizon burns, the other one lies in the dust.
fn gradient(r: SkyRay, low: vec3f, middle: vec3f, top: vec3f) -> vec3f {
    let g = sky_band(r);
    let c = mix(mix(low, middle, smoothstep(0.0, 0.42, g)), top, smoothstep(0.38, 1.0, g));
    let lowness = 1.0 - smoothstep(0.0, 0.5, g);
    let burns = saturate(r.toward);
    return mix(c, far_haze(), lowness * lowness * (0.55 - 0.4 * r.toward)) +
        fr.sun_col * (0.05 * burns * burns * burns * lowness);
}

// Only where the sky is dark. `rare` is the share without one.
fn stars(r: SkyRay, rare: f32, darkness: f32) -> vec3f {
    let star = hash3(vec3f(r.cell, 9.0));
    let twinkle = 0.65 + 0.35 * sin(2.7 * fr.time + 400.0 * star);
    return vec3f(0.8, 0.85, 1.0) * (55.0 * max(star - rare, 0.0) * twinkle *
        smoothstep(darkness, 0.95, sky_band(r)));
}

// A disc, a glow in rings, and two crowns of rays that turn apart.
fn sun(c0: vec3f, r: SkyRay, near: f32, wide: f32, rayed: f32) -> vec3f {
    let disc = 0.05;
    let ang = acos(clamp(r.s, -1.0, 1.0));
    var glow = near * (0.9 * exp(-7.0 * ang) + wide * exp(-2.2 * ang));
    if (rayed > 0.0) {
        let side = normalize(cross(fr.sun_dir, vec3f(0.0, 1.0, 0.0)));
        let turn = atan2(dot(r.dir, cross(side, fr.sun_dir)), dot(r.dir, side));
        let rays = pow(abs(cos(7.0 * turn + 0.05 * fr.time)), 22.0) +
            0.6 * pow(abs(cos(11.0 * turn - 0.033 * fr.time)), 30.0);
        glow += rayed * rays * smoothstep(0.42, disc, ang);
    }
    var c = c0 + fr.sun_col * in_steps(glow, 40.0, r.dith);
    if (ang < 1.8 * disc) {
        c += fr.sun_col * select(0.18, 0.34, ang < 1.35 * disc);
    }
    if (ang < disc) {
        c = select(vec3f(3.4, 2.5, 1.5), vec3f(2.6, 1.45, 0.66), ang > 0.78 * disc);
    }
    return c;
}

// --- Clouds ---

fn along_wind(p: vec2f) -> vec2f {
    return vec2f(dot(p, WIND), dot(p, vec2f(-WIND.y, WIND.x)));
}

// Where the ray meets a deck of clouds that drifts `turns` times round its noise in 600 s.
fn deck(dir: vec3f, height: f32, size: vec2f, turns: f32, seed: f32) -> vec2f {
    let p = fr.eye.xz + dir.xz * (height / max(dir.y, 0.012));
    return along_wind(p) / size + vec2f(fr.time * 16.0 * turns / 600.0, seed);
}

fn heap_at(dir: vec3f) -> f32 {
    return fbmw(deck(dir, HEAP_HEIGHT, HEAP_SIZE, 1.0, 0.0), 16.0);
}

fn sunward() -> vec2f {
    return normalize(along_wind(fr.sun_dir.xz) + vec2f(1e-4, 0.0));
}

// Thin ones high up, pink where the sun reaches them.
fn streaks(c: vec3f, r: SkyRay, share: f32) -> vec3f {
    let thin = fbmw(deck(r.dir, 3600.0, vec2f(3800.0, 700.0), 1.0, 40.0), 16.0);
    let streak = in_steps(smoothstep(0.52, 0.78, thin), 3.0, r.dith) * smoothstep(0.03, 0.22, r.el);
    let lit = saturate(0.5 * r.s + 0.5);
    return mix(c, mix(vec3f(0.13, 0.055, 0.075), 0.16 * fr.sun_col, lit * lit * lit), share * streak);
}

struct Heap {
    cover: f32,
    tone: f32,  // 0 dark core .. 3 the rim that the sun lights
}

fn heap_cloud(r: SkyRay, thin: f32, thick: f32) -> Heap {
    let q = deck(r.dir, HEAP_HEIGHT, HEAP_SIZE, 1.0, 0.0);
    let d = fbmw(q, 16.0);
    let lit = saturate(14.0 * (d - fbmw(q + 0.10 * sunward(), 16.0)) + 0.12);
    let core = smoothstep(0.58, 0.74, d);
    return Heap(smoothstep(thin, thick, d) * smoothstep(0.02, 0.13, r.el),
                clamp(floor(3.2 * lit - 1.4 * core + 0.9 * r.dith + 0.2), 0.0, 3.0));
}

// Silver near the sun; far decks sink into the dust.
fn heap_colour(r: SkyRay, tone: f32, dark: f32, bright: f32) -> vec3f {
    var c = vec3f(0.016, 0.011, 0.020);
    c = select(c, vec3f(0.046, 0.024, 0.034), tone >= 1.0);
    c = select(c, vec3f(0.115, 0.050, 0.045), tone >= 2.0);
    c = select(dark * c, fr.sun_col * bright * (1.0 + 3.5 * pow(saturate(r.s), 14.0)), tone >= 3.0);
    return mix(c, 0.8 * far_haze(), 0.6 * (1.0 - smoothstep(0.02, 0.3, r.el)));
}

// Light that falls through the gaps of the heaped deck.
fn shafts(r: SkyRay, cover: f32) -> vec3f {
    if (SOFTWARE || r.s <= 0.55) {
        return vec3f(0.0);
    }
    var open = 0.0;
    for (var j = 1; j <= 5; j++) {
        let q = normalize(mix(r.dir, fr.sun_dir, 0.16 * f32(j)));
        open += 1.0 - smoothstep(0.50, 0.555, heap_at(q)) * smoothstep(0.02, 0.13, q.y);
    }
    let near = (r.s - 0.55) / 0.45;
    let shaft = in_steps(open / 5.0 * near * near * near * near, 6.0, r.dith);
    return fr.sun_col * (0.07 * shaft * (1.0 - 0.6 * cover));
}

struct Scud {
    cover: f32,
    lit: bool,  // from below, by a low sun
}

// Ragged and low, the fastest of all. It ends above the horizon, or it would hide the mountains.
fn scud_at(r: SkyRay) -> Scud {
    let q = deck(r.dir, 700.0, vec2f(800.0, 430.0), 3.0, 70.0);
    let d = fbmw(q, 16.0);
    let back = fbmw(q + 0.14 * sunward(), 16.0);
    return Scud(smoothstep(0.56, 0.60, d) * smoothstep(0.10, 0.20, r.el) *
                    (1.0 - smoothstep(0.35, 0.8, r.el)),
                8.0 * (d - back) + 0.5 * r.dith > 0.55);
}

// --- Dusk over the wastes ---

struct Flash {
    power: f32,
    glow: f32,  // its light at the ray
    bolt: bool,
}

// Now and then, in the storm on the horizon.
fn lightning(r: SkyRay) -> Flash {
    let slot = floor(fr.time / 6.5);
    let ph = fr.time - 6.5 * slot;
    var power = select(0.0, 1.0, ph < 0.09 && fract(31.0 * ph) > 0.4);
    power = select(power, 0.7, ph > 0.16 && ph < 0.24);
    power *= f32(hash3(vec3f(slot, 3.0, 1.0)) > 0.35);
    if (power == 0.0) {
        return Flash(0.0, 0.0, false);
    }
    let az = 2.0 * PI * (hash3(vec3f(slot, 5.0, 2.0)) - 0.5);
    let el = 0.05 + 0.08 * hash3(vec3f(slot, 6.0, 3.0));
    let ang = acos(clamp(dot(r.dir, vec3f(cos(el) * cos(az), sin(el), cos(el) * sin(az))), -1.0, 1.0));
    let bend = 0.05 * (puffw(vec2f(60.0 * r.el, slot), 64.0) - 0.5) +
        0.015 * (puffw(vec2f(230.0 * r.el, slot + 9.0), 64.0) - 0.5);
    let bolt = abs(bearing_off(az, r.az) - bend) * r.k < 0.9 && r.el < el && ph < 0.09;
    return Flash(power, power * exp(-ang * ang / 0.03), bolt);
}

// Its light in the haze and on the clouds of the sky behind the mountains, and the bolt.
fn struck(c: vec3f, sky: vec3f, flash: Flash, cover: f32) -> vec3f {
    let clouds = select(0.0, cover, all(c == sky));
    let lit = c + vec3f(0.30, 0.34, 0.55) * (flash.glow * (0.15 + 0.8 * clouds));
    return select(lit, vec3f(2.2, 2.3, 3.0), flash.bolt);
}

// Below the rim of the world.
fn haze_below(r: SkyRay) -> vec3f {
    return mix(far_haze(), 0.55 * far_haze(), saturate(-4.0 * r.el));
}

fn dusk_sky(r: SkyRay) -> vec3f {
    if (r.el < 0.0) {
        return haze_below(r);
    }
    var c = gradient(r, vec3f(0.30, 0.105, 0.052), vec3f(0.070, 0.031, 0.038),
                     vec3f(0.016, 0.012, 0.024)) + stars(r, 0.993, 0.55);
    c = streaks(sun(c, r, 0.30, 0.35, 0.11), r, 0.5);
    let heap = heap_cloud(r, 0.50, 0.555);
    c = mix(c, heap_colour(r, heap.tone, 1.0, 0.20), heap.cover) + shafts(r, heap.cover);
    let flash = lightning(r);
    c = struck(dusty_ridges(c, r), c, flash, heap.cover);
    let scud = scud_at(r);
    let low = select(vec3f(0.030, 0.019, 0.018), 0.075 * fr.sun_col, scud.lit);
    return mix(c, low + vec3f(0.55, 0.60, 0.95) * flash.glow, scud.cover);
}

// --- Dust over the graveyard of ships ---

// Hulls half buried in the sand, one end reared up. Some have lost their plating and show ribs.
fn hulks(c: vec3f, r: SkyRay) -> vec3f {
    let n = 7.0;
    let at = round_at(r.dir, 0.95 * fr.sky.z);
    let slot = floor(at.u * n);
    let h = hash3(vec3f(slot, 21.0, 4.0));
    let place = 2.0 * PI * 0.95 * fr.sky.z / n;
    let wide = place * (0.30 + 0.16 * hash3(vec3f(slot, 2.0, 7.0)));
    let x = (fract(at.u * n) - 0.5) * place / wide;
    let way = select(-1.0, 1.0, hash3(vec3f(slot, 5.0, 1.0)) > 0.5);
    let rise = smoothstep(-1.0, 1.0, x * way);
    let tall = 800.0 + 900.0 * hash3(vec3f(slot, 8.0, 3.0));
    var top = mix(160.0, tall, rise * rise) * (1.0 - pow(abs(x), 10.0)) + 40.0;
    top += 90.0 * f32(abs(x * way - 0.1) < 0.12);  // a block of the bridge
    let ribs = hash3(vec3f(slot, 9.0, 2.0)) > 0.55 && at.y > 0.6 * top && fract(9.0 * x + 3.0 * h) > 0.58;
    if (h < 0.18 || abs(x) > 1.0 || at.y < -80.0 || at.y > top || ribs) {
        return c;
    }
    let crest = f32(top - at.y < 1.4 * at.t / r.k);
    return mix(vec3f(0.016, 0.010, 0.010), far_haze(), 0.12) + 0.05 * crest * fr.sun_col;
}

// The wave of sand on the horizon: low and thin when far away, a towering wall as it comes. It rises
// where the wind comes from, and leaves the other way.
fn storm_wall(c: vec3f, r: SkyRay, el: f32) -> vec3f {
    let near = fr.flow.z;
    let gone = storm_depth(fr.eye.xz) > 2100.0;
    let off = abs(bearing_off(fr.flow.w + select(PI, 0.0, gone), r.az));
    let spread = 1.2 + 1.9 * near;
    if (near <= 0.001 || off > spread) {
        return c;
    }
    let side = smoothstep(spread, 0.45 * spread, off);
    let roll = fbmw(vec2f(9.0 * r.az + 0.12 * fr.time, 0.05 * fr.time), 64.0);
    let top = (0.015 + 0.42 * pow(near, 1.4)) * side * (0.75 + 0.5 * roll);
    if (el > top) {
        return c;
    }
    let streak = puffw(vec2f(40.0 * r.az - 0.9 * fr.time, 70.0 * el), 256.0);
    var w = vec3f(0.105, 0.060, 0.032) * (0.55 + 0.5 * in_steps(streak, 3.0, r.dith)) *
        (0.55 + 0.6 * saturate(el / max(top, 0.01)));
    if (top - el < 0.014) {
        w = 1.25 * dust_colour() + 0.04 * fr.sun_col;
    }
    return mix(c, w, saturate(0.55 + 0.45 * near));
}

fn dust_sky(r: SkyRay) -> vec3f {
    let dust = dust_colour();
    var c = gradient(r, vec3f(0.36, 0.22, 0.10), vec3f(0.17, 0.10, 0.055),
                     vec3f(0.055, 0.038, 0.030));
    c = streaks(sun(c, r, 0.42, 0.35, 0.0), r, 0.5);
    let heap = heap_cloud(r, 0.50, 0.555);
    let layer = dust * (0.95 + 0.22 * heap.tone) + 0.02 * heap.tone * fr.sun_col;
    c = mix(c, layer, 0.45 * heap.cover) + shafts(r, 0.45 * heap.cover);
    c = hulks(dusty_ridges(c, r), r);
    let scud = scud_at(r);
    c = mix(c, dust * select(0.85, 1.25, scud.lit), scud.cover);
    let is_below = r.el < 0.0;
    c = storm_wall(select(c, haze_below(r), is_below), r, max(r.el, 0.0));
    let blown = puffw(vec2f(12.0 * r.az - 1.5 * fr.time, 20.0 * r.el), 256.0);
    return mix(c, dust * select(0.8 + 0.2 * blown, 1.0, is_below), 0.94 * fr.quality.z);
}

// --- Discs in the sky ---

struct Disc {
    axis: vec3f,
    side: vec3f,
    up: vec3f,
    g: vec2f,  // place on it, its rim at 1, in the picture's own grid
}

fn disc_at(r: SkyRay, at: vec3f, radius: f32, scale: f32) -> Disc {
    let axis = normalize(at);
    let side = normalize(cross(axis, vec3f(0.0, 1.0, 0.0)));
    let up = cross(side, axis);
    let px = max(radius * r.k, 2.0);
    let g = vec2f(dot(r.dir, side), dot(r.dir, up)) / scale;
    return Disc(axis, side, up, (floor(g * px) + 0.5) / px);
}

fn disc_normal(d: Disc) -> vec3f {
    return d.side * d.g.x + d.up * d.g.y - d.axis * sqrt(max(1.0 - dot(d.g, d.g), 0.0));
}

fn moon(c: vec3f, r: SkyRay, at: vec3f, radius: f32, tint: vec3f, lamp: vec3f) -> vec3f {
    let d = disc_at(r, at, radius, sin(radius));
    if (dot(r.dir, d.axis) < cos(radius) || dot(d.g, d.g) > 1.0) {
        return c;
    }
    let lit = in_steps(saturate(1.3 * dot(disc_normal(d), lamp) + 0.15), 5.0, r.dith);
    let crater = f32(puffw(4.0 * d.g + 9.0 * at.xy, 64.0) >= 0.64);
    return tint * (0.10 + lit) * (1.0 - 0.35 * crater);
}

// --- The titans' country ---

fn in_sea(c: vec3f, y: f32) -> vec3f {
    return mix(c, sea_colour(), sea_amount(y));
}

// The top of the fog, seen from above: billows that drift, and melt into the haze far off.
fn sea_top(r: SkyRay) -> vec3f {
    let t = (fr.eye.y - SEA) / max(-r.dir.y, 0.002);
    let p = fr.eye.xz + r.dir.xz * t;
    let billows =
        fbmw(along_wind(p) / vec2f(1100.0, 700.0) + vec2f(16.0 * fr.time / 600.0, 0.0), 16.0);
    let warm = saturate(r.toward);
    let c = sea_colour() * (0.84 + 0.26 * in_steps(billows, 3.0, r.dith)) +
        fr.sun_col * (0.035 * warm * warm * warm * warm);
    return mix(c, far_haze(), 0.7 * saturate(t / 16000.0));
}

// The valley is wide: its mountains stand far off, higher, in flat tones, the farther ones with snow.
fn misty_ridge(c: vec3f, r: SkyRay, i: f32) -> vec3f {
    let lift = 1.45;
    let at = round_at(r.dir, fr.sky.z * (1.7 + 0.8 * i));
    let top = lift * ridge(i, at.u);
    if (at.y >= top || at.y < SEA - 150.0) {
        return c;
    }
    var v = mix(vec3f(0.030, 0.020, 0.030), 1.15 * far_haze(), 0.50 + 0.18 * i);
    if (i < 0.5) {
        v += 0.07 * fr.sun_col * f32(top - at.y < 1.3 * at.t / r.k);
    } else if (at.y > (2150.0 + 260.0 * i) * lift + 60.0 * (r.dith - 0.5)) {
        v = mix(1.8 * far_haze(), vec3f(0.34, 0.29, 0.35), 0.5) * (1.0 - 0.12 * i);
    }
    return in_sea(v, at.y - 120.0);
}

// Rust and mauve bands stirred by storms, one great eye. Its ring leans, and passes in front of it
// below and behind it above.
fn giant_planet(c0: vec3f, r: SkyRay) -> vec3f {
    let d = disc_at(r, vec3f(0.612, 0.500, 0.612), 0.34, sin(0.34));
    let lamp = normalize(-0.75 * d.axis - 0.6 * d.side + 0.22 * d.up);
    var c = moon(c0, r, vec3f(0.664, 0.707, 0.242), 0.050, vec3f(0.34, 0.30, 0.32), lamp);
    c = moon(c, r, vec3f(0.325, 0.309, 0.894), 0.026, vec3f(0.36, 0.24, 0.20), lamp);
    if (dot(r.dir, d.axis) < 0.66) {
        return c;
    }
    let lean = vec2f(cos(0.32), sin(0.32));
    let q = vec2f(dot(d.g, lean), dot(d.g, vec2f(-lean.y, lean.x)));
    let e = length(vec2f(q.x, q.y / 0.17));
    let on_ring = e > 1.36 && e < 2.08;
    let ring = vec3f(0.27, 0.20, 0.19) * (0.45 + 0.55 * f32(q.x >= -0.25)) *
        select(0.5, 1.0, fract(5.3 * e) >= 0.3);
    if (dot(d.g, d.g) >= 1.0) {
        return mix(c, ring, 0.85 * f32(on_ring));
    } else if (on_ring && q.y < 0.0) {
        return ring;
    }
    let lat = q.y + 0.28 * (puffw(q * vec2f(2.0, 9.0) + vec2f(0.004 * fr.time, 0.0), 64.0) - 0.5);
    let band = fract(3.1 * lat + 0.3);
    var colour = vec3f(0.30, 0.12, 0.08);
    colour = select(colour, vec3f(0.22, 0.11, 0.17), band > 0.3);
    colour = select(colour, vec3f(0.40, 0.27, 0.22), band > 0.56);
    colour = select(colour, vec3f(0.15, 0.06, 0.08), band > 0.82);
    let eye = length((q - vec2f(0.30, -0.30)) * vec2f(1.0, 1.7));
    if (eye < 0.04 || (eye < 0.13 && fract(24.0 * eye) >= 0.5)) {
        colour = vec3f(0.44, 0.11, 0.06);
    }
    let lit = dot(disc_normal(d), lamp);
    let rim = 1.0 - sqrt(1.0 - dot(d.g, d.g));
    return colour * (0.09 + 1.15 * in_steps(saturate(1.25 * lit + 0.12), 7.0, r.dith)) +
        vec3f(0.30, 0.13, 0.28) * rim * rim * rim * saturate(lit + 0.4);
}

fn to_segment(p: vec2f, a: vec2f, b: vec2f) -> f32 {
    let way = b - a;
    return length(p - a - way * saturate(dot(p - a, way) / dot(way, way)));
}

// The machines that cross the valley. Their places run along the ring, y up from their feet; `ph` is
// the phase of the stride. 0 outside, 1 the hull, 2 the core.
fn walker(s: f32, y: f32, ph: f32) -> f32 {
    let bob = 12.0 * sin(2.0 * ph);
    let yb = y - bob;
    if (abs(s) > 520.0) {
        return 0.0;
    } else if (length(vec2f(s + 30.0, yb - 418.0)) < 30.0) {
        return 2.0;
    }
    var hit = (abs(s) < 330.0 && yb > 440.0 && yb < 640.0 - 0.7 * max(s - 150.0, 0.0)) ||
        (s > -120.0 && s < 60.0 && yb > 630.0 && yb < 690.0) ||
        (s > 300.0 && s < 470.0 && yb > 470.0 && yb < 575.0) ||
        (s > -250.0 && s < 210.0 && yb > 400.0 && yb < 445.0);
    for (var j = 0; j < 4; j++) {
        let base = select(-215.0, 215.0, j >= 2);
        let at = ph + PI * f32(j % 2) + select(0.0, 0.5 * PI, j >= 2);
        let swing = sin(at);
        let lift = 46.0 * max(cos(at), 0.0);
        let knee = vec2f(base + 30.0 * swing + 46.0, 235.0 + 0.6 * lift);
        hit = hit || to_segment(vec2f(s, yb), vec2f(base, 455.0), knee) < 30.0 ||
            to_segment(vec2f(s, y), knee + vec2f(0.0, bob), vec2f(base + 70.0 * swing, lift)) < 23.0;
    }
    return f32(hit);
}

// A tower on two long legs.
fn pylon(s: f32, y: f32, ph: f32) -> f32 {
    let bob = 22.0 * sin(2.0 * ph);
    let yb = y - bob;
    if (abs(s) > 320.0) {
        return 0.0;
    } else if (length(vec2f(s, yb - 1480.0)) < 34.0) {
        return 2.0;
    }
    var hit = (yb > 880.0 && yb < 1860.0 && abs(s) < mix(125.0, 55.0, saturate((yb - 900.0) / 950.0))) ||
        (yb > 1240.0 && yb < 1320.0 && abs(s) < 250.0) ||
        (yb > 1210.0 && yb < 1400.0 && abs(abs(s) - 235.0) < 18.0) ||
        (yb >= 1860.0 && yb < 2080.0 && abs(s) < 9.0);
    for (var j = 0; j < 2; j++) {
        let base = select(-70.0, 70.0, j == 1);
        let at = ph + PI * f32(j);
        let swing = sin(at);
        let lift = 80.0 * max(cos(at), 0.0);
        let knee = vec2f(base + 70.0 * swing + 50.0, 470.0 + 0.5 * lift);
        hit = hit || to_segment(vec2f(s, yb), vec2f(base, 900.0), knee) < 38.0 ||
            to_segment(vec2f(s, y), knee + vec2f(0.0, bob), vec2f(base + 165.0 * swing, lift)) < 28.0;
    }
    return f32(hit);
}

struct March {
    radius: f32,   // of their ring
    n: f32,        // how many
    size: f32,
    tall: bool,    // pylons
    way: f32,      // 1 or -1
    strides: f32,  // in 600 s, in which each walks to the place of the next
    mist: f32,
}

fn titans(c: vec3f, r: SkyRay, m: March) -> vec3f {
    let at = round_at(r.dir, m.radius);
    let y = at.y / m.size;
    if (y < -60.0 || y > select(700.0, 2090.0, m.tall)) {
        return c;
    }
    let slot = at.u * m.n - m.way * fr.time / 600.0;
    let j = floor(slot + 0.5);
    let s = (slot - j) * 2.0 * PI * m.radius / m.n / m.size * m.way;
    let ph = 2.0 * PI * m.strides * fr.time / 600.0 + 1.7 * j;
    var hit = 0.0;
    if (m.tall) {
        hit = pylon(s, y, ph);
    } else {
        hit = walker(s, y, ph);
    }
    if (hit < 0.5) {
        return c;
    }
    let hull = mix(vec3f(0.020, 0.016, 0.024), far_haze(), m.mist);
    let core = mix(vec3f(1.9, 0.46, 0.13) * (0.65 + 0.35 * sin(2.0 * ph)), far_haze(), 0.5 * m.mist);
    return in_sea(select(hull, core, hit > 1.5), at.y);
}

// Aqueducts with an arch in every bay, and broken towers, between the map and the walkers.
fn ruins(c: vec3f, r: SkyRay) -> vec3f {
    let n = 96.0;
    let at = round_at(r.dir, 0.8 * fr.sky.z);
    let bay = floor(at.u * n);
    let wide = 2.0 * PI * 0.8 * fr.sky.z / n;
    let s = fract(at.u * n) * wide;
    let h = hash3(vec3f(bay, 7.0, 3.0));
    var top = -1.0;
    if (puffw(vec2f(at.u * n / 6.0, 2.0), n / 6.0) > 0.84 && h > 0.30) {
        let rim = 320.0 + 40.0 * hash3(vec3f(bay, 2.0, 9.0));
        let m = abs(s - 0.5 * wide);
        let gap = 0.33 * wide;
        let crown = 160.0 + 0.9 * sqrt(max(gap * gap - m * m, 0.0));
        top = select(rim, -1.0, at.y >= rim || (m < gap && at.y < crown));
    } else if (h > 0.94) {
        let half = wide * (0.10 + 0.16 * hash3(vec3f(bay, 4.0, 1.0)));
        let middle = wide * (0.3 + 0.4 * hash3(vec3f(bay, 5.0, 2.0)));
        let notch = f32(fract((s - middle) / max(0.5 * half, 1.0)) >= 0.5);
        let height = 200.0 + 460.0 * hash3(vec3f(bay, 6.0, 5.0)) - 46.0 * notch;
        top = select(-1.0, height, abs(s - middle) < half && at.y < height);
    }
    if (top < 0.0 || at.y < SEA - 60.0 || at.y > 720.0) {
        return c;
    }
    let crest = f32(top - at.y < 1.5 * at.t / r.k);
    return in_sea(mix(vec3f(0.030, 0.020, 0.028), 1.1 * far_haze(), 0.28) + 0.04 * crest * fr.sun_col,
                  at.y);
}

// From the back to the front.
fn vista_rings(c0: vec3f, r: SkyRay) -> vec3f {
    var c = misty_ridge(misty_ridge(misty_ridge(c0, r, 2.0), r, 1.0), r, 0.0);
    c = titans(c, r, March(1.3 * fr.sky.z, 3.0, 1.5, true, -1.0, 40.0, 0.36));
    c = titans(c, r, March(0.9 * fr.sky.z, 4.0, 1.6, false, 1.0, 50.0, 0.18));
    return ruins(c, r);
}

fn vista_sky(r: SkyRay) -> vec3f {
    let violet = vec3f(0.90, 0.86, 1.30);
    var c = violet * gradient(r, vec3f(0.30, 0.105, 0.052), vec3f(0.070, 0.031, 0.038),
                              vec3f(0.016, 0.012, 0.024)) + stars(r, 0.993, 0.55);
    c = streaks(sun(c, r, 0.30, 0.12, 0.05), r, 0.18);
    let heap = heap_cloud(r, 0.57, 0.61);
    c = mix(c, violet * heap_colour(r, heap.tone, 0.7, 0.13), heap.cover);
    c = giant_planet(c, r) + shafts(r, heap.cover);
    let is_below = r.el < 0.0;
    let near = vista_rings(select(c, sea_top(r), is_below), r);  // once, for both
    return select(struck(near, c, lightning(r), heap.cover), near, is_below);
}

// --- The shattered planet ---

const WOUND = vec2f(-0.55, -0.35);  // where its face is gone

// Distance to the nearest crack between its plates, and the plate's own number.
fn plates(g: vec2f) -> vec2f {
    let p = 3.2 * g;
    var d1 = 9.0;
    var d2 = 9.0;
    var id = 0.0;
    for (var i = 0; i < 9; i++) {
        let cell = floor(p) + vec2f(f32(i % 3 - 1), f32(i / 3 - 1));
        let q = cell + 0.1 + 0.8 * vec2f(hash3(vec3f(cell, 31.0)), hash3(vec3f(cell, 37.0)));
        let d = length(p - q);
        if (d < d1) {
            id = hash3(vec3f(cell, 41.0));
        }
        d2 = min(d2, max(d, d1));
        d1 = min(d1, d);
    }
    return vec2f(d2 - d1, id);
}

// Specks along a wide arc out of the wound, and lumps with a hot rim.
fn debris(c0: vec3f, r: SkyRay, g: vec2f) -> vec3f {
    var c = c0;
    let e = length(vec2f(0.92 * g.x + 0.38 * g.y, (0.92 * g.y - 0.38 * g.x) / 0.30));
    let arc = atan2(g.y - WOUND.y, g.x - WOUND.x);
    let speck = hash3(vec3f(floor(0.5 * g * 0.34 * r.k), 17.0));
    if (e > 1.15 && e < 1.9 && speck > 0.93 - 0.05 * saturate(1.0 - abs(arc + 2.4))) {
        c = mix(c, vec3f(0.11, 0.08, 0.07) * (0.6 + 0.4 * speck), 0.9);
    }
    for (var i = 0; i < 7; i++) {
        let j = f32(i);
        let a = -2.6 + 0.42 * j + 0.3 * hash3(vec3f(j, 3.0, 9.0));
        let out = 1.05 + 0.32 * hash3(vec3f(j, 5.0, 2.0)) + 0.012 * sin(0.05 * fr.time + j);
        let at = WOUND + 0.62 * out * vec2f(cos(a), sin(a));
        let q = (g - at) / (0.05 + 0.08 * hash3(vec3f(j, 7.0, 4.0)));
        let lumpy = length(q) + 0.7 * (puffw(2.0 * q + 7.0 * j, 64.0) - 0.5);
        if (lumpy < 1.0) {
            let lit = in_steps(saturate(dot(normalize(vec3f(q, 0.8)), vec3f(0.7, 0.4, 0.6))), 4.0, r.dith);
            let is_hot = lumpy > 0.84 && dot(q, normalize(WOUND - at)) > 0.2;
            c = select(vec3f(0.070, 0.058, 0.054) * (0.3 + lit), vec3f(1.1, 0.34, 0.06), is_hot);
        }
    }
    return c;
}

// Red melt, bright where it wells up in the middle and along its flows.
fn molten_heart(r: SkyRay, g: vec2f, z: f32) -> vec3f {
    let heat = saturate(1.0 - 1.1 * length(g - 0.3 * WOUND));
    let flow = puffw(6.0 * g + vec2f(0.02 * fr.time, 0.0), 64.0);
    let level = in_steps(2.2 * heat + 1.6 * flow, 2.0, r.dith);
    let rift = f32(flow >= 0.62 && heat >= 0.3);
    return mix(vec3f(0.10, 0.010, 0.004), vec3f(0.50, 0.11, 0.018), saturate(level / 3.0)) *
        (0.6 + 0.4 * z) + rift * vec3f(0.55, 0.20, 0.03);
}

fn shattered_planet(c0: vec3f, r: SkyRay) -> vec3f {
    let d = disc_at(r, vec3f(0.05, 0.40, -0.92), 0.34, sin(0.34));
    if (dot(r.dir, d.axis) < 0.5) {
        return c0;
    }
    let g = d.g;
    let c = debris(c0, r, g);
    if (dot(g, g) > 1.0) {
        return c;
    }
    let z = sqrt(1.0 - dot(g, g));
    let wound = length((g - WOUND) * vec2f(1.0, 1.3)) + 0.34 * (puffw(5.0 * g, 64.0) - 0.5) +
        0.08 * (puffw(17.0 * g, 64.0) - 0.5);
    if (wound < 0.62) {
        return molten_heart(r, g, z);
    }
    // Grey rock in bands, dark plains, and cracks that burn wider toward the wound.
    let lamp = normalize(-0.55 * d.axis + 0.75 * d.side + 0.25 * d.up);
    let lit = dot(disc_normal(d), lamp);
    var rock = mix(vec3f(0.085, 0.070, 0.066), vec3f(0.15, 0.12, 0.105),
                   puffw(g * vec2f(2.0, 7.0) + 4.0, 64.0));
    rock = select(rock, vec3f(0.045, 0.038, 0.040), puffw(4.0 * g + 9.0, 64.0) >= 0.62);
    var o = rock * (0.05 + 0.9 * in_steps(saturate(1.2 * lit + 0.08), 6.0, r.dith));
    let crack = plates(g);
    let hot = saturate(1.25 - 1.6 * (wound - 0.62));
    if (crack.x < 0.010 + 0.10 * hot * hot) {
        o = mix(vec3f(0.22, 0.04, 0.01), vec3f(1.4, 0.42, 0.08), hot) *
            select(0.6, 1.0, crack.x <= 0.006 + 0.05 * hot * hot);
    }
    if (wound < 0.72 && crack.y > 0.6) {
        o *= 0.35;  // the underside of a plate that lifts off
    }
    let rim = 1.0 - z;
    return o + vec3f(0.22, 0.10, 0.09) * rim * rim * rim * saturate(lit + 0.4);
}

// Pieces of it that burn up, every couple of seconds one.
fn falling_stars(r: SkyRay) -> vec3f {
    var c = vec3f(0.0);
    for (var i = 0; i < 2; i++) {
        let j = f32(i);
        let turns = fr.time / (1.7 + 0.9 * j) + 0.5 * j;
        let slot = floor(turns);
        let ph = fract(turns);
        let tail = vec2f(2.0 * PI * (hash3(vec3f(slot, j, 51.0)) - 0.5),
                         0.25 + 0.5 * hash3(vec3f(slot, j, 53.0)));
        let way = vec2f(0.5, -0.45) * ph;
        let p = vec2f(bearing_off(tail.x, r.az), r.el - tail.y);
        let t = saturate(dot(p, way) / max(dot(way, way), 1e-6));
        let d = r.k * length(p - way * t);
        if (ph <= 0.55 && d < 1.3) {
            c += mix(vec3f(0.9, 0.25, 0.05), vec3f(2.2, 1.4, 0.7), t) *
                (t * t * (1.0 - ph / 0.55) * select(0.6, 1.0, d < 0.6));
        }
    }
    return c;
}

// Thin air: dark, and stars nearly down to the ground.
fn shattered_sky(r: SkyRay) -> vec3f {
    if (r.el < 0.0) {
        return haze_below(r);
    }
    let c = gradient(r, vec3f(0.11, 0.065, 0.075), vec3f(0.028, 0.018, 0.032),
                     vec3f(0.004, 0.003, 0.009)) + stars(r, 0.985, 0.25);
    return dusty_ridges(shattered_planet(sun(c, r, 0.30, 0.35, 0.0), r) + falling_stars(r), r);
}

// --- One for each place ---

fn sky_out(c: vec3f, in: ScreenOut) -> vec4f {
    return vec4f(tone(c, in.clip.xy), 0.0);
}

@fragment
fn fs_space(in: ScreenOut) -> @location(0) vec4f {
    let dir = view_ray(2.0 * in.uv.x - 1.0, 1.0 - 2.0 * in.uv.y);
    return sky_out(space(dir) + airlight(dir, 260.0), in);
}

@fragment
fn fs_dusk(in: ScreenOut) -> @location(0) vec4f {
    return sky_out(dusk_sky(sky_ray(in)), in);
}

@fragment
fn fs_vista(in: ScreenOut) -> @location(0) vec4f {
    return sky_out(vista_sky(sky_ray(in)), in);
}

@fragment
fn fs_dust(in: ScreenOut) -> @location(0) vec4f {
    return sky_out(dust_sky(sky_ray(in)), in);
}

@fragment
fn fs_shattered(in: ScreenOut) -> @location(0) vec4f {
    return sky_out(shattered_sky(sky_ray(in)), in);
}

// --- The flight between sectors ---

struct Flight {
    time: f32,
    hole: f32,   // radius of the ring, heights of the picture
    speed: f32,  // 0 to 1 as it opens
    r: f32,      // place in the picture
    turn: f32,
    depth: f32,  // how far down the tunnel the place lies
}

// Arms of violet and blue light that turn and rush past.
fn tunnel(f: Flight, dith: f32) -> vec3f {
    let rr = max(f.r, 0.012);
    let n = 10.0;
    let q = vec2f(n * (f.turn + 0.045 / rr + 0.05 * f.time), 2.2 * f.depth);
    let cloud = 0.55 * puffw(q, n) + 0.30 * puffw(2.0 * q + vec2f(0.0, 5.0), 2.0 * n) +
        0.15 * puffw(4.0 * q + vec2f(0.0, 9.0), 4.0 * n);
    let arms = 0.5 + 0.5 * sin(6.0 * PI * f.turn + PI + 6.5 * log(rr) - 2.2 * f.time);
    let v = (0.62 * cloud + 0.5 * arms * arms) * (0.35 + 0.85 * smoothstep(0.95, f.hole, f.r));
    let level = in_steps(saturate(v), 8.0, 0.95 * dith);
    var c = mix(vec3f(0.006, 0.004, 0.030), vec3f(0.085, 0.022, 0.26), smoothstep(0.0, 0.38, level));
    c = mix(c, vec3f(0.50, 0.10, 0.62), smoothstep(0.34, 0.68, level));
    return mix(c, vec3f(0.42, 0.85, 1.45), smoothstep(0.66, 1.0, level));
}

fn flying_stars(f: Flight) -> vec3f {
    let seed = hash3(vec3f(floor(140.0 * f.turn), 17.0, 3.0));
    let run = fract(1.3 * f.depth + 7.0 * seed);
    return f32(seed > 0.86) * 2.4 * vec3f(0.95, 0.9, 1.3) * smoothstep(0.0, 0.08, run) *
        (1.0 - smoothstep(0.08, 0.5, run)) * smoothstep(f.hole, f.hole + 0.25, f.r);
}

// A ring of neon round the hole through which the next sector is seen; bars on it flicker like those
// of a sound meter.
fn neon(c: vec3f, f: Flight) -> vec3f {
    let edge = f.r - f.hole;
    let bars = 72.0 * f.turn;
    let bar = floor(bars);
    let level = hash3(vec3f(bar, floor(14.0 * f.time), 3.0)) * (0.5 + 0.5 * sin(0.7 * bar + 5.0 * f.time));
    if (edge < 0.0) {
        return select(c, vec3f(0.30, 1.40, 1.70), edge > -0.008);
    }
    let glow = 0.6 * vec3f(0.45, 0.25, 0.9) * exp(-26.0 * edge);
    if (edge < 0.007) {
        return vec3f(0.55, 1.6, 1.9) + glow;
    } else if (edge < 0.012) {
        return vec3f(1.5, 0.30, 1.25) + glow;
    } else if (edge < 0.012 + 0.06 * level * (1.0 - f.speed) && fract(bars) < 0.6) {
        return mix(vec3f(1.3, 0.3, 1.2), vec3f(0.35, 1.3, 1.6), (edge - 0.012) / 0.06) + glow;
    }
    return c + glow;
}

@fragment
fn fs_warp(in: ScreenOut) -> @location(0) vec4f {
    let p = (in.clip.xy - 0.5 * fr.pixel.zw) / fr.pixel.w;
    let r = length(p);
    let f = Flight(fr.warp.x, fr.warp.y, fr.warp.z, r, turn_of(p) + 0.5,
                   0.16 / max(r, 0.012) + 1.1 * fr.warp.x);
    let c = neon(tunnel(f, bayer(in.clip.xy)) + flying_stars(f), f);
    let flash = max(1.0 - 2.6 * abs(f.speed - 0.5), 0.0);  // hides the cut
    let seen = f32(r - f.hole > -0.008);
    return vec4f(tone(mix(c, vec3f(2.4, 2.2, 2.8), flash * flash), in.clip.xy),
                 max(seen, flash * flash));
}
