/*
 * Draws a rig and its clips as one sheet of pictures. Without clip names the top shows the figure
 * from several sides and as outlines, and below it comes a strip of poses for each clip. With
 * names, only the strips of those clips are drawn, and larger. A last word ending in .png is taken
 * off first as the path, so it is not mistaken for a clip.
 */
#include <fmt/format.h>

#include <algorithm>

#include "rigs/anim.h"
#include "show.h"
#include "studio.h"

namespace {

constexpr int POSES = 10;  // of each clip
constexpr float QUARTER = 1.5707964f;

// The clip must be an element of rig.clips and not a copy, because its index is worked out from
// its address.
Figure figure_at(const Rig& rig, const RigClip& clip, float time, float yaw) {
    return figure_of(rig,
                     {
                         {size_t(&clip - rig.clips.data()), time, 1}
    },
                     yaw);
}

// From ahead and aside, from behind, from the side; and as outlines of 30 and 150 rows.
void looks_paste(StudioPicture& sheet, const Rig& rig, int side) {
    // Half a turn shows the front and 0 the back; 0.62 radians turns the figure about 36 degrees
    // aside.
    const float yaws[] = {2 * QUARTER - 0.62f, 0.62f, QUARTER};
    for (int i = 0; i < 3; ++i) {
        const Figure figure = figure_of(rig, {}, yaws[i]);
        picture_paste(sheet, studio_lit({figure}, camera_for(rig, 1.4f), side, side), i * side, 0);
    }
    const StudioCamera flat = camera_flat(rig);
    int y = 0;
    for (const float yaw : {2 * QUARTER, QUARTER}) {
        const Figure figure = figure_of(rig, {}, yaw);
        // Enlarged 5 times, 30 rows fill the same 150 pixels as the outline beside it. Steps of
        // 160 leave a gap of 10.
        picture_paste(sheet, studio_outline({figure}, flat, 30, 30), 3 * side, y, 5);
        picture_paste(sheet, studio_outline({figure}, flat, 150, 150), 3 * side + 160, y);
        y += 160;
    }
}

void clip_paste(StudioPicture& sheet, const Rig& rig, const RigClip& clip, float yaw, int side,
                int y) {
    StudioCamera camera = camera_for(rig, 1);
    camera.zoom *= 0.75f;  // room for raised arms
    // A looping clip is shown at 0, 0.1 and so on to 0.9 of its length, any other in ninths from 0
    // to 1, so that its end pose is seen.
    for (int i = 0; i < POSES; ++i) {
        // A loop ends where it begins, so its last picture is the one before that.
        const float share = float(i) / float(clip.looping ? POSES : POSES - 1);
        const Figure figure = figure_at(rig, clip, clip_length(clip) * share, yaw);
        picture_paste(sheet, studio_lit({figure}, camera, side, side), i * side, y);
    }
}

// Without clips all of them. What warns a marine is also shown from ahead, for there the marine
// stands.
int rig_show(Words words) {
    std::string path = "rig.png";
    if (!words.empty() && words.back().ends_with(".png")) {
        path = words.back();
        words = words.first(words.size() - 1);
    }
    const auto rig = words.empty() ? std::nullopt : rig_load(words[0]);
    if (!rig) {
        fmt::print(stderr, "no such rig\n");
        return 1;
    }
    struct Strip {
        // Points into the loaded rig, which has to outlive the strips.
        const RigClip* clip;
        float yaw;
    };
    std::vector<Strip> strips;
    for (const RigClip& clip : rig->clips) {
        // There is at least the rig's name here, or no rig would have been loaded, so leaving out
        // the first word is valid.
        const bool chosen = std::ranges::count(words.subspan(1), clip.name) > 0;
        if (words.size() > 1 && !chosen) continue;
        strips.push_back({&clip, QUARTER});
        if (chosen || clip.name.starts_with("windup"))
            strips.push_back({&clip, 2 * QUARTER - 0.3f});
    }
    // In full the looks need 480 * 3 + 320 = 1760 pixels and the strips 180 * 10 = 1800, so the
    // strips set the width. The height is at least 1, as names that fit no clip leave no strips.
    const int looks = words.size() > 1 ? 0 : 480, side = words.size() > 1 ? 240 : 180;
    StudioPicture sheet = picture_new(std::max(side * POSES, looks * 3 + 320),
                                      std::max(looks + int(strips.size()) * side, 1));
    if (looks) looks_paste(sheet, *rig, looks);
    int y = looks;
    for (const auto& [clip, yaw] : strips) {
        fmt::print("{} {:.2f} s\n", clip->name, clip_length(*clip));
        clip_paste(sheet, *rig, *clip, yaw, side, y);
        y += side;
    }
    picture_save(sheet, path);
    return 0;
}

const bool added =
    show_add({"rig", "NAME [CLIP ...] [PNG]", "a rig and its clips, pose by pose", rig_show});

}  // namespace
