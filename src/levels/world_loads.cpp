/*
 * Works out where the parts of a load or slab are at this moment from the little that its record
 * keeps, such as state, timer and broken supports. Nothing is stored between calls. Heights come
 * from drop_load_underside and places on the ground from drop_load_point; load_lean tilts the
 * cable ends, and the struts and the points that a shot breaks build on those. slab_pose does the
 * like for slabs, and level_span_points joins a slab to the prop that holds it.
 */
#include "levels/world_loads.h"

#include <algorithm>

#include "base/trig.h"
#include "levels/world.h"

namespace {

LoadOffset support_offset(const DropLoad& load, size_t support) {
    if (load.supports == 2) return {support == 0 ? -48.8f : 48.8f, 0};
    if (support == 0) return {-48.8f, -15.4f};
    if (support == 1) return {48.8f, -15.4f};
    return {0, 19.6f};
}

// How far a slab stands up, in radians. It falls ever faster and bounces once.
float slab_angle(float seconds) {
    constexpr float RAISED = 1.5357964f;
    if (seconds < 0) return RAISED;
    // The square of the time drives the fall: after half of SLAB_FALL_TIME only a quarter of the
    // angle is gone.
    if (seconds < SLAB_FALL_TIME)
        return (1 - seconds / SLAB_FALL_TIME * (seconds / SLAB_FALL_TIME)) * RAISED;
    // Stops at 1, where the factor 1 - bounce is 0 and the slab lies flat from then on. Halfway
    // through, it stands up by 0.035.
    const float bounce = std::min((seconds - SLAB_FALL_TIME) / 0.45f, 1.0f);
    return (1 - bounce) * sine(bounce * PI) * 0.07f;
}

int sign_of(int value) {
    return (value > 0) - (value < 0);
}

}  // namespace

// A still load at pos.y 400 with two supports has its underside at 400 - 166 - 30 - 62 = 142.
float drop_load_underside(const DropLoad& load) {
    const float slack = load.supports >= 1 ? 30 : 0;
    const float top = load.pos.y - 157 - 9 - slack;
    switch (load.state) {
        case LoadState::still:
            return top - LOAD_HEIGHT;
        case LoadState::shaking:
            return top - (5 + 3 * sine(40 * load.timer)) - LOAD_HEIGHT;
        case LoadState::falling:
            // Starts from the height of the still load: 0.4 s into the fall it is 120 lower,
            // unless the floor comes first.
            return std::max(top - 750 * load.timer * load.timer - LOAD_HEIGHT, load.floor);
        case LoadState::down:
            return load.floor;
    }
    return load.floor;
}

// Undoes drop_load_point, provided that dir has length 1.
LoadOffset drop_load_offset(const DropLoad& load, Vec2 at) {
    const Vec2 offset = at - ground(load.pos);
    return {offset.x * load.dir.x + offset.z * load.dir.z,
            offset.x * load.dir.z - offset.z * load.dir.x};
}

Vec2 drop_load_point(const DropLoad& load, LoadOffset offset) {
    return {load.pos.x + offset.along * load.dir.x + offset.across * load.dir.z,
            load.pos.z + offset.along * load.dir.z - offset.across * load.dir.x};
}

// The load sinks where a support is gone. With the first of three lost and no swing, along is
// 0.256 and across 0.22, which lowers that corner by about 16.
LoadLean load_lean(const DropLoad& load, float time) {
    constexpr LoadLean LOST[] = {
        {-0.8f, -0.55f},
        {0.8f,  -0.55f},
        {0,     0.7f  }
    };
    if (load.state == LoadState::down || load.kind == LoadKind::chained) return {};
    LoadLean sum;
    float lost = 0;
    for (size_t i = 0; i < load.supports; ++i) {
        // Bit i of broken stands for support i.
        if (!(load.broken >> i & 1)) continue;
        const LoadLean& lean = LOST[std::min<size_t>(i, 2)];
        sum.along += lean.along;
        // Two supports sit on the middle line, so losing one tips the load lengthwise only.
        if (load.supports != 2) sum.across += lean.across;
        lost += 1;
    }
    const float swing = 0.05f * lost * sine(2.3f * time);
    return {swing - 0.32f * sum.along, 0.6f * swing - 0.4f * sum.across};
}

std::optional<SlabPose> slab_pose(const CellSet& slab) {
    if (slab.cells.size() < 2) return {};
    // The first two cells give the direction of the whole slab, so their order decides which end
    // is the hinge.
    const Vec2 way{float(sign_of(slab.cells[1].x - slab.cells[0].x)),
                   float(sign_of(slab.cells[1].z - slab.cells[0].z))};
    const float angle = slab_angle(slab.state);
    const float lies = cosine(angle), stands = sine(angle);
    return SlabPose{
        .hinge = at_height(cell_centre(slab.cells[0]) - way * (CELL_SIZE / 2), slab.height),
        .ahead = at_height(way * lies, stands),
        .aside = {-way.z, 0, way.x},
        .up = at_height(way * -stands, lies)
    };
}

HoistCable crane_hoist_pose(const DropLoad& load, size_t support, float time) {
    const LoadOffset at = support_offset(load, support);
    const LoadLean lean = load_lean(load, time);
    const Vec2 top = drop_load_point(load, {1.2f * at.along, 1.6f * at.across});
    const Vec2 end = drop_load_point(load, at);
    // A place off the middle rises or sinks with the lean; the middle itself keeps its height.
    const float rise = sine(lean.along) * at.along + sine(lean.across) * at.across;
    return {at_height(top, load.pos.y - 22),
            at_height(end, drop_load_underside(load) + LOAD_HEIGHT + rise)};
}

LoadStrut load_strut_points(const DropLoad& load, size_t support, float time) {
    const Vec3 end = crane_hoist_pose(load, support, time).end;
    const float bottom = drop_load_underside(load);
    // The foot stands out along the load by 0.14 of the height: 14 units for a load 100 above its
    // floor.
    const float splay = (support == 0 ? -0.14f : 0.14f) * std::max(bottom - load.floor, 1.0f);
    const Vec3 top = at_height(end, bottom);
    const Vec3 foot{end.x + splay * load.dir.x, load.floor, end.z + splay * load.dir.z};
    return {foot, (foot + top) * 0.5f, top};
}

std::vector<SupportPoint> drop_load_support_points(const DropLoad& load, float time) {
    if (load.state != LoadState::still) return {};
    if (load.supports == 0)  // the hook of a crane
        return {
            {0, {load.pos.x + 21 * load.dir.x, load.pos.y - 149, load.pos.z + 21 * load.dir.z}}
        };
    std::vector<SupportPoint> points;
    for (size_t i = 0; i < load.supports; ++i) {
        if (load.broken >> i & 1) continue;
        switch (load.kind) {
            case LoadKind::hoist: {
                const HoistCable cable = crane_hoist_pose(load, i, time);
                points.push_back({i, (cable.top + cable.end) * 0.5f});
                break;
            }
            case LoadKind::propped:
                points.push_back({i, load_strut_points(load, i, time).middle});
                break;
            case LoadKind::chained:
                points.push_back({
                    i, load.anchor + Vec3{0, 12, 0}
                });
                break;
        }
    }
    return points;
}

std::vector<SpanStrut> level_span_points(const Level& level) {
    std::vector<SpanStrut> struts;
    for (const PropLink& link : level.bridge_switches) {
        // link.number counts from 1, and 0 means that no slab is linked.
        if (link.prop >= level.props.size() || link.number == 0) continue;
        if (link.number > level.cell_sets.size()) continue;
        const Prop& prop = level.props[link.prop];
        const CellSet& slab = level.cell_sets[link.number - 1];
        if (prop.kind != PropKind::strut || slab.kind != CellSetKind::slab) continue;
        const auto pose = slab_pose(slab);
        if (!pose) continue;
        // The hinge is at the outer edge of the first cell, so the full length of the cells leads
        // to the free end, and 4 units beyond.
        const float length = CELL_SIZE * float(slab.cells.size()) + 4;
        const float height = level_floor_at(level, prop.pos) + 34 * prop.scale;
        struts.push_back(
            {link.prop, at_height(prop.pos, height), pose->hinge + pose->ahead * length});
    }
    return struts;
}
