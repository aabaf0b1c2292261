/*
 * Walks two snapshots side by side and describes the first field whose values differ, or returns
 * an empty text. `difference` picks the way by type: records go through their Fields list, lists
 * entry by entry, optionals by their content, and plain values are compared and printed. Each
 * level extends the path that it hands down, and the first text that is not empty goes straight
 * back up. A field that no list names is not compared, so a new one has to be added to the Fields
 * of its record.
 */
#include "game/snapshot_diff.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstring>
#include <string_view>
#include <type_traits>

namespace {

// Holds no data; an empty object of it lets record_difference deduce the member pointers.
template <auto... Member>
struct Members {};

// The fields of each record in their order; the compiler knows their names.
template <class Record>
struct Fields;

// clang-format off
template <>
struct Fields<Vec2> {
    using R = Vec2;
    using List = Members<
        &R::x, &R::z>;
};
// With Vec3 as a record, a differing position is named down to the axis, as in machines[3].pos.y.
template <>
struct Fields<Vec3> {
    using R = Vec3;
    using List = Members<
        &R::x, &R::y, &R::z>;
};
template <>
struct Fields<Surfacing> {
    using R = Surfacing;
    using List = Members<
        &R::point, &R::age>;
};
template <>
struct Fields<SnapDrop> {
    using R = SnapDrop;
    using List = Members<
        &R::pos, &R::life, &R::drop_id, &R::kind>;
};
template <>
struct Fields<MarinePull> {
    using R = MarinePull;
    using List = Members<
        &R::active, &R::target, &R::stop, &R::speed, &R::left, &R::machine>;
};
template <>
struct Fields<SnapMarine> {
    using R = SnapMarine;
    using List = Members<
        &R::pull, &R::state_time, &R::state, &R::pos, &R::yaw, &R::pitch, &R::clip_progress,
        &R::lock, &R::input_seq, &R::velocity, &R::jump_buffer, &R::hover_left,
        &R::shoulder_charge, &R::shoulder_time, &R::bleed_out, &R::revive, &R::health, &R::armour,
        &R::alive, &R::on_ground, &R::jump_held, &R::id, &R::weapon, &R::hands, &R::owned,
        &R::locked_id, &R::ammo>;
};
template <>
struct Fields<SnapMachine> {
    using R = SnapMachine;
    using List = Members<
        &R::pos, &R::move_yaw, &R::health, &R::progress, &R::look_yaw, &R::pitch,
        &R::head_yaw, &R::aim_point, &R::max_health, &R::plates_lost, &R::id, &R::kind, &R::rank,
        &R::form, &R::state, &R::attack_index, &R::broken_zones, &R::lash_state, &R::held_marine,
        &R::alive, &R::closed, &R::deployed, &R::awake, &R::crouched, &R::giant, &R::exposed>;
};
template <>
struct Fields<SnapProjectile> {
    using R = SnapProjectile;
    using List = Members<
        &R::age, &R::pos, &R::dir, &R::input_seq, &R::type, &R::owner,
        &R::from_marine, &R::shoulder>;
};
template <>
struct Fields<SnapTitan> {
    using R = SnapTitan;
    using List = Members<
        &R::pos, &R::yaw, &R::phase_time, &R::walk_time, &R::since_hurt, &R::step_point, &R::aim,
        &R::volley_clock, &R::ring_time, &R::ring_origin, &R::ring_yaw, &R::health, &R::max_health,
        &R::id, &R::kind, &R::phase, &R::prev_phase, &R::steps, &R::volley, &R::volleys, &R::splits,
        &R::ring_kind, &R::alive, &R::boss, &R::awake, &R::fallen>;
};
template <>
struct Fields<SnapBody> {
    using R = SnapBody;
    using List = Members<
        &R::joints, &R::recent_surfacings, &R::surface_point, &R::machine_id, &R::vents_open>;
};
template <>
struct Fields<Beam> {
    using R = Beam;
    using List = Members<
        &R::start, &R::end, &R::strength, &R::time_left, &R::duration, &R::style,
        &R::hostile, &R::owner>;
};
template <>
struct Fields<MachineHitMark> {
    using R = MachineHitMark;
    using List = Members<
        &R::point, &R::dir, &R::age, &R::strength, &R::machine_id>;
};
template <>
struct Fields<SquadAlert> {
    using R = SquadAlert;
    using List = Members<
        &R::age, &R::seq, &R::machine, &R::kind, &R::fresh>;
};
template <>
struct Fields<MessageLogEntry> {
    using R = MessageLogEntry;
    using List = Members<
        &R::text, &R::seconds, &R::sequence, &R::target>;
};
template <>
struct Fields<BurningPool> {
    using R = BurningPool;
    using List = Members<
        &R::pos, &R::age, &R::kind>;
};
template <>
struct Fields<GameEvent> {
    using R = GameEvent;
    using List = Members<
        &R::gain, &R::pos, &R::dir, &R::age, &R::life, &R::seq, &R::input_seq, &R::source,
        &R::event_class, &R::kind>;
};
// The order decides what is reported: when a marine and a machine both differ, the text names the
// marine, since marines stand earlier.
template <>
struct Fields<Snapshot> {
    using R = Snapshot;
    using List = Members<
        &R::pickups_taken, &R::drops, &R::ending_block, &R::stats_block, &R::props_standing,
        &R::door_states, &R::floor_states, &R::vault_states, &R::pool_states, &R::eye_states,
        &R::section_states, &R::cell_set_states, &R::beams, &R::machine_hits, &R::squad_alerts,
        &R::messages, &R::burning_pools, &R::marines, &R::machines, &R::projectiles, &R::events,
        &R::titans, &R::serpent_bodies, &R::world_block, &R::fog_chunk, &R::number, &R::sector,
        &R::kills, &R::boss_down, &R::spawned, &R::end_state, &R::fuses, &R::sector_entry,
        &R::host_seat, &R::ready_time, &R::ready_countdown, &R::ready_mask, &R::cycle>;
};
// clang-format on

// From "... [with auto Member = &SnapMachine::head_yaw; ...".
template <auto Member>
std::string_view member_name() {
    // The name ends at ; or ], whichever comes first, and what follows the last colon is the bare
    // field: &SnapMachine::head_yaw gives head_yaw. The views point into a string of static
    // lifetime, so they stay valid after the return.
    const std::string_view text = __PRETTY_FUNCTION__;
    const std::string_view from = text.substr(text.find("Member = "));
    const std::string_view member = from.substr(0, from.find_first_of(";]"));
    return member.substr(member.rfind(':') + 1);
}

// True where Fields has a specialisation. The general template has no body, so a type without one
// fails the test and takes a later branch of `difference`.
template <class T>
concept Record = requires {
    typename Fields<T>::List;
};

// Declared ahead because the two helpers below call it and it calls them.
template <class T>
std::string difference(const std::string& path, const T& a, const T& b);

template <auto... Member>
std::string record_difference(const std::string& path, const auto& a, const auto& b,
                              Members<Member...>) {
    const std::string start = path.empty() ? "" : path + ".";
    // The fold takes the members in list order, and && stops it at the first text that is not
    // empty, so later fields are not compared.
    std::string found;
    ((found = difference(start + std::string(member_name<Member>()), a.*Member, b.*Member),
      found.empty()) &&
     ...);
    return found;
}

std::string list_difference(const std::string& path, const auto& a, const auto& b) {
    // The shared entries come first: lists of 3 and 4 that differ at index 1 report [1], and the
    // sizes are named when the shared part is equal.
    for (size_t i = 0; i < std::min(a.size(), b.size()); ++i) {
        std::string found = difference(fmt::format("{}[{}]", path, i), a[i], b[i]);
        if (!found.empty()) return found;
    }
    if (a.size() == b.size()) return {};
    return fmt::format("{}: {} and {} entries", path, a.size(), b.size());
}

// The order of the branches matters: a string has size() too, so it is caught before the list
// branch would compare it letter by letter.
template <class T>
std::string difference(const std::string& path, const T& a, const T& b) {
    if constexpr (Record<T>) {
        return record_difference(path, a, b, typename Fields<T>::List{});
    } else if constexpr (requires { a.has_value(); }) {
        if (a && b) return difference(path, *a, *b);
        if (a.has_value() == b.has_value()) return {};
        return fmt::format("{}: only one game has it", path);
    } else if constexpr (std::is_same_v<T, std::string>) {
        return a == b ? "" : fmt::format("{}: {} and {}", path, a, b);
    } else if constexpr (requires { a.size(); }) {
        return list_difference(path, a, b);
    } else if constexpr (std::is_enum_v<T>) {
        // Goes through the last branch as a number, since fmt needs a formatter to print an enum.
        return difference(path, int(a), int(b));
    } else {
        // Compares bits, not values: 0 and -0 differ here though == holds them equal, and a NaN
        // matches one with the same bits. A type that comes this far has to be printable by fmt.
        if (std::memcmp(&a, &b, sizeof a) == 0) return {};
        return fmt::format("{}: {} and {}", path, a, b);
    }
}

}  // namespace

std::string snapshot_difference(const Snapshot& a, const Snapshot& b) {
    return difference("", a, b);
}
