/*
 * Loads rigs by name and keeps one shared list of them. A name leads to an enlarged copy of
 * another rig, to a joined chain body, or to an embedded text, tried in that order. A text may
 * borrow the movements of another one, which are merged in before it is read. The shared list is
 * filled in parallel on first use and only searched afterwards.
 */
#include "rigs/rig.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/embedded.h"
#include "base/fatal.h"
#include "base/parallel.h"
#include "base/text.h"
#include "enemies/kinds.h"
#include "rigs/snake.h"

namespace {

constexpr std::string_view FILE_END = ".rig";
constexpr std::string_view BORROWED = "clips ";
constexpr std::string_view GIANT = "_giant";

// Listed by hand, since rig_load makes them from the rig without the ending and they need no file.
constexpr std::string_view GIANTS[] = {
    "boss_overlord_champion_giant",
    "boss_broodmother_champion_giant",
    "boss_voidtyrant_champion_giant",
    "arsenal_champion_giant",
};

// The rig whose clips a variant uses as its own.
std::string_view clips_source(std::string_view text) {
    // The word counts only at the start of a line, so the first line needs a check of its own.
    size_t at = text.starts_with(BORROWED) ? 0 : text.find("\nclips ");
    if (at == text.npos) return {};
    if (text[at] == '\n') ++at;
    // Without a further line break the length runs past the end, and substr cuts it there.
    return text_trim(text.substr(at, text.find('\n', at) - at).substr(BORROWED.size()));
}

// Tells the lines that are borrowed from those that stay with the source.
bool line_moves(std::string_view line) {
    const std::string_view word = text_take_word(line);
    return word == "k" || word == "clip" || word == "event" || word == "track" || word == "stride";
}

// The variant's own lines come first, its own movements included. A clips line in the source is
// not followed, so borrowing goes one step deep.
std::string text_with_clips(std::string_view text, std::string_view source) {
    std::string whole;
    for (const std::string_view line : text_lines(text))
        if (!line.starts_with(BORROWED)) whole.append(line).append("\n");
    for (const std::string_view line : text_lines(source))
        if (line_moves(line)) whole.append(line).append("\n");
    return whole;
}

[[noreturn]] void rig_fault(std::string_view name, std::string_view fault) {
    fatal(fmt::format("{}.rig: {}", name, fault));
}

// Empty only if there is no text of that name. A text that is there but cannot be read, or borrows
// from a missing one, ends the program.
std::optional<Rig> rig_from_text(std::string_view name) {
    const std::string_view text = rig_text_by_name(name);
    if (text.empty()) return {};
    std::string whole;
    if (const std::string_view source = clips_source(text); !source.empty()) {
        const std::string_view clips = rig_text_by_name(source);
        if (clips.empty()) rig_fault(name, fmt::format("clips of {}: no such rig", source));
        whole = text_with_clips(text, clips);
    }
    auto rig = rig_read(whole.empty() ? text : whole);
    if (!rig) rig_fault(name, rig.error());
    return std::move(*rig);
}

// Every length has to grow alike, the stride and the shifts in the clips too, or feet and joints
// would no longer fit the larger body.
void rig_enlarge(Rig& rig, float scale) {
    for (Vec3& position : rig.positions) position *= scale;
    for (RigPart& part : rig.parts) part.pivot *= scale;
    for (Vec3& centre : rig.part_centres) centre *= scale;
    for (RigClip& clip : rig.clips) {
        clip.stride *= scale;
        for (RigTrack& track : clip.tracks)
            for (RigKey& key : track.keys) key.translation *= scale;
    }
    for (RigRope& rope : rig.ropes) {
        rope.anchor *= scale;
        if (rope.end) rope.end->point *= scale;
        rope.length *= scale;
        rope.thickness *= scale;
    }
    rig.radius *= scale;
    rig.height *= scale;
}

std::vector<NamedRig> rigs_load_all() {
    std::vector<NamedRig> rigs;
    for (const EmbeddedFile& file : embedded_files("rigs"))
        rigs.push_back({file.name.substr(0, file.name.size() - FILE_END.size()), {}});
    for (const std::string_view giant : GIANTS) rigs.push_back({giant, {}});
    // The list has its full size by now, so each task writes to its own entry and nothing moves. A
    // rig that fails to load keeps its default value.
    parallel_for(rigs.size(), [&](size_t i) {
        if (auto rig = rig_load(rigs[i].name)) rigs[i].rig = std::move(*rig);
    });
    return rigs;
}

}  // namespace

std::string_view rig_text_by_name(std::string_view name) {
    return embedded_file("rigs", std::string(name).append(FILE_END));
}

std::optional<Rig> rig_load(std::string_view name) {
    if (name.ends_with(GIANT)) {
        auto rig = rig_load(name.substr(0, name.size() - GIANT.size()));
        if (rig) rig_enlarge(*rig, GIANT_SCALE);
        return rig;
    }
    // Comes before the texts, so a chain body wins over a file of the same name.
    if (const auto body = chain_body_named(name)) return coil_rig_join(body->rank, body->kind);
    return rig_from_text(name);
}

std::span<const NamedRig> rigs_shared() {
    // Loaded once, by the first caller; others that arrive meanwhile wait for it.
    static const std::vector<NamedRig> rigs = rigs_load_all();
    return rigs;
}

// Null means that the name is not listed. The pointer leads into the given list and is good only
// as long as that is.
const Rig* rig_find_loaded(std::span<const NamedRig> rigs, std::string_view name) {
    const auto found = std::ranges::find(rigs, name, &NamedRig::name);
    return found == rigs.end() ? nullptr : &found->rig;
}
