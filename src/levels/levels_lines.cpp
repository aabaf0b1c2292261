/*
 * Turns one line of a level text into an entry of the level. level_parse_entity_line splits the
 * text, finds the row of LINE_KINDS that has its first word and calls the reader of that row,
 * which takes the remaining words through the line_ functions. These never stop a reader: they
 * note the first refusal in the EntityLine and hand back zeros, so readers run on and may add
 * entries even from a refused line. Only at the end is that note turned into a message. Readers
 * that look up the floor need the grid to be in the level already.
 */
#include "levels/levels_lines.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <span>
#include <utility>

#include "base/numbers.h"
#include "base/tables.h"
#include "base/text.h"
#include "game/player.h"
#include "levels/levels_rooms.h"
#include "levels/world.h"
#include "rigs/rig.h"

namespace {

constexpr size_t MAX_TITANS = 8;
constexpr uint32_t LOOKS = 90;

// Level texts use the names that the code has for kinds. Refuses the line when none has this one.
template <class Kind>
Kind line_kind(EntityLine& line, std::string_view word) {
    constexpr auto& ALL = ENUM_NAMES<Kind>;
    // A "none" at the end of the names is no kind that a level may ask for, so it is neither
    // matched nor offered in the message.
    constexpr std::span WORDS = std::span(ALL).first(ALL.size() - (ALL.back() == "none"));
    const size_t index = size_t(std::ranges::find(WORDS, word) - WORDS.begin());
    // The position in the names is the value, so the kinds must count up from 0 in the order of
    // their names.
    if (index < WORDS.size()) return Kind(index);
    line_refuse(line, fmt::to_string(fmt::join(WORDS, ", ")));
    return Kind{};
}

size_t weapon_slot(EntityLine& line) {
    // A missing word comes back empty and might match a row without a word, but line_word has
    // refused the line by then.
    const auto found = std::ranges::find(WEAPON_AMMO_TABLE, line_word(line), &WeaponAmmo::word);
    if (found != WEAPON_AMMO_TABLE.end()) return found->slot;
    std::string words;
    for (const WeaponAmmo& weapon : WEAPON_AMMO_TABLE)
        if (!weapon.word.empty())
            words += fmt::format("{}{}", words.empty() ? "" : ", ", weapon.word);
    line_refuse(line, words);
    // The line is refused; this merely gives the reader a slot to go on with.
    return SHOTGUN;
}

Section& section_of(Level& level, uint8_t number) {
    // Sections count from 1 in the text and need not come in order: if 3 is named first, 1 and 2
    // are made empty beside it. The number must not be 0, or the index below wraps around. The
    // reference lasts until the next resize.
    if (level.sections.size() < number) level.sections.resize(number);
    return level.sections[number - 1u];
}

// KIND, KIND:RANK or KIND:RANK:giant
void read_spawn(Level& level, EntityLine& line) {
    const auto parts = text_split(line_word(line), ':');
    const auto kind = line_kind<SpawnKind>(line, parts[0]);
    const auto rank =
        parts.size() > 1 ? line_kind<MachineRank>(line, parts[1]) : MachineRank::common;
    if (parts.size() > 2) {
        if (parts[2] != "giant" || !is_boss_kind(machine_kind_of(kind))) line_refuse(line);
        // Giants are indices into the things, so this has to happen before the thing itself is
        // added.
        level.giants.push_back(level.things.size());
    }
    const Vec2 at = line_point(line);
    level.things.push_back({at.x, at.z, kind, rank});
}

void read_cache(Level& level, EntityLine& line) {
    const auto kind = line_kind<SpawnKind>(line, line_word(line));
    // The reverse of a wave, which takes machines only.
    if (machine_kind_of(kind) != MachineKind::none) line_refuse(line);
    const Vec2 at = line_point(line);
    level.caches.push_back(level.things.size());
    level.things.push_back({at.x, at.z, kind});
}

void read_gun(Level& level, EntityLine& line) {
    const size_t weapon = weapon_slot(line);
    const Vec2 at = line_point(line);
    level.guns.push_back({weapon, at_height(at, level_floor_at(level, at))});
}

void read_vault(Level& level, EntityLine& line) {
    const size_t weapon = weapon_slot(line);
    Vec2 at = line_point(line);
    const float yaw = line_degrees(line);
    // Whole numbers name a cell and mean its middle.
    const Cell cell = world_cell_at(at);
    // "5 7" lands exactly on the corner of its cell and moves to the middle, while "5.25 7" stays
    // where it is. Comparing floats for equality works because line_cells does the same
    // multiplication. Both numbers must be whole for the move.
    if (at == Vec2{float(cell.x) * CELL_SIZE, float(cell.z) * CELL_SIZE}) at = cell_centre(cell);
    level.vaults.push_back(
        {.weapon = weapon, .pos = at_height(at, world_floor_at(level, cell)), .yaw = yaw});
}

void read_kit(Level& level, EntityLine& line) {
    Kit kit;
    kit.name = line_word(line);
    // Must follow the name at once, as it blames the word taken last. An unknown rig does not
    // refuse the line by itself; the kit is still added, and only a caller that refuses idle words
    // gets to hear of it.
    if (rig_text_by_name(kit.name).empty()) line_pass_over(line);
    kit.pos = line_place(line);
    kit.yaw = line_degrees(line);
    kit.scale = line_number(line);
    level.kits.push_back(std::move(kit));
}

// What a prop does besides standing there.
void read_prop_role(Level& level, EntityLine& line, size_t prop) {
    if (!line_has_more(line)) return;
    const std::string_view role = line_word(line);
    if (role == "pylon") {
        level.pylons.push_back(prop);
    } else if (role == "breaker") {
        // Braces evaluate from left to right. A breaker may have number 0, while the number of a
        // bridge must be above it.
        level.breakers.push_back({prop, line_byte(line)});
    } else if (role == "bridge") {
        level.bridge_switches.push_back({prop, line_group(line)});
    } else {
        line_pass_over(line, "pylon, breaker, bridge");
    }
}

void read_prop(Level& level, EntityLine& line) {
    const std::string_view word = line_word(line);
    // "chain" is a second word for a strut and not among the choices that a refusal lists.
    const auto kind = line_kind<PropKind>(line, word == "chain" ? "strut" : word);
    const Vec2 at = line_point(line);
    const float rotation = line_degrees(line);
    // Only the scale is read inside the call. The order in which arguments are evaluated is open,
    // so a second read here could swap the words.
    const size_t number = level_add_prop(level, kind, rotation, line_number(line));
    level.props[number].pos = at;
    read_prop_role(level, line, number);
}

void read_titan(Level& level, EntityLine& line) {
    TitanSpot titan;
    titan.kind = line_kind<TitanKind>(line, line_word(line));
    titan.pos = line_point(line);
    // The angle has no word of its own: a number right behind the point is taken for it.
    if (line_next_is_number(line)) titan.yaw = line_degrees(line);
    while (line_has_more(line)) {
        const std::string_view option = line_word(line);
        if (option == "boss") {
            titan.boss = true;
        } else if (option == "route") {
            // Takes points while two numbers lie ahead. "route 3 4 5" gives one point and leaves
            // the 5 to the outer loop, which refuses it as an option.
            while (line_next_is_number(line) && line_next_is_number(line, 1))
                titan.route.push_back(line_point(line));
            // No word was taken since "route", so that is the one the message names.
            if (titan.route.empty()) line_refuse(line);
        } else {
            line_refuse(line, "route, boss");
        }
    }
    // Checked before adding: the eighth titan still fits, the ninth refuses the line.
    if (level.titans.size() == MAX_TITANS)
        line_refuse_whole(line, fmt::format("more than {} titans", MAX_TITANS));
    level.titans.push_back(std::move(titan));
}

// Takes all that is left, blanks included.
std::string_view line_rest(EntityLine& line) {
    if (!line_has_more(line)) return {};
    // The words are views into the text, so the distance between the pointers is the offset of the
    // next word. That holds only while both look at the same characters.
    const auto next = size_t(line.words[line.at].data() - line.text.data());
    // Counts the remaining words as taken, or they would be called idle later.
    line.at = line.words.size();
    return text_trim(line.text.substr(next));
}

void read_zone(Level& level, EntityLine& line) {
    const int x0 = line_cell(line), z0 = line_cell(line);
    const int x1 = line_cell(line), z1 = line_cell(line);
    // Set directly, because line_refuse would blame Z1, which is fine. Without a wrong word the
    // message says that one is missing.
    if (!line_has_more(line)) line.refused = true;  // it has no name
    level.zones.push_back({x0, z0, x1, z1, std::string(line_rest(line))});
}

void read_pad(Level& level, EntityLine& line) {
    const Vec2 at = line_point(line);
    const float power = line_number(line);
    // Catches an unreadable number too, which came back as 0; the first refusal then stands.
    if (power <= 0) line_refuse(line);
    level.pads.push_back({at_height(at, level_floor_at(level, at)), power});
}

void read_exit(Level& level, EntityLine& line) {
    const Vec2 at = line_point(line);
    level.exit = at_height(at, level_floor_at(level, at));
}

void read_start(Level& level, EntityLine& line) {
    level.start = line_point(line);
    level.start_yaw = line_degrees(line);
}

void read_look(Level& level, EntityLine& line) {
    const auto look = text_number<uint32_t>(line_word(line));
    if (!look || *look >= LOOKS) line_refuse(line);
    level.look = look;
}

void read_seed(Level& level, EntityLine& line) {
    const auto seed = text_number<uint64_t>(line_word(line));
    const auto depth = text_number<uint32_t>(line_word(line));
    if (!seed || !depth) line_refuse(line);
    level.seed = {seed.value_or(0), depth.value_or(0)};
}

void read_brief(Level& level, EntityLine& line) {
    // May be empty without refusing the line, and a later brief replaces an earlier one.
    level.brief = line_rest(line);
}
void read_fuses(Level& level, EntityLine& line) {
    level.fuse_word = line_rest(line);
}
void read_relays(Level& level, EntityLine& line) {
    level.relay_word = line_rest(line);
}

void read_hall(Level& level, EntityLine& line) {
    const uint8_t number = line_group(line);
    const int x0 = line_cell(line), z0 = line_cell(line);
    const int x1 = line_cell(line), z1 = line_cell(line);
    // A refused line may carry section 0, which section_of cannot take.
    if (!line.refused) section_of(level, number).halls.push_back({x0, z0, x1, z1});
}

// KIND or KIND:RANK
void read_wave(Level& level, EntityLine& line) {
    const uint8_t number = line_group(line);
    const auto parts = text_split(line_word(line), ':', 2);
    const MachineKind kind = machine_kind_of(line_kind<SpawnKind>(line, parts[0]));
    if (kind == MachineKind::none) line_refuse(line);
    const auto rank =
        parts.size() > 1 ? line_kind<MachineRank>(line, parts[1]) : MachineRank::common;
    const Vec2 at = line_point(line);
    // Guarded for the same reason as a hall: the section may be 0.
    if (!line.refused) section_of(level, number).wave.push_back({at.x, at.z, kind, rank});
}

// Nothing ties the description to the reader. Whoever changes the words that a reader takes must
// change the text beside it, as messages and level_line_kinds show it.
struct LineKind {
    std::string_view word;
    std::string_view wants;  // behind it
    void (*read)(Level& level, EntityLine& line);
};
// The first row with the word wins, so each word may stand here once. The order is the one in
// which messages list the kinds.
constexpr auto LINE_KINDS = std::to_array<LineKind>({
    {"spawn",   "KIND[:RANK[:giant]] X Z",                                read_spawn  },
    {"cache",   "PICKUP X Z",                                             read_cache  },
    {"gun",     "WEAPON X Z",                                             read_gun    },
    {"vault",   "WEAPON X Z ANGLE",                                       read_vault  },
    {"kit",     "RIG X Z HEIGHT ANGLE SCALE",                             read_kit    },
    {"prop",    "KIND X Z ANGLE SCALE [...]",                             read_prop   },
    {"titan",   "KIND X Z [ANGLE] [route X Z ...] [boss]",                read_titan  },
    {"zone",    "X0 Z0 X1 Z1 NAME",                                       read_zone   },
    {"pad",     "X Z POWER",                                              read_pad    },
    {"exit",    "X Z",                                                    read_exit   },
    {"start",   "X Z ANGLE",                                              read_start  },
    {"look",    "NUMBER",                                                 read_look   },
    {"seed",    "SEED DEPTH",                                             read_seed   },
    {"brief",   "TEXT",                                                   read_brief  },
    {"fuses",   "WORD",                                                   read_fuses  },
    {"relays",  "WORD",                                                   read_relays },
    {"hall",    "SECTION X0 Z0 X1 Z1",                                    read_hall   },
    {"wave",    "SECTION KIND[:RANK] X Z",                                read_wave   },
    {"lamp",    "X Z HEIGHT RRGGBB POWER RANGE HALO [...]",               read_lamp   },
    {"door",    "X0 Z0 X1 Z1 AXIS [...]",                                 read_door   },
    {"eye",     "X Z HEIGHT ANGLE SWEEP SECONDS TILT CONE RANGE SECTION", read_eye    },
    {"lift",    "X Z FROM TO",                                            read_lift   },
    {"closet",  "NUMBER pickup|step|fuses|relay|drain ...",               read_closet },
    {"bridge",  "NUMBER HEIGHT STYLE X Z ...",                            read_bridge },
    {"slab",    "NUMBER HEIGHT STYLE X Z ...",                            read_slab   },
    {"rubble",  "NUMBER HEIGHT STYLE X Z ...",                            read_rubble },
    {"drain",   "NUMBER hole X Z valve X Z ANGLE [secs SECONDS]",         read_drain  },
    {"crane",   "X Z HEIGHT ANGLE",                                       read_crane  },
    {"hoist",   "X Z HEIGHT ANGLE SUPPORTS",                              read_hoist  },
    {"propped", "X Z HEIGHT ANGLE",                                       read_propped},
    {"chained", "X Z HEIGHT ANGLE ANCHOR_X ANCHOR_Z",                     read_chained},
    {"storm",   "X Z RADIUS",                                             read_storm  },
    {"meteor",  "X Z RADIUS",                                             read_meteor },
});

void refuse_idle_words(EntityLine& line) {
    if (line_has_more(line)) {
        // line_pass_over blames the word taken last, so one is taken first. An idle word noted
        // earlier by the reader stays the one that is reported.
        line_word(line);
        line_pass_over(line);
    }
    // Turns the note into a refusal, so that the message is built as for any wrong word.
    line.refused = !line.idle.word.empty();
    line.wrong = line.idle;
}

std::string kinds_text() {
    // These four have no row in the table and are therefore written out.
    std::string text = "name, size, outdoor, sky";
    for (const LineKind& kind : LINE_KINDS) text += fmt::format(", {}", kind.word);
    return text;
}

std::string wrong_word_text(const WrongWord& wrong) {
    // A refusal without a word comes from line_word running out, or from a zone without a name.
    if (wrong.word.empty()) return "a word is missing";
    if (wrong.choices.empty()) return fmt::format("not \"{}\"", wrong.word);
    return fmt::format("not \"{}\" but one of {}", wrong.word, wrong.choices);
}

EntityLine entity_line(std::string_view text) {
    // Nothing is copied: the words point into the text, which must outlive the line. Reading
    // starts at word 1, behind the kind.
    return {.text = text, .words = text_words(text)};
}

}  // namespace

void line_refuse(EntityLine& line, std::string_view choices) {
    if (line.refused) return;
    line.refused = true;
    // The word taken last is the one before the next. Where a word was missing, line_word has
    // refused already and this is not reached.
    if (line.at > 0 && line.at <= line.words.size())
        line.wrong = {line.words[line.at - 1], std::string(choices)};
}

void line_refuse_whole(EntityLine& line, std::string_view why) {
    if (line.refused) return;
    line.refused = true;
    line.why = why;
}

void line_pass_over(EntityLine& line, std::string_view choices) {
    // Keeps the first idle word only. At least one word must have been taken.
    if (line.idle.word.empty()) line.idle = {line.words[line.at - 1], std::string(choices)};
}

bool line_has_more(const EntityLine& line) {
    return line.at < line.words.size();
}

bool line_next_is_number(const EntityLine& line, size_t ahead) {
    const size_t at = line.at + ahead;
    // Looks without taking, so a reader can decide whether an optional part is there.
    return at < line.words.size() && text_number<float>(line.words[at]);
}

std::string_view line_word(EntityLine& line) {
    if (line_has_more(line)) return line.words[line.at++];
    // The position stays at the end, so each further read comes back empty and numbers become 0.
    line.refused = true;
    return {};
}

float line_number(EntityLine& line) {
    const auto number = text_number<float>(line_word(line));
    if (!number) line_refuse(line);
    return number.value_or(0);
}

float line_cells(EntityLine& line) {
    return line_number(line) * CELL_SIZE;
}

float line_degrees(EntityLine& line) {
    return line_number(line) * (PI / 180);
}

int line_cell(EntityLine& line) {
    // 2.9 becomes 2 and -0.5 becomes 0.
    return truncate_to<int>(line_number(line));
}

uint8_t line_byte(EntityLine& line) {
    const auto number = text_number<uint8_t>(line_word(line));
    if (!number) line_refuse(line);
    return number.value_or(0);
}

uint8_t line_group(EntityLine& line) {
    const uint8_t number = line_byte(line);
    if (number == 0) line_refuse(line);
    return number;
}

Vec2 line_point(EntityLine& line) {
    // Read in a statement of its own, so that the first word is x.
    const float x = line_cells(line);
    return {x, line_cells(line)};
}

Vec3 line_place(EntityLine& line) {
    const Vec2 at = line_point(line);
    // The height is not multiplied by the size of a cell: "2 3 40" lies 40 units up.
    return at_height(at, line_number(line));
}

std::vector<std::string> level_line_kinds() {
    std::vector<std::string> kinds;
    for (const LineKind& kind : LINE_KINDS)
        kinds.push_back(fmt::format("{} {}", kind.word, kind.wants));
    return kinds;
}

std::string level_parse_entity_line(Level& level, std::string_view text, IdleWords idle) {
    EntityLine line = entity_line(text);
    if (line.words.empty()) return "nothing to place";
    const auto kind = std::ranges::find(LINE_KINDS, line.words[0], &LineKind::word);
    if (kind == LINE_KINDS.end())
        return fmt::format("no line begins with \"{}\" but with one of {}", line.words[0],
                           kinds_text());
    kind->read(level, line);
    // Comes after the reader, which must have had its chance at every word, and leaves a real
    // refusal alone.
    if (idle == IdleWords::refuse && !line.refused) refuse_idle_words(line);
    if (!line.refused) return {};
    // Goes first, since such a line has no wrong word and would be said to miss one.
    if (!line.why.empty()) return line.why;
    // "pad 1 2 x" gives: not "x"; it is pad X Z POWER.
    return fmt::format("{}; it is {} {}", wrong_word_text(line.wrong), kind->word, kind->wants);
}
