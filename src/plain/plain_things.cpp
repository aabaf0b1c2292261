/*
 * Draws what stands, flies or glows in the level, and the weapon in the marine's hand. The things
 * step collects pointers to machines, pickups, shots, events and marines, sorts them from far to
 * near and draws each by its kind; the other steps walk their own lists directly. Machines,
 * serpent links and the weapon are all posed into the one scratch skin of the canvas, so each pose
 * must be used up before the next is made. The fog colour and the normal of the canvas are changed
 * for single draws and put back afterwards.
 */
#include "plain/plain_things.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/dying.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "enemies/snakes.h"
#include "enemies/zones.h"
#include "game/event_kinds.h"
#include "game/hazards.h"
#include "game/loot.h"
#include "game/pools.h"
#include "game/settings.h"
#include "game/shots.h"
#include "gfx/dead_looks.h"
#include "gfx/gfx_camera.h"
#include "gfx/gfx_snakes.h"
#include "gfx/gfx_visible.h"
#include "gfx/weapon_looks.h"
#include "levels/world.h"
#include "plain/plain_models.h"
#include "rigs/anim_fade.h"
#include "rigs/snake.h"

namespace {

constexpr float SIGHT = 1087.5f;
constexpr float HIT_LIGHT = 1.45f;  // while a machine feels a hit

void glow(View& view, Vec3 point, float size, Vec3 colour) {
    canvas_draw_glow(view.canvas, view.camera, point, size, colour);
}

float distance_to(const View& view, Vec2 at) {
    return length(at - ground(view.camera.eye));
}

// --- Machines

// Parts that a machine has lost shrink to points.
void skin_hide_parts(const Rig& rig, std::span<const uint8_t> hidden, RigSkin& skin) {
    // Remembers the first vertex met of each hidden part. The later vertices of that part move
    // onto it, so its faces lose their area while the vertex count and the bindings stay as they
    // were.
    std::vector<std::optional<Vec3>> points(rig.parts.size());
    for (size_t i = 0; i < skin.positions.size(); ++i) {
        // Positions and bindings run in parallel, and `hidden` needs an entry for each part of the
        // rig.
        const size_t part = rig.bindings[i].a;
        if (!hidden[part]) continue;
        if (!points[part]) points[part] = skin.positions[i];
        skin.positions[i] = *points[part];
    }
}

float hit_light(const Machine& machine) {
    return machine.alive && machine.hurt.stun_time > 0 ? HIT_LIGHT : 1;
}

void link_draw(View& view, const Machine& machine, size_t segment, const Rig& link,
               const SegmentFrame& frame) {
    RigSkin& skin = view.canvas.scratch_skin;
    const auto layers =
        anim_layers_from_actions(link.clips, serpent_segment_actions(machine, segment, link));
    rig_skin_vertices(link, layers, {}, skin.positions, skin.normals);
    // The lost parts come as a list of numbers and are turned into one flag per part, the form
    // that skin_hide_parts reads.
    std::vector<uint8_t> hidden(link.parts.size());
    for (const size_t part : link_parts_lost(machine, segment, link)) hidden[part] = 1;
    skin_hide_parts(link, hidden, skin);
    // A segment can tilt any way, which a yaw alone can't express, so the skin is turned here and
    // only the position is passed on. The normals take the same turn; otherwise the light would
    // stay fixed to the link as it bends.
    const Mat3 turn = segment_turn(frame);
    for (Vec3& place : skin.positions) place = turn * place;
    for (Vec3& normal : skin.normals) normal = turn * normal;
    canvas_draw_skinned_rig(
        view.canvas, view.camera, link, skin,
        {.pos = frame.pos, .light = hit_light(machine), .darkness = machine_darkness(machine)});
}

void chain_draw(View& view, const Game& game, const Machine& machine) {
    const auto names = body_segment_part_names(machine.body->rank, machine.kind);
    const auto frames = serpent_segment_points_shaken(machine, view.tick_blend);
    // Names and frames come from different sources, so the shorter list sets the count. A segment
    // whose rig is not loaded is left out and the rest of the chain is still drawn.
    for (size_t i = 0; i < std::min(frames.size(), names.size()); ++i) {
        const Rig* link = rig_find_loaded(game.rigs, names[i]);
        if (link && serpent_segment_shown(game, *machine.body, i))
            link_draw(view, machine, i, *link, frames[i]);
    }
}

// Far away the eyes on its skin are smaller than a pixel; their light still tells that it lives.
void eyes_draw(View& view, const Machine& machine, const Rig& rig, const RigSkin& skin, float yaw) {
    constexpr float SKIN_TELLS = 4 * CELL_SIZE;
    const float distance = distance_to(view, ground(machine.pos));
    if (!machine_can_be_hit(machine) || distance < SKIN_TELLS || !rig.head_part) return;
    // The first vertex bound to the head stands for the place of the eyes. A rig with no vertex on
    // its head gets no light.
    const auto on_head = std::ranges::find(rig.bindings, *rig.head_part, &RigBinding::a);
    if (on_head == rig.bindings.end()) return;
    const Vec3 place = skin.positions[size_t(on_head - rig.bindings.begin())];
    const auto [c, s] = heading_direction(yaw);
    // The skin is still in the rig's own space, so the vertex is turned by the yaw and moved to
    // the machine by hand.
    const Vec3 eye =
        machine.pos + Vec3{c * place.x - s * place.z, place.y, s * place.x + c * place.z};
    // The light is moved towards the camera by an amount that grows with the machine, so that it
    // sits in front of the head rather than inside it.
    const Vec3 before_it = unit_vector(view.camera.eye - eye) * (16 * machine_scale(machine));
    // The size grows in step with the distance, 15 at 500 and 30 at 1000, so on the picture the
    // light stays about equally large.
    glow(view, eye + before_it, 0.03f * distance, {1, 0.2f, 0.08f});
}

void machine_draw(View& view, const Game& game, const Machine& machine) {
    // A machine with a body is drawn link by link and takes none of the steps below, the light of
    // the eyes included.
    if (machine.body) return chain_draw(view, game, machine);
    const Rig* rig = machine_rig(game, machine);
    if (!rig) return;
    const MachineStance stance = machine_stance(rig, machine);
    RigSkin& skin = view.canvas.scratch_skin;
    rig_skin_vertices(*rig, machine_layers(*rig, machine), stance.bends, skin.positions,
                      skin.normals);
    // Hiding works on the finished pose, so it follows rig_skin_vertices and precedes the draw.
    // Whole machines skip it and the list of flags that it needs.
    if (machine.parts.broken_zones || machine.parts.plates_lost)
        skin_hide_parts(*rig, machine_hidden_parts(*rig, machine), skin);
    canvas_draw_skinned_rig(view.canvas, view.camera, *rig, skin,
                            {.pos = machine.pos + machine_death_shake(machine),
                             .yaw = stance.yaw,
                             .light = hit_light(machine),
                             .darkness = machine_darkness(machine)});
    // Reads the posed vertices again, so nothing may pose another rig into the scratch skin
    // between the draw above and this call.
    eyes_draw(view, machine, *rig, skin, stance.yaw);
}

bool machine_is_drawn(const View& view, const Game& game, const Machine& machine) {
    // A chain can stretch over many cells, so the cell under its position does not decide; the
    // tests below are for machines in one piece.
    if (machine.body) return chain_is_seen(machine);
    return !machine_is_buried(machine) &&
           near_visible_cell(view.visibility, game.level, ground(machine.pos)) &&
           machine_is_upright(game, machine);
}

// --- Pickups

void pickup_draw(View& view, const Game& game, const Pickup& pickup) {
    // The texture is held by reference and belongs to the texture set of the view, so an icon
    // copies no pixels.
    struct Icon {
        const Texture& texture;
        float size;
    };
    const TextureSet& set = view.textures;
    const auto icon = [&]() -> Icon {
        switch (pickup.kind) {
            case PickupKind::health:
                return {set.item_icon_1, 24};
            case PickupKind::armour:
                return {set.item_icon_2, 24};
            case PickupKind::shells:
                return {set.item_icon_3, 22};
            case PickupKind::nails:
                return {set.item_icon_4, 22};
            case PickupKind::rockets:
                return {set.item_icon_5, 22};
            case PickupKind::cells:
            case PickupKind::slugs:
                return {set.item_icon_6, 22};
            case PickupKind::fuse:
                return {set.item_icon_7, 26};
            case PickupKind::map:
                return {set.item_icon_6, 24};
        }
        // The switch has no default, and reaching this point is undefined behaviour. A new kind of
        // pickup needs its own case above.
        std::unreachable();
    }();
    const float height = level_floor_at(game.level, pickup.pos) + pickup_lift(pickup);
    canvas_draw_sprite(view.canvas, view.camera, at_height(pickup.pos, height), icon.size,
                       icon.texture, 1.05f);
}

// --- Shots

enum class Tracer : uint8_t { ball, streak, shell };

// How a shot looks in flight. `size` is the width of the quad across the flight, and the glows
// around the shot are scaled from it too.
struct ShotSprite {
    ProjectileType type;
    Tracer tracer;
    float reach;  // before and behind the middle
    float size;
    Vec3 colour;
};
// shot_draw uses the value of the type as an index, so the rows have to follow the order of the
// enum. The row of thrown_load holds zeros because such a shot is drawn as a model and leaves
// before its row is used.
constexpr auto SHOT_SPRITES = [] {
    using enum ProjectileType;
    using enum Tracer;
    return std::to_array<ShotSprite>({
        {bolt,            ball,   15, 22, {0.4f, 1, 0.45f}    },
        {nail,            streak, 13, 8,  {0.35f, 0.8f, 0.45f}},
        {rocket,          shell,  17, 13, {1, 0.6f, 0.3f}     },
        {acid,            ball,   14, 20, {0.62f, 1, 0.24f}   },
        {void_orb,        ball,   16, 22, {0.75f, 0.34f, 1}   },
        {seeker,          shell,  13, 10, {1, 0.4f, 0.2f}     },
        {mine,            ball,   7,  14, {1, 0.2f, 0.15f}    },
        {rivet,           streak, 11, 8,  {1, 0.6f, 0.25f}    },
        {thrown_load,     ball,   0,  0,  {}                  },
        {implosion,       ball,   15, 30, {1, 0.24f, 0.62f}   },
        {implosion_field, ball,   15, 30, {1, 0.24f, 0.62f}   },
        {plasma,          streak, 15, 7,  {1, 0.2f, 0.12f}    },
        {bullet,          streak, 12, 5,  {1, 0.7f, 0.3f}     },
        {siege_shell,     shell,  22, 17, {1, 0.55f, 0.25f}   },
        {pod,             shell,  10, 8,  {1, 0.5f, 0.2f}     },
        {splitter,        shell,  16, 13, {1, 0.45f, 0.2f}    },
        {fragment,        shell,  10, 8,  {1, 0.5f, 0.2f}     },
        {falling_shell,   shell,  15, 12, {1, 0.25f, 0.08f}   },
        {falling_acid,    shell,  15, 12, {0.6f, 1, 0.15f}    },
        {machine_rocket,  shell,  13, 10, {1, 0.52f, 0.22f}   },
        {hook,            streak, 9,  6,  {0.35f, 0.3f, 0.27f}},
        {breath,          ball,   13, 22, {1, 0.5f, 0.14f}    },
    });
}();
static_assert(table_is_complete(SHOT_SPRITES, &ShotSprite::type));

const Texture& tracer_texture(const TextureSet& set, Tracer tracer) {
    switch (tracer) {
        case Tracer::ball:
            return set.plasma_ball;
        case Tracer::streak:
            return set.bullet_sprite;
        case Tracer::shell:
            return set.shell_sprite;
    }
    std::unreachable();
}

void tracer_draw(View& view, const Projectile& shot, const ShotSprite& look, Vec3 colour) {
    // The lower limit avoids a division by zero. A shot without direction gets a zero `way`, its
    // quad shrinks to a line, and only the glows show.
    const Vec3 way = shot.dir * (1 / std::max(length(shot.dir), 1e-4f));
    const float flat = length(ground(way));
    // The level direction at right angles to the flight: a `way` of (0.6, 0, 0.8) gives (-0.8,
    // 0.6). A shot going straight up or down has no such direction of its own, so the x axis is
    // taken.
    const Vec2 side = flat < 0.001f ? Vec2{1, 0} : Vec2{-way.z / flat, way.x / flat};
    const Vec3 half = at_height(side * (look.size / 2), 0);
    const Vec3 tail = shot.pos - way * look.reach;
    const Vec3 head = shot.pos + way * look.reach;
    const Texture& texture = tracer_texture(view.textures, look.tracer);
    // Both u and v run up to the width, so the square at the top of the picture is what gets used.
    const float width = float(texture.width);
    std::array<ViewVertex, 4> corners{
        {{.u = 0, .v = 0, .c = tail - half},
         {.u = width, .v = 0, .c = head - half},
         {.u = width, .v = width, .c = head + half},
         {.u = 0, .v = width, .c = tail + half}}
    };
    for (ViewVertex& corner : corners) vertex_to_view(view.camera, corner.c, corner);
    const Vec2 toward_eye = -view.camera.forward;
    // The quad is lit as if it faced the camera, whatever way the shot flies. The exchange keeps
    // the old normal, which has to be put back for whatever is drawn next.
    const Vec3 normal = std::exchange(view.canvas.normal, at_height(toward_eye, 0.2f));
    canvas_draw_quad(view.canvas, view.camera, corners, {.texture = texture, .light = 1.3f});
    view.canvas.normal = normal;

    glow(view, shot.pos, 1.6f * look.size, colour);
    glow(view, shot.pos - shot.dir * look.reach, 0.95f * look.size, colour * 0.9f);
    glow(view, shot.pos + shot.dir * (0.1f * look.size), 0.6f * look.size, colour);
}

// Two rings on the floor close in on each other until something strikes there. `near` grows to 1.
void landing_rings(View& view, float clock, Vec3 centre, float radius, float near, Vec3 colour) {
    // About one dot for every two units of radius, so a radius of 72 gives 36 dots in each ring.
    // The outer ring keeps its radius while the inner one shrinks: with `near` at 0.25 it stands
    // at 54, and at 1 it has closed to the centre.
    const int dots = round_to<int>(radius / 2);
    for (int i = 0; i < dots; ++i) {
        // Adding the clock to the angle makes both rings turn together.
        const Vec2 way = heading_direction(TAU * float(i) / float(dots) + clock);
        for (const float reach : {radius, radius * (1 - near)})
            glow(view, centre + at_height(way * reach, 2), 9, colour);
    }
}

void shot_draw(View& view, const Game& game, const Projectile& shot) {
    const ShotSprite& look = SHOT_SPRITES[size_t(shot.type)];
    // A thrown load is the first prop model, spinning with the clock. It returns before any tracer
    // or glow is drawn.
    if (shot.type == ProjectileType::thrown_load)
        return canvas_draw_model(
            view.canvas, view.camera, game.models[FIRST_PROP_MODEL],
            {.pos = raised(shot.pos, -14), .yaw = 5 * game.clock, .scale = 0.65f});
    // The marine's bolts are blue and those of others keep the green of the table, so the two can
    // be told apart in flight.
    const bool is_own_bolt = shot.type == ProjectileType::bolt && shot.from_marine;
    const Vec3 colour = is_own_bolt ? Vec3{0.3f, 0.8f, 1} : look.colour;
    if (comes_from_sky(shot.type)) {
        const float floor = level_floor_at(game.level, ground(shot.pos));
        const float radius = shot.type == ProjectileType::falling_shell ? 72 : 60;
        // The rings lie on the floor below the shot, not at its own height, and close as it comes
        // nearer.
        landing_rings(view, game.clock, at_height(ground(shot.pos), floor), radius,
                      sky_shot_closeness(shot, floor), colour);
        // Until the shot begins to fall, the rings on the floor are its only sign.
        if (!sky_shot_falls(shot, floor)) return;
    }
    tracer_draw(view, shot, look, colour);
}

// --- Blasts and sparks

void blast_draw(View& view, const GameEvent& event, float age) {
    const auto& frames = view.textures.explosion_frames;
    // With 8 frames an age of 0.5 picks frame 4. An age of 1 would pick frame 8, one past the end,
    // so the index is held at the last frame. The list must not be empty, as the size minus one
    // would wrap around.
    const size_t frame = std::min(size_t(float(frames.size()) * age), frames.size() - 1);
    const float size = 70 * age + 46;
    // A sprite stands on the point it is given. Lowering that point by half the size keeps the
    // middle of the blast 10 above the event while it grows from 46 to 116.
    canvas_draw_sprite(view.canvas, view.camera, raised(event.pos, 10 - size / 2), size,
                       frames[frame], 1.35f);
    glow(view, raised(event.pos, 10), 1.1f * size, Vec3{1, 0.55f, 0.22f} * (1 - age));
}

void sparks_draw(View& view, const GameEvent& event, float age) {
    const float left = 1 - age;
    const Vec3 colour = event_look(event.kind).colour;
    glow(view, event.pos, 16 * left + 5, colour * left);
    // The scatter is computed from the place of the event, so it comes out the same in each frame
    // and the sparks fly on smoothly. Fresh random numbers here would make them jump about.
    const float chance = 43758.547f * sine(0.37f * event.pos.x + 0.73f * event.pos.z);
    for (int i = 0; i < 5; ++i) {
        const float turn = chance + 7.13f * float(i);
        // Only the fraction of `turn` counts: 2.3 means 0.3 of a full circle. Subtracting the
        // floor gives a fraction from 0 up to 1 for negative numbers too.
        const Vec2 way = heading_direction(TAU * (turn - std::floor(turn)));
        const float spread = 0.9f * std::abs(sine(3.1f * chance + float(i))) + 0.4f;
        // One part of `way` goes sideways to the event's direction and the other goes up, so the
        // sparks open in a ring around that direction. The spread lies between 0.4 and 1.3.
        const Vec3 aside = Vec3{-way.x * event.dir.z, way.z, way.x * event.dir.x} * spread;
        const Vec3 flight = event.dir + aside + Vec3{0, 0.5f, 0};
        // The sparks travel from 4 to 30 times their flight vector over the life of the event,
        // shrinking from 5.7 to 1.2 and fading to black.
        glow(view, event.pos + flight * (26 * age + 4), 4.5f * left + 1.2f,
             Vec3{0.8f * colour.x, 0.7f * colour.y, 0.6f * colour.z} * left);
    }
}

void event_draw(View& view, const GameEvent& event) {
    // Turns the age into a share of the life. The lower limit keeps a life of 0 from dividing by
    // zero, and the cap at 1 keeps the fading factor `1 - age` from going below zero.
    const float age = std::min(event.age / std::max(event.life, 0.001f), 1.0f);
    if (event.event_class == EventClass::blast)
        blast_draw(view, event, age);
    else
        sparks_draw(view, event, age);
}

// --- Marines, vaults, the exit

void marine_draw(View& view, const Game& game, const Player& marine) {
    // The lowest two bits of the id choose one of the first four models, so id 5 looks like id 1.
    const Model& model = game.models[marine.id & 3];
    // The position of a player is at the eyes, so the eye height is taken off to set the feet on
    // the ground. The scale brings any model to a height of 62: one 31 high is doubled.
    canvas_draw_model(view.canvas, view.camera, model,
                      {.pos = at_height(ground(marine.pos), marine.pos.y - EYE_HEIGHT),
                       .yaw = marine.yaw,
                       .scale = 62 / std::max(model.height, 1.0f)});
}

void exit_draw(View& view, const Game& game) {
    if (!game.level.exit) return;
    const Vec2 at = ground(*game.level.exit);
    const float floor = level_floor_at(game.level, at) + 6;
    const Texture& vortex = view.textures.vortex;
    // While the boss stands, the exit is a small, dim and motionless vortex. Afterwards it is
    // larger and bright and bobs by 4 units up and down.
    if (!game.boss_down)
        return canvas_draw_sprite(view.canvas, view.camera, at_height(at, floor), 70, vortex,
                                  0.32f);
    canvas_draw_sprite(view.canvas, view.camera, at_height(at, floor + 4 * sine(2.2f * game.clock)),
                       92, vortex, 1.2f);
    // The glow sits 46 above the floor, half of the sprite's 92, which is its middle at the mean
    // height of the bobbing.
    glow(view, at_height(at, floor + 46), 48, {0.42f, 0.62f, 1});
}

// Something to draw, by its distance.
struct Drawn {
    float distance = 0;
    // things_collect sets exactly one of these pointers, and thing_draw picks the draw function by
    // which one is not null. They point into the lists of the game, so they hold only while those
    // lists stay unchanged.
    const Machine* machine = nullptr;
    const Pickup* pickup = nullptr;
    const Projectile* shot = nullptr;
    const GameEvent* event = nullptr;
    const Player* marine = nullptr;
};

std::vector<Drawn> things_collect(const View& view, const Game& game) {
    std::vector<Drawn> things;
    // Fills in the distance and keeps the thing only when it is nearer than `sight`. Shots and
    // events pass INFINITY, so they are kept at any distance, while machines, pickups and marines
    // end at SIGHT.
    const auto add = [&](Drawn thing, Vec2 at, float sight) {
        thing.distance = distance_to(view, at);
        if (thing.distance < sight) things.push_back(thing);
    };
    for (const Machine& machine : game.machines)
        if (machine_is_drawn(view, game, machine))
            add({.machine = &machine}, ground(machine.pos), SIGHT);
    for (const Pickup& pickup : game.pickups)
        if (!pickup.taken) add({.pickup = &pickup}, pickup.pos, SIGHT);
    for (const Projectile& shot : game.projectiles)
        add({.shot = &shot}, ground(shot.pos), INFINITY);
    for (const GameEvent& event : game.events) add({.event = &event}, ground(event.pos), INFINITY);
    for (size_t i = 0; i < game.players.size(); ++i)
        if (game.players[i].alive && marine_is_seen(game, i, view.camera.eye))
            add({.marine = &game.players[i]}, ground(game.players[i].pos), SIGHT);
    return things;
}

// Far machines keep an outline: a little brighter than the dark, a little darker than the day.
Vec3 foe_fog(Vec3 fog) {
    constexpr float APART = 0.14f;
    // Red alone decides between dark and day. A fog of 100 rises to about 122, and one of 200
    // falls to 172.
    return fog.x < 128 ? mix(fog, Vec3{255, 255, 255}, APART) : fog * (1 - APART);
}

void thing_draw(View& view, const Game& game, const Drawn& thing) {
    if (thing.machine) {
        // The fog is changed for this one machine and put back right after, or all later things
        // would take on its tint. A dead machine keeps the plain fog and so fades like its
        // surroundings.
        const Vec3 fog = view.canvas.fog_colour;
        if (thing.machine->alive) view.canvas.fog_colour = foe_fog(fog);
        machine_draw(view, game, *thing.machine);
        view.canvas.fog_colour = fog;
    }
    if (thing.pickup) pickup_draw(view, game, *thing.pickup);
    if (thing.shot) shot_draw(view, game, *thing.shot);
    if (thing.event) event_draw(view, *thing.event);
    if (thing.marine) marine_draw(view, game, *thing.marine);
}

// --- Beams and marks

void beam_draw(View& view, const Beam& beam) {
    // As the strength goes from 1 to 0 the beam thins from 13.5 to 2.5 and dims to 35% of its
    // colour, so it never thins away to nothing by itself.
    const float size = 11 * beam.strength + 2.5f;
    const Vec3 colour =
        colour_of(BEAM_COLOURS[size_t(beam.style)].colour) * (0.65f * beam.strength + 0.35f);
    canvas_draw_light_line(view.canvas, view.camera, beam.start, beam.end, size, colour);
    glow(view, beam.end, 3 * size, colour);
}

void weak_spots_draw(View& view, const Game& game, const Machine& machine) {
    if (!machine_can_be_hit(machine) ||
        !near_visible_cell(view.visibility, game.level, ground(machine.pos)))
        return;
    const auto zones = machine_zones(machine.kind);
    // Each point carries the number of its zone, which is the index into the table for this kind
    // of machine. Zones of other classes get no mark.
    for (const ZonePoint& spot : machine_zone_points(machine_rig(game, machine), machine))
        if (zones[spot.zone].zone_class == ZoneClass::weak_spot)
            glow(view, spot.point, 15, {1, 0.65f, 0.15f});
}

// Grows sharper on the machine that the marine's weapon follows.
void lock_draw(View& view, const Game& game) {
    const Player* marine = local_marine(game);
    // There may be no local marine, and a lock of 0 follows nothing.
    if (!marine || marine->gear.lock <= 0) return;
    const auto machine = std::ranges::find(game.machines, marine->gear.locked_id, &Machine::id);
    // The marine holds an id and not a pointer, so a machine that has left the list is simply not
    // found and gets no mark.
    if (machine == game.machines.end()) return;
    const float lock = marine->gear.lock;
    // From a lock near 0 to a full one the mark shrinks from 34 to 18 and turns from almost dark
    // to red.
    glow(view, machine_aim_point(*machine), 34 - 16 * lock, {lock, 0.15f, 0.1f});
}

// --- Debris

// About z, then x, then y.
Vec3 tumble(Vec3 v, Vec3 angles) {
    const auto turn = [](float& a, float& b, float angle) {
        // The first component is overwritten before the second is computed, so its old value has
        // to be kept. A quarter turn takes (1, 0) to (0, 1).
        const float before = a;
        a = a * cosine(angle) - b * sine(angle);
        b = b * cosine(angle) + before * sine(angle);
    };
    turn(v.x, v.y, angles.z);
    turn(v.y, v.z, angles.x);
    turn(v.z, v.x, angles.y);
    return v;
}

void debris_draw(View& view, const Particle& bit) {
    Canvas& canvas = view.canvas;
    // 1.7321 is the square root of 3: when half an edge is bit.size, the corners of a cube lie
    // that many times further from its middle. Testing this ball first spares the work on bits
    // outside the picture.
    if (distance_to(view, ground(bit.pos)) > 1000.5f ||
        !ball_in_picture(canvas, view.camera, bit.pos, 1.7321f * bit.size))
        return;
    std::array<Vec3, 8> places;
    std::array<ViewVertex, 8> corners;
    // The eight corners are turned and projected once and then shared by the faces.
    for (size_t i = 0; i < places.size(); ++i) {
        places[i] = bit.pos + tumble(box_corner(i) * bit.size, bit.angles);
        vertex_to_view(view.camera, places[i], corners[i]);
    }
    for (const BoxFace& face : BOX_FACES) {
        // The normal goes through the same tumble as the corners, so the light changes as the bit
        // spins.
        const Vec3 normal = tumble(face.normal, bit.angles);
        const float shade = (key_light(normal) * 0.45f + 0.55f) * 1.05f;
        // Corners 0 and 2 lie across from each other, so halfway between them is the middle of the
        // face. The light is taken at that one point and is even over the face.
        const Vec3 centre = (places[face.corners[0]] + places[face.corners[2]]) * 0.5f;
        const Vec3 light =
            canvas.ambient * shade + lights_sum_at(canvas.lights, centre, normal, shade, 0);
        // Neighbouring faces share these vertices, so the light of the last face is still in them
        // and must be replaced before the two triangles are drawn.
        for (ViewVertex& corner : corners) corner.c = light;
        const auto [a, b, c, d] = face.corners;
        canvas_draw_flat_triangle(canvas, view.camera, {corners[a], corners[b], corners[c]},
                                  bit.colour);
        canvas_draw_flat_triangle(canvas, view.camera, {corners[a], corners[c], corners[d]},
                                  bit.colour);
    }
}

}  // namespace

void frame_draw_props(View& view, const Game& game) {
    for (const Prop& prop : game.level.props) {
        // Kinds from FIRST_TRIGGER on have no model to show. The cheap tests come first, and the
        // visibility test is made only for props that pass them.
        if (!prop.standing || prop.kind >= FIRST_TRIGGER || distance_to(view, prop.pos) > 1000.5f ||
            !near_visible_cell(view.visibility, game.level, prop.pos))
            continue;
        canvas_draw_model(view.canvas, view.camera,
                          game.models[FIRST_PROP_MODEL + size_t(prop.kind)],
                          {.pos = at_height(prop.pos, level_floor_at(game.level, prop.pos)),
                           .yaw = prop.rotation,
                           .scale = prop.scale,
                           .light = 0.95f});
    }
}

void frame_draw_lamp_glows(View& view, const Game& game) {
    for (const Lamp& lamp : game.level.lamps) {
        if (lamp.size <= 0 || distance_to(view, ground(lamp.pos)) > 1044) continue;
        const Vec3 c = lamp.colour;
        // Two glows at the same point make a wide halo and a core of about a third of its size. A
        // lamp with no size has neither.
        glow(view, lamp.pos, lamp.size, {0.85f * c.x, 0.8f * c.y, 0.75f * c.z});
        glow(view, lamp.pos, 0.35f * lamp.size, {0.9f * c.x, 0.9f * c.y, 0.85f * c.z});
    }
}

void frame_draw_things(View& view, const Game& game) {
    std::vector<Drawn> things = things_collect(view, game);
    // The farthest comes first, so nearer sprites and glows are laid over what is behind them. The
    // stable sort keeps things at equal distances in the order of collecting, so two of them don't
    // change places from frame to frame.
    std::ranges::stable_sort(things, std::greater{}, &Drawn::distance);
    for (const Drawn& thing : things) thing_draw(view, game, thing);
    // The exit is not among the sorted things. It is drawn after them, whatever its distance.
    exit_draw(view, game);
}

void frame_draw_debris(View& view, const Game& game) {
    for (const Particle& bit : game.particles) debris_draw(view, bit);
}

void frame_draw_ground_patches(View& view, const Game& game) {
    // The meteors may be absent. A ring counts up to METEOR_WARNING, so its share of that time
    // reaches 1, with the inner circle closed, just as the warning ends.
    if (game.level.meteors)
        for (const StormRing& ring : game.level.meteors->rings)
            if (ring.time < METEOR_WARNING)
                landing_rings(view, game.clock, ring.pos, METEOR_BLAST * ring.size,
                              ring.time / METEOR_WARNING, {1, 0.4f, 0.1f});
    for (const BurningPool& pool : game.burning_pools) {
        const float reach = burning_pool_radius(pool);
        const Vec3 colour = Vec3{0.175f, 0.56f, 0.07f} * burning_pool_strength(pool);
        glow(view, raised(pool.pos, 3), 0.55f * reach, colour);
        for (int i = 1; i <= 6; ++i) {
            // One glow in the middle and six around it fill the pool. Steps of 0.9 radians bring
            // six glows almost exactly round the circle, 5.4 of 6.28. The first angle comes from
            // the pool's x, so neighbours look different but none flickers.
            const Vec2 way = heading_direction(pool.pos.x + 0.9f * float(i)) * (0.6f * reach);
            glow(view, raised(pool.pos, 3) + at_height(way, 0), 0.55f * reach, colour);
        }
    }
}

void frame_draw_beams_and_marks(View& view, const Game& game) {
    for (const Beam& beam : game.beams) beam_draw(view, beam);
    for (const Machine& machine : game.machines) weak_spots_draw(view, game, machine);
    for (const MachineHitMark& hit : game.machine_hits) {
        // The mark fades in half a unit of age: 0.25 leaves half of its size and light, and from
        // 0.5 on it has neither.
        const float left = std::max(1 - 2 * hit.age, 0.0f);
        glow(view, hit.point, (50 * hit.strength + 30) * left, {left, 0.8f * left, 0.4f * left});
    }
    lock_draw(view, game);
}

void frame_draw_weapon(View& view, const Game& game, const Player& marine) {
    const WeaponLook& look = WEAPON_LOOKS[marine.gear.weapon];
    const Rig* rig = rig_find_loaded(game.rigs, look.rig);
    // Without its rig the weapon is not drawn, and its muzzle flash is left out as well.
    if (!rig) return;
    RigSkin& skin = view.canvas.scratch_skin;
    rig_skin_vertices(*rig, anim_layers_from_actions(rig->clips, anim_fade(marine.anim)), {},
                      skin.positions, skin.normals);

    const FrameCamera& camera = view.camera;
    const Vec3 ahead = at_height(camera.forward, 0);
    // The light around the weapon is gathered once, at a point 28 ahead of the eyes and a little
    // below them, and then looked up for each normal.
    const LightCube cube = canvas_light_cube(view.canvas, raised(camera.eye, -6) + ahead * 28);
    // Dividing by the running speed at the current pace gives 0 at rest and 1 at a full run. The
    // cap keeps a push or a fall from swinging the weapon further.
    const float speed = std::min(length(ground(marine.velocity)) / (RUN_SPEED * game.pace), 1.0f);
    // The bob stops in the air. At a full run with a view_bob of 50 it moves the weapon by 0.2 up
    // and down.
    const float bob = marine.on_ground ? speed * float(SCREEN_SETTINGS.view_bob) / 100 *
                                             sine(marine.step_phase) * 0.4f
                                       : 0;
    const float sway = cosine(marine.step_phase * 0.5f) * 0.35f;
    // The weapon points a little inward. x of the rig is forward, z to the right.
    constexpr float TURN_COS = 0.99680173f;
    constexpr float TURN_SIN = 0.07991469f;
    // This also changes the axes: forward, x in the rig, becomes depth z in the view, and right, z
    // in the rig, becomes x. The same function serves places and normals, so it must remain a pure
    // turn; scale and offset are added only to the places.
    const auto turned = [](Vec3 v) {
        return Vec3{TURN_SIN * v.x + TURN_COS * v.z, v.y, TURN_COS * v.x - TURN_SIN * v.z};
    };
    std::vector<ViewVertex>& vertices = view.canvas.scratch_vertices;
    vertices.resize(skin.positions.size());
    for (size_t i = 0; i < vertices.size(); ++i) {
        // The places are written straight into view space, without the camera's turn and position.
        // That is why the weapon keeps its spot on the picture wherever the marine looks.
        const Vec3 place = turned(skin.positions[i]) * 0.4f + Vec3{sway + 5.6f, bob - 6.6f, 13.6f};
        vertices[i].vx = place.x;
        vertices[i].vy = place.y;
        vertices[i].vz = place.z;
    }
    std::vector<Vec3>& lights = view.canvas.scratch_colours;
    lights.resize(skin.normals.size());
    for (size_t i = 0; i < lights.size(); ++i) {
        const Vec3 n = turned(skin.normals[i]);
        // The light cube is read by directions in the world, so the normals go back from view
        // space: first the pitch is undone, then `right` and `forward` undo the turn. With no
        // pitch, `up` is just n.y and `far` is n.z.
        const float up = n.y * camera.cos_pitch + n.z * camera.sin_pitch;
        const float far = n.z * camera.cos_pitch - n.y * camera.sin_pitch;
        const Vec2 flat = camera.right * n.x + camera.forward * far;
        lights[i] = light_cube_at(cube, at_height(flat, up)) * 0.6f;
    }
    constexpr float BEFORE_ALL = 250;
    canvas_draw_rig_faces(view.canvas, camera, *rig, {vertices, lights, BEFORE_ALL});

    const float flash = clamp(marine.gear.flash_time / MUZZLE_FLASH_TIME, 0, 1);
    // The fist has no muzzle, and a flash that has nearly died out is not worth drawing.
    if (marine.gear.weapon == FIST || flash <= 0.01f) return;
    // The glow takes a point in the world, unlike the weapon's own vertices, so the muzzle is
    // placed from the eyes: 22 ahead, 5 down and 3 to the right.
    const Vec3 muzzle = raised(camera.eye, -5) + ahead * 22 + at_height(camera.right, 0) * 3;
    glow(view, muzzle, 16 * flash, event_look(WEAPON_AMMO_TABLE[marine.gear.weapon].impact).colour);
}
