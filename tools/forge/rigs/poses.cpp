/*
 * Turns the text of a pose into numbers for each part. text_add splits it at semicolons and either
 * follows the name of another pose or asks parts_meant for the parts and word_add for the moves.
 * All of it is added into one Pose that starts at zero, so a part that is not named stays at rest.
 */
#include "poses.h"

#include <algorithm>

#include "base/text.h"
#include "parts.h"

namespace {

struct PoseWord {
    std::string_view name;
    float Channels::*channel;
    float sign;
    bool mirrored;  // the left one of a pair goes the other way
};
// `out` is roll the other way round: out10 adds -10 of roll to a right part and 10 to a left one.
constexpr PoseWord POSE_WORDS[] = {
    {"nod",  &Channels::nod,  1,  false},
    {"yaw",  &Channels::yaw,  1,  true },
    {"roll", &Channels::roll, 1,  true },
    {"out",  &Channels::roll, -1, true },
    {"x",    &Channels::x,    1,  false},
    {"y",    &Channels::y,    1,  false},
    {"z",    &Channels::z,    1,  true },
    {"ride", &Channels::ride, 1,  false},
};

// What the names of a pair have in common: hip1 and hip-1 are "hip", gun_r and gun_l "gun", weak
// and weak_2 "weak", leg1_foot and leg-1_foot "leg_foot".
std::string pair_name(const std::string& right, const std::string& left) {
    const size_t same = size_t(std::ranges::mismatch(right, left).in1 - right.begin());
    if (same == right.size() || same == left.size()) return right.substr(0, same);
    // Drops the one character that differs: arm_r_hand and arm_l_hand leave arm__hand, which then
    // loses one underscore.
    std::string name = right.substr(0, same) + right.substr(same + 1);
    const size_t twice = name.find("__");
    if (twice != std::string::npos) name.erase(twice, 1);
    if (name.ends_with('_')) name.pop_back();
    return name;
}

// An exact name means that part alone, unless it belongs to a pair with the same common name:
// armor_l moves one side, while weak moves both when weak_2 is its twin.
std::vector<int> parts_meant(const Rig& rig, const std::string& name) {
    std::vector<int> both;
    for (size_t i = 0; i < rig.parts.size(); ++i) {
        const int twin = rig.parts[i].twin;
        if (twin > int(i) && pair_name(rig.parts[i].name, rig.parts[size_t(twin)].name) == name)
            both = {int(i), twin};
    }
    const int exact = part_find(rig, name);
    if (exact >= 0 && !std::ranges::count(both, exact)) return {exact};
    if (both.empty()) recipe_fault(rig, "a pose names no part " + name);
    return both;
}

void word_add(const Rig& rig, Pose& pose, const std::vector<int>& parts, std::string_view word) {
    const size_t letters = size_t(
        std::ranges::find_if_not(word, [](char c) { return c >= 'a' && c <= 'z'; }) - word.begin());
    const auto known = std::ranges::find(POSE_WORDS, word.substr(0, letters), &PoseWord::name);
    const auto value = text_number<float>(word.substr(letters));
    if (known == std::end(POSE_WORDS) || !value)
        recipe_fault(rig, "no word of a pose: " + std::string(word));
    for (const int part : parts) {
        const bool other_way = known->mirrored && rig.parts[size_t(part)].left;
        pose[size_t(part)].*known->channel += *value * known->sign * (other_way ? -1 : 1);
    }
}

void text_add(const Rig& rig, Pose& pose, std::string_view text) {
    for (const std::string_view piece : text_split(text, ';')) {
        const std::vector<std::string_view> words = text_words(piece);
        if (words.empty()) continue;
        const std::string name{words[0]};
        // Poses are looked for before parts, and words after the name of a pose are not read. A
        // pose must not name itself, even through others, or this would never end.
        if (const auto named = rig.poses.find(name); named != rig.poses.end()) {
            text_add(rig, pose, named->second);
            continue;
        }
        const std::vector<int> parts = parts_meant(rig, name);
        for (size_t i = 1; i < words.size(); ++i) word_add(rig, pose, parts, words[i]);
    }
}

}  // namespace

Pose pose_of(const Rig& rig, const std::string& text) {
    Pose pose(rig.parts.size());
    text_add(rig, pose, text);
    return pose;
}
