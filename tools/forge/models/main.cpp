/*
 * Turns each rig into text models, one for every picture of its group. `main` opens the rig
 * folder, lists the groups, builds their texts in parallel, and then numbers and writes them in
 * list order. Each group goes through `texts_of`, which poses the rig once for every picture,
 * tidies the shared mesh and prints each frame. A model's number is its position in the output, so
 * the order of the groups matters.
 */
#include <fmt/format.h>

#include <algorithm>

#include "base/fatal.h"
#include "base/parallel.h"
#include "content_out.h"
#include "gfx/weapon_looks.h"
#include "mesh.h"
#include "rig_files.h"

// Bakes the rigs into rigid models, which the simple renderer draws and which stand in where a rig
// is missing.

namespace {

constexpr size_t MOST_FACES = 1000;

constexpr std::string_view MARINES[] = {"marine_green", "marine_red", "marine_yellow",
                                        "marine_blue"};
constexpr std::string_view MACHINES[] = {
    "grey",   "warrior", "brute",         "spitter",          "stalker",
    "wraith", "warlock", "boss_overlord", "boss_broodmother", "boss_voidtyrant"};
constexpr std::string_view PROPS[] = {"decor_crate", "decor_barrel",  "decor_console",
                                      "decor_pipes", "decor_reactor", "decor_pod",
                                      "decor_cocoon"};

// When an action is caught.
enum class Moment { start, blow, end };

struct Picture {
    std::string_view action;
    Moment moment;
};
constexpr Picture RESTING[] = {
    {"idle", Moment::start}
};
constexpr Picture FIGHTING[] = {
    {"idle",   Moment::start},
    {"walk",   Moment::start},
    {"attack", Moment::blow },
    {"death",  Moment::end  },
};

Rig rig_named(std::string_view name) {
    auto rig = rig_load(name);
    if (!rig) fatal(fmt::format("no rig {}", name));
    return std::move(*rig);
}

// `blow` takes the time of the first event named hit, fire or launch, and falls back to the clip's
// start when there is none.
float moment_time(const RigClip& clip, Moment moment) {
    if (moment == Moment::start) return 0;
    if (moment == Moment::end) return clip_length(clip);
    const auto blow = std::ranges::find_if(clip.events, [](const RigEvent& event) {
        return event.name == "hit" || event.name == "fire" || event.name == "launch";
    });
    return blow == clip.events.end() ? 0 : blow->time;
}

MeshPose pose_of(const Rig& rig, const Picture& picture) {
    const auto found = anim_resolve_action_clip(rig.clips, picture.action, 0, {});
    // An empty pose still takes its place in the list, so frame k of the mesh goes on matching
    // picture k, which `main` relies on for the names.
    if (!found) return {};
    return {.layers = {{found->clip, moment_time(rig.clips[found->clip], picture.moment), 1}}};
}

Mesh mesh_of(std::string_view name, std::span<const Picture> pictures) {
    const Rig rig = rig_named(name);
    std::vector<MeshPose> poses;
    for (const Picture& picture : pictures) poses.push_back(pose_of(rig, picture));
    Mesh mesh;
    mesh_add(mesh, rig, poses, true);
    return mesh;
}

// With a shotgun in the hand.
Mesh marine_mesh(std::string_view name) {
    Mesh mesh = mesh_of(name, RESTING);
    const Rig marine = rig_named(name);
    const auto mount = rig_part(marine, "weapon");
    if (!mount) fatal(fmt::format("{} holds no weapon", name));
    const MeshPose stance = pose_of(marine, RESTING[0]);
    // The weapon is moved by the mount's pivot first and then by the mount's posed matrix, so it
    // follows the hand.
    const PartMatrix hand = rig_pose_evaluate(marine, stance.layers, {})[*mount];
    const MeshPose held{
        .seat = hand * PartMatrix{{}, marine.parts[*mount].pivot}
    };
    // Passes one pose because the marine has one frame; `mesh_add` sets the frame count to the
    // number of poses given.
    mesh_add(mesh, rig_named("weapon_shotgun"), {held}, false);
    return mesh;
}

// What the program finds under the numbers from 0 on.
struct Group {
    std::string_view rig;
    std::span<const Picture> pictures;
};

// One picture takes one number: the marines get 0 to 3, the ten machines with four pictures each 4
// to 43, the props 44 to 50, and the weapons follow from 51. A new name in an early list shifts
// all later numbers.
std::vector<Group> groups_in_order() {
    std::vector<Group> groups;
    for (const std::string_view name : MARINES) groups.push_back({name, RESTING});
    for (const std::string_view name : MACHINES) groups.push_back({name, FIGHTING});
    for (const std::string_view name : PROPS) groups.push_back({name, RESTING});
    for (const WeaponLook& weapon : WEAPON_LOOKS) groups.push_back({weapon.rig, RESTING});
    return groups;
}

std::vector<std::string> texts_of(const Group& group) {
    Mesh mesh = group.rig.starts_with("marine") ? marine_mesh(group.rig)
                                                : mesh_of(group.rig, group.pictures);
    mesh_tidy(mesh, MOST_FACES);
    std::vector<std::string> texts;
    for (size_t i = 0; i < mesh.frames.size(); ++i) texts.push_back(model_text(mesh, i));
    return texts;
}

}  // namespace

// forge_models OUT ASSETS: "00-marine_green.model", "04-grey-idle.model" ...
int main(int, char** words) {
    const std::string out = words[1];
    rig_files_open(out + "/rigs");
    const std::vector<Group> groups = groups_in_order();
    std::vector<std::vector<std::string>> texts(groups.size());
    // Each call writes its own slot of a vector sized beforehand, so no lock is needed and the
    // finishing order doesn't show.
    parallel_for(groups.size(), [&](size_t i) { texts[i] = texts_of(groups[i]); });

    std::vector<ContentFile> files;
    for (size_t i = 0; i < groups.size(); ++i) {
        for (size_t k = 0; k < texts[i].size(); ++k)
            files.push_back({fmt::format("{:02}-{}-{}.model", files.size(), groups[i].rig,
                                         groups[i].pictures[k].action),
                             texts[i][k]});
    }
    content_write(out, "models", std::move(files));
}
