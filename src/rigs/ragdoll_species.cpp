/*
 * Tells which parts of a rig fall as bodies of their own, and how each hangs on another. Tables of
 * limbs refer to their parents by name and take their joints from a small set of shared ones. A
 * lookup reduces the rig's name to that of a species, then walks its table from top to bottom and
 * turns the names of parents into indices. This works only if a parent stands above its limbs in
 * the table.
 */
#include "rigs/ragdoll_species.h"

#include <algorithm>
#include <span>

namespace {

// What a row of a table says about its joint. The flag saves rows: ragdoll_members adds the two
// lower parts of a leg by itself.
struct Joint {
    RagdollSocket socket{};
    bool is_leg = false;  // the part's own shin and foot follow it
};

// The limits that a kind of joint does not use stay 0.
constexpr Joint hinge(float lowest, float highest) {
    return {
        {RagdollJointKind::hinge, {lowest, highest}}
    };
}
// Both angles are given as positive numbers. mirrored_hinge_hold negates the first, so 38 and 28
// allow -38 to 28 degrees, and swaps them for limbs that point upward.
constexpr Joint foot(float down, float up) {
    return {
        {RagdollJointKind::mirrored_hinge, {down, up}}
    };
}
// The first four are the half widths of the oval in cone_hold, which divides by them, so none may
// be 0.
constexpr Joint cone(float forward, float back, float outward, float inward, float twist) {
    return {
        {RagdollJointKind::cone, {forward, back, outward, inward, twist}}
    };
}
// Keeps the hip's limits and only marks it, so any joint can carry a leg.
constexpr Joint leg(Joint hip) {
    return {hip.socket, true};
}

// The two directions share one oval: 24 degrees forward and 10 aside are half of each limit,
// together 0.71, and pass. 48 and 20 together make 1.41 and are scaled back to about 34 and 14.
constexpr Joint WAIST = cone(48, 22, 20, 20, 28);
constexpr Joint BLOCK = cone(9, 9, 9, 9, 12);  // hardly gives way
constexpr Joint NECK = cone(38, 32, 26, 26, 45);
constexpr Joint SIEGE_NECK = cone(22, 12, 8, 8, 35);
constexpr Joint JAW = foot(48, 6);
constexpr Joint TAIL = cone(40, 40, 45, 45, 15);
constexpr Joint PLATE = cone(46, 46, 58, 22, 18);
constexpr Joint DRILLER_BODY = cone(70, 50, 45, 45, 30);
constexpr Joint OBELISK_BODY = cone(55, 55, 40, 40, 20);
constexpr Joint TURRET_BODY = cone(60, 60, 50, 50, 40);
constexpr Joint SHOULDER = cone(150, 55, 85, 18, 50);
// A lower end above 0 keeps the bend from going through the straight line to the wrong side. The
// same holds for the knee.
constexpr Joint ELBOW = hinge(4, 140);
constexpr Joint HIP = cone(95, 32, 42, 14, 22);
constexpr Joint KNEE = hinge(6, 138);
constexpr Joint ANKLE = foot(38, 28);
constexpr Joint LEG = leg(HIP);
// Forward and back are equal, so front and hind legs can share it.
constexpr Joint SPREAD_LEG = leg(cone(62, 62, 30, 12, 12));  // of four and more

// A part that falls as a body of its own, the earlier one that it hangs on, and how.
struct Limb {
    std::string_view part{};
    std::string_view parent{};
    Joint joint{};
};

// Shins and feet have rows of their own here, under their own names, so the thighs take HIP. With
// LEG each thigh would get a second shin and foot.
constexpr auto MARINE = std::to_array<Limb>({
    {"body",    "chassis", WAIST   },
    {"head",    "body",    NECK    },
    {"thigh_l", "chassis", HIP     },
    {"shin_l",  "thigh_l", KNEE    },
    {"foot_l",  "shin_l",  ANKLE   },
    {"arm_l",   "body",    SHOULDER},
    {"fore_l",  "arm_l",   ELBOW   },
    {"thigh_r", "chassis", HIP     },
    {"shin_r",  "thigh_r", KNEE    },
    {"foot_r",  "shin_r",  ANKLE   },
    {"arm_r",   "body",    SHOULDER},
    {"fore_r",  "arm_r",   ELBOW   },
});

struct Pair {
    std::string_view right{};
    std::string_view left{};
};
// The common build of two legs and two arms, where only the waist and some part names differ. Its
// eight rows become 13 members: the chassis, the eight, and a shin and a foot for each leg.
constexpr std::array<Limb, 8> walker(Joint waist, Pair legs, Pair forearms) {
    return {
        {{"body", "chassis", waist},
         {"head", "body", NECK},
         {legs.right, "chassis", LEG},
         {"arm1", "body", SHOULDER},
         {forearms.right, "arm1", ELBOW},
         {legs.left, "chassis", LEG},
         {"arm-1", "body", SHOULDER},
         {forearms.left, "arm-1", ELBOW}}
    };
}
// The names of the same limbs in different rigs. They must match the parts exactly, as the shin
// and foot are named after the leg: hip1 leads to hip1_shin and hip1_foot.
constexpr Pair HIPS{"hip1", "hip-1"}, LEGS{"leg1", "leg-1"};
constexpr Pair FOREARMS{"fore1", "fore-1"}, ELBOWS{"elbow1", "elbow-1"};
constexpr auto GREY = walker(WAIST, HIPS, FOREARMS);
constexpr auto WARRIOR = walker(WAIST, LEGS, FOREARMS);
constexpr auto WARLOCK = walker(WAIST, LEGS, ELBOWS);
constexpr auto LOADER = walker(BLOCK, LEGS, FOREARMS);

constexpr auto VOIDTYRANT = std::to_array<Limb>({
    {"body",    "chassis", WAIST   },
    {"head",    "body",    NECK    },
    {"leg_r",   "chassis", LEG     },
    {"bicep_r", "body",    SHOULDER},
    {"elbow_r", "bicep_r", ELBOW   },
    {"fist_r",  "elbow_r", ANKLE   },
    {"leg_l",   "chassis", LEG     },
    {"bicep_l", "body",    SHOULDER},
    {"elbow_l", "bicep_l", ELBOW   },
    {"fist_l",  "elbow_l", ANKLE   },
});

// Every leg adds two members, so these six rows give 15 with the chassis.
constexpr auto SIEGE = std::to_array<Limb>({
    {"body",   "chassis", BLOCK     },
    {"head",   "body",    SIEGE_NECK},
    {"hip_rf", "chassis", SPREAD_LEG},
    {"hip_lf", "chassis", SPREAD_LEG},
    {"hip_rb", "chassis", SPREAD_LEG},
    {"hip_lb", "chassis", SPREAD_LEG},
});

constexpr auto SPITTER = std::to_array<Limb>({
    {"body",  "chassis", BLOCK},
    {"jaw",   "body",    JAW  },
    {"leg1",  "chassis", LEG  },
    {"leg-1", "chassis", LEG  },
});

constexpr auto STALKER = std::to_array<Limb>({
    {"body",     "chassis", BLOCK     },
    {"head",     "body",    NECK      },
    {"tail",     "chassis", TAIL      },
    {"leg1_1",   "chassis", SPREAD_LEG},
    {"leg-1_1",  "chassis", SPREAD_LEG},
    {"leg1_-1",  "chassis", SPREAD_LEG},
    {"leg-1_-1", "chassis", SPREAD_LEG},
});

// The last two rows must remain a pair of legs, since OVERLORD is a view of the first six and
// simply leaves them out. In full it gives 21 members, the most of all tables; solve_contact_pairs
// has room for 40 bodies.
constexpr auto BROODMOTHER = std::to_array<Limb>({
    {"body",  "chassis", BLOCK     },
    {"head",  "body",    NECK      },
    {"legr0", "chassis", SPREAD_LEG},
    {"legl0", "chassis", SPREAD_LEG},
    {"legr1", "chassis", SPREAD_LEG},
    {"legl1", "chassis", SPREAD_LEG},
    {"legr2", "chassis", SPREAD_LEG},
    {"legl2", "chassis", SPREAD_LEG},
});
// The same with two legs less.
constexpr auto OVERLORD = std::span(BROODMOTHER).first(6);

constexpr auto GARDENER = std::to_array<Limb>({
    {"body",   "chassis", BLOCK   },
    {"head",   "body",    NECK    },
    {"boom",   "body",    SHOULDER},
    {"reach",  "boom",    ELBOW   },
    {"wrist",  "reach",   ANKLE   },
    {"cannon", "body",    NECK    },
    {"pod-1",  "body",    BLOCK   },
    {"pod1",   "body",    BLOCK   },
});

constexpr auto DRILLER = std::to_array<Limb>({
    {"body", "chassis", DRILLER_BODY},
    {"head", "body",    NECK        },
    {"drum", "body",    BLOCK       },
});

constexpr auto ARSENAL = std::to_array<Limb>({
    {"race",           "chassis",        BLOCK   },
    {"head",           "race",           NECK    },
    {"elbow_cannon",   "race",           SHOULDER},
    {"hand_cannon",    "elbow_cannon",   ELBOW   },
    {"elbow_saw",      "race",           SHOULDER},
    {"hand_saw",       "elbow_saw",      ELBOW   },
    {"elbow_spear",    "race",           SHOULDER},
    {"hand_spear",     "elbow_spear",    ELBOW   },
    {"elbow_launcher", "race",           SHOULDER},
    {"hand_launcher",  "elbow_launcher", ELBOW   },
});

constexpr auto OBELISK = std::to_array<Limb>({
    {"body",      "chassis", OBELISK_BODY},
    {"segment2",  "body",    NECK        },
    {"segment0",  "body",    BLOCK       },
    {"carriagel", "body",    PLATE       },
    {"carriager", "body",    PLATE       },
});

constexpr auto WRAITH = std::to_array<Limb>({
    {"body",    "chassis", BLOCK},
    {"head",    "body",    NECK },
    {"linkr",   "body",    PLATE},
    {"linkl",   "body",    PLATE},
    {"mantler", "body",    PLATE},
    {"mantlel", "body",    PLATE},
    {"trainr",  "body",    PLATE},
    {"trainl",  "body",    PLATE},
    {"back",    "body",    PLATE},
    {"keel",    "body",    PLATE},
});

constexpr auto TURRET = std::to_array<Limb>({
    {"body",    "chassis", TURRET_BODY},
    {"gun",     "body",    BLOCK      },
    {"head",    "body",    NECK       },
    {"armor_l", "body",    PLATE      },
    {"armor_r", "body",    PLATE      },
    {"hatch",   "body",    BLOCK      },
});

// The limbs are only a view, so the tables behind them have to live as long as the program, as the
// constants above do.
struct Species {
    std::string_view rig{};
    std::span<const Limb> limbs{};
};
// Rigs are listed without their rank, because species_name removes it before the search. Several
// rigs may point to one table.
constexpr auto SPECIES = std::to_array<Species>({
    {"marine",           MARINE     },
    {"grey",             GREY       },
    {"lasher",           GREY       },
    {"brute",            WARRIOR    },
    {"warrior",          WARRIOR    },
    {"warlock",          WARLOCK    },
    {"loader",           LOADER     },
    {"boss_voidtyrant",  VOIDTYRANT },
    {"siege",            SIEGE      },
    {"spitter",          SPITTER    },
    {"stalker",          STALKER    },
    {"boss_overlord",    OVERLORD   },
    {"boss_broodmother", BROODMOTHER},
    {"gardener",         GARDENER   },
    {"driller",          DRILLER    },
    {"arsenal",          ARSENAL    },
    {"obelisk",          OBELISK    },
    {"wraith",           WRAITH     },
    {"turret",           TURRET     },
});

// Ranks and the colours of marines share their species.
std::string_view species_name(std::string_view rig_name) {
    // At most one rank is taken off, the one at the very end: brute_champion becomes brute.
    for (const std::string_view rank : {"_armoured", "_champion"}) {
        if (!rig_name.ends_with(rank)) continue;
        rig_name.remove_suffix(rank.size());
        break;
    }
    // The start of the name is enough for marines, whatever follows it. Other names must match an
    // entry in full.
    return rig_name.starts_with("marine") ? "marine" : rig_name;
}

}  // namespace

// Builds the list in the order of the table, so that a parent's index is below that of its limbs.
// For the grey, hip1 is member 3 with parent 0, its shin 4 with parent 3, its foot 5 with parent
// 4, and arm1 is 6 with parent 1.
std::vector<RagdollMember> ragdoll_members(std::string_view rig_name) {
    const auto species = std::ranges::find(SPECIES, species_name(rig_name), &Species::rig);
    if (species == SPECIES.end()) return {};
    // The root has no joint; its parent stays 0, which is its own index.
    std::vector<RagdollMember> members{{.part = "chassis"}};
    for (const auto& [part, parent, joint] : species->limbs) {
        // Searches only what was added so far. A parent that is misspelt or stands further down
        // would yield the new member's own index.
        const auto trunk = std::ranges::find(members, parent, &RagdollMember::part);
        members.push_back({std::string(part), size_t(trunk - members.begin()), joint.socket});
        if (!joint.is_leg) continue;
        // The size is read before the new member goes in, so one less is the leg itself here, and
        // the shin in the next line.
        members.push_back({std::string(part) + "_shin", members.size() - 1, KNEE.socket});
        members.push_back({std::string(part) + "_foot", members.size() - 1, ANKLE.socket});
    }
    return members;
}
