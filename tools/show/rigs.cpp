/*
 * Draws the chosen rigs onto one sheet of pictures, prints their names and the rules they break,
 * and warns of machines whose outlines are too similar. rigs_show picks rigs by the start of their
 * names, works out faults and cards in parallel, then pastes and prints them in order on one
 * thread. The comparison in alike_print runs only when no names are given. Broken rules make the
 * exit code 1; outlines that look alike do not.
 */
#include <fmt/format.h>

#include <algorithm>

#include "base/parallel.h"
#include "enemies/kinds.h"
#include "rig_rules.h"
#include "rigs/rig.h"
#include "show.h"
#include "studio.h"

namespace {

constexpr float QUARTER = 1.5707964f;
constexpr int SIDE = 130;           // of a picture
// 130 * 7 / 2 is 455: three pictures of 130 side by side, then a column of 65 for two outlines of
// half the size, one above the other.
constexpr int CARD = SIDE * 7 / 2;  // three pictures and two outlines
constexpr int COLUMNS = 4;
constexpr int OUTLINE_ROWS = 20;  // as high as a common machine far away

StudioPicture card_of(const Rig& rig) {
    StudioPicture card = picture_new(CARD, SIDE);
    const float yaws[] = {2 * QUARTER - 0.5f, QUARTER, 0.5f};
    for (int i = 0; i < 3; ++i)
        picture_paste(card,
                      studio_lit({figure_of(rig, {}, yaws[i])}, camera_for(rig, 1.4f), SIDE, SIDE),
                      i * SIDE, 0);
    for (int i = 0; i < 2; ++i)
        picture_paste(card,
                      studio_outline({figure_of(rig, {}, i ? QUARTER : 2 * QUARTER)},
                                     camera_flat(rig), SIDE / 2, SIDE / 2),
                      3 * SIDE, i * SIDE / 2);
    return card;
}

// Kinds must be told apart by their outlines alone. The share of the pixels covered by one of the
// two, but not by both.
float outline_difference(const Rig& a, const Rig& b, float yaw) {
    // The taller rig sets the scale for both, so a difference in size counts as a difference in
    // outline. A tallest height of 100 gives 2.1 * 100 / 2 = 105.
    const float height = 2.1f * std::max(a.height, b.height) / 2;
    const StudioCamera camera{
        .eye = {-1000, height / 2, 0},
          .middle = {0,     height / 2, 0},
          .height = height
    };
    auto picture = [&](const Rig& rig) {
        return studio_outline({figure_of(rig, {}, yaw)}, camera, OUTLINE_ROWS * 2, OUTLINE_ROWS);
    };
    const StudioPicture first = picture(a), second = picture(b);
    float either = 0, both = 0;
    for (size_t i = 0; i < first.pixels.size(); ++i) {
        const bool in_first = first.pixels[i].x < 0.1f, in_second = second.pixels[i].x < 0.1f;
        either += in_first || in_second;
        both += in_first && in_second;
    }
    // With 200 pixels in either outline and 150 in both, this is 1 - 150 / 200 = 0.25. If neither
    // covers a pixel, the lower bound of 1 prevents a division by zero.
    return 1 - both / std::max(either, 1.0f);
}

void alike_print() {
    const std::span<const NamedRig> rigs = rigs_shared();
    for (size_t i = 0; i < MACHINE_NAMES.size(); ++i) {
        // Stopping before i compares each pair once and no kind with itself.
        for (size_t k = 0; k < i; ++k) {
            const std::string_view names[] = {MACHINE_NAMES[i].model[0], MACHINE_NAMES[k].model[0]};
            const Rig* const a = rig_find_loaded(rigs, names[0]);
            const Rig* const b = rig_find_loaded(rigs, names[1]);
            if (!a || !b) continue;  // chained bodies have no rig of their own
            const float front = outline_difference(*a, *b, 2 * QUARTER);
            const float side = outline_difference(*a, *b, QUARTER);
            // One confusing view is enough: 0.5 from the front and 0.2 from the side is reported.
            if (std::min(front, side) < 0.3f)
                fmt::print("{} and {} look alike from afar: {:.2f} {:.2f}\n", names[0], names[1],
                           front, side);
        }
    }
}

int rigs_show(Words words) {
    std::string path = "rigs.png";
    // The picture's path is cut off the words, or it would be taken for the start of a rig's name
    // below.
    if (!words.empty() && words.back().ends_with(".png")) {
        path = words.back();
        words = words.first(words.size() - 1);
    }
    std::vector<const NamedRig*> chosen;
    for (const NamedRig& entry : rigs_shared()) {
        const bool asked =
            words.empty() || std::ranges::any_of(words, [&](const std::string& word) {
                return entry.name.starts_with(word);
            });
        if (asked && !rig_text_by_name(entry.name).empty()) chosen.push_back(&entry);
    }
    // Both lists have their full size before the parallel loop, and each call writes only at its
    // own index. So no lock is needed and the order of the rigs is kept.
    std::vector<std::vector<std::string>> faults(chosen.size());
    std::vector<StudioPicture> cards(chosen.size());
    parallel_for(chosen.size(), [&](size_t i) {
        faults[i] = rig_faults(chosen[i]->name);
        cards[i] = card_of(chosen[i]->rig);
    });

    // Rounds up: 9 rigs in 4 columns need (9 + 3) / 4 = 3 rows. Where no rig was chosen, the sheet
    // still gets one empty row.
    const int rows = (int(chosen.size()) + COLUMNS - 1) / COLUMNS;
    StudioPicture sheet = picture_new(COLUMNS * CARD, std::max(rows, 1) * SIDE);
    for (size_t i = 0; i < chosen.size(); ++i) {
        picture_paste(sheet, cards[i], int(i) % COLUMNS * CARD, int(i) / COLUMNS * SIDE);
        fmt::print("{:<28}{}", chosen[i]->name, i % COLUMNS + 1 == COLUMNS ? "\n" : "");
    }
    fmt::print("\n");
    for (size_t i = 0; i < chosen.size(); ++i)
        for (const std::string& fault : faults[i]) fmt::print("{}: {}\n", chosen[i]->name, fault);
    if (words.empty()) alike_print();
    picture_save(sheet, path);
    return std::ranges::all_of(faults, &std::vector<std::string>::empty) ? 0 : 1;
}

const bool added = show_add(
    {"rigs", "[NAME ...] [PNG]", "all rigs from three sides, and the rules they break", rigs_show});

}  // namespace
