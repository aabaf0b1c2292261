/*
 * Turns requests for actions into clips of a rig and times within them. An action is looked up
 * among the rig's clips by name; where it is missing, a table renames it and rescales its phase,
 * step by step, until a clip turns up or no row matches. Only then is the phase mapped to seconds,
 * with the clip stretched so that its blows fall on the marks of the request. Nothing is kept
 * between calls, and the clip indexes refer to the span that was passed in.
 */
#include "rigs/anim.h"

#include <algorithm>

namespace {

// What is shown of an action that a rig has no clip for. The phase there is `phase` * pace + start.
struct Fallback {
    std::string_view action;
    std::string_view instead;
    float pace;
    float start;
    bool prefix;  // goes for all actions that begin like this
};
// The first matching row wins, so "windup_bite" and "attack_bite" have to stand before the prefix
// rows that would also take them. The rows must not form a circle, or the search for a clip would
// not end; here each chain leads to "idle", which has no row. A pace of 0 holds one moment, and -1
// with a start of 1 plays backwards: "holster" at 0.25 shows "draw" at 0.75.
constexpr Fallback FALLBACKS[] = {
    {"aim",         "windup", 1,    0,     false},
    {"run",         "walk",   1,    0,     false},
    {"die",         "idle",   0,    0,     false},
    {"walk",        "idle",   1,    0,     false},
    {"hold",        "idle",   1,    0,     false},
    {"draw",        "idle",   1,    0,     false},
    {"fire",        "idle",   1,    0,     false},
    {"beam",        "attack", 0,    0.3f,  false},
    {"roll",        "walk",   1,    0,     false},
    {"dash",        "walk",   1,    0,     false},
    {"leap",        "attack", 0.2f, 0.15f, false},
    {"land",        "crouch", -1,   1,     false},
    {"alert",       "idle",   1,    0,     false},
    {"melee",       "attack", 1,    0,     false},
    {"death",       "die",    1,    0,     false},
    {"reload",      "idle",   1,    0,     false},
    {"deploy",      "windup", 1,    0,     false},
    {"crouch",      "windup", 0.8f, 0,     false},
    {"closed",      "deploy", 0,    0,     false},
    {"windup",      "idle",   0,    0,     false},
    {"attack",      "idle",   0,    0,     false},
    {"charge",      "fire",   0,    0,     false},
    {"inspect",     "draw",   1,    0,     false},
    {"holster",     "draw",   -1,   1,     false},
    {"undeploy",    "deploy", -1,   1,     false},
    {"windup_bite", "melee",  0.3f, 0,     false},
    {"attack_bite", "melee",  1,    0,     false},
    {"windup_",     "windup", 1,    0,     true },
    {"attack_",     "attack", 1,    0,     true },
    {"equip_",      "reload", 1,    0,     true },
    {"reload_",     "reload", 1,    0,     true },
};

const Fallback* fallback_of(std::string_view action) {
    const auto found = std::ranges::find_if(FALLBACKS, [&](const Fallback& row) {
        return row.prefix ? action.starts_with(row.action) : action == row.action;
    });
    return found == std::end(FALLBACKS) ? nullptr : found;
}

bool is_blow(const RigEvent& event) {
    return event.name == "hit" || event.name == "fire" || event.name == "launch";
}

// Stretches the clip between its blows, so that each falls on its mark.
float time_of_phase(const RigClip& clip, float phase, std::span<const float> marks) {
    const float length = clip_length(clip);
    // The last blow that was matched with a mark; between two such points time runs evenly. With a
    // clip of 1 second, a hit at 0.4 and a mark at 0.5, phase 0.25 gives 0.2 seconds and phase
    // 0.75 gives 0.7.
    float past_mark = 0, past_time = 0;
    for (const RigEvent& event : clip.events) {
        if (!is_blow(event)) continue;
        if (marks.empty()) break;
        const float mark = marks[0];
        marks = marks.subspan(1);
        // Such a blow uses up its mark but does not bend the timing. This keeps the marks rising
        // and below 1, so neither division here can be by zero.
        if (mark <= past_mark || event.time >= length || mark >= 1) continue;
        if (phase <= mark)
            return past_time + (phase - past_mark) * (event.time - past_time) / (mark - past_mark);
        past_mark = mark;
        past_time = event.time;
    }
    return past_time + (phase - past_mark) * (length - past_time) / (1 - past_mark);
}

}  // namespace

float clip_length(const RigClip& clip) {
    // A loop also spends a frame on the way from its last key to its first: at 30 fps, 30 looping
    // frames last 1 second, as do 31 that play once.
    return float(clip.looping ? clip.frames : clip.frames - 1) / clip.fps;
}

std::optional<ClipMoment> anim_resolve_action_clip(std::span<const RigClip> clips,
                                                   std::string_view action, float phase,
                                                   std::span<const float> marks) {
    for (;;) {
        const auto clip = std::ranges::find(clips, action, &RigClip::name);
        if (clip != clips.end())
            return ClipMoment{size_t(clip - clips.begin()), time_of_phase(*clip, phase, marks)};
        const Fallback* const fallback = fallback_of(action);
        if (!fallback) return {};
        action = fallback->instead;
        // Rescaling adds up along the chain: "land" at 0.25 becomes "crouch" at 0.75, and without
        // that clip "windup" at 0.6.
        phase = phase * fallback->pace + fallback->start;
    }
}

std::vector<ClipLayer> anim_layers_from_actions(std::span<const RigClip> clips,
                                                std::span<const ActionRequest> requests) {
    std::vector<ClipLayer> layers;
    // The names are bound by position, so they must keep the order of the members of
    // ActionRequest.
    for (const auto& [action, marks, phase, weight] : requests) {
        if (const auto moment = anim_resolve_action_clip(clips, action, phase, marks))
            layers.push_back({moment->clip, moment->time, weight});
    }
    return layers;
}
