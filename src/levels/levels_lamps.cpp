/*
 * Reads the lines of lamps and eyes into the level. The readers take words off the EntityLine one
 * by one, so the order of the calls is the format of the line, and a bad word marks the line as
 * refused while reading goes on with zeros. A lamp has fixed parts first and then options until
 * the words run out. An eye adds two entries, itself and the lamp it shines with, tied by that
 * lamp's index in the level.
 */
#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <span>
#include <string_view>

#include "base/numbers.h"
#include "base/tables.h"
#include "base/text.h"
#include "base/trig.h"
#include "levels/levels_lines.h"

namespace {

constexpr Vec3 EYE_LIGHT{5.04f, 6.02f, 7};
constexpr float EYE_HALO = 15;

Vec3 colour_read(EntityLine& line) {
    const auto colour = text_number<uint32_t>(line_word(line), 16);
    if (!colour) line_refuse(line);
    return colour_of(colour.value_or(0));
}

void lamp_aim(Lamp& lamp, EntityLine& line) {
    const float x = line_number(line), y = line_number(line), z = line_number(line);
    // The lower bound keeps "aim 0 0 0" from dividing by zero. 3 0 4 has length 5 and becomes 0.6
    // 0 0.8.
    const float size = std::max(length(Vec3{x, y, z}), 0.0001f);
    lamp.aim = Vec3{x / size, y / size, z / size};
    // Kept as a cosine, so a wider cone has a smaller value: 60 degrees gives 0.5.
    lamp.cone = cosine(line_degrees(line));
    // Lets a later "shaft" through; an aim behind "shaft" makes the beam a spot again.
    lamp.beam = LampBeam::spot;
}

// "g1" follows gate 1, "-f3" shines until three fuses are found.
void lamp_wire(Lamp& lamp, EntityLine& line) {
    std::string_view wire = line_word(line);
    lamp.wire_direct = !wire.starts_with('-');
    if (!lamp.wire_direct) wire.remove_prefix(1);
    constexpr std::string_view LETTERS = "gfdr";  // from WireKind::gate on
    // A lone "-" is empty by now and has no first letter to look at.
    const size_t letter = wire.empty() ? LETTERS.npos : LETTERS.find(wire[0]);
    if (letter == LETTERS.npos) return line_refuse(line);
    const auto number = text_number<uint8_t>(wire.substr(1));
    if (!number) return line_refuse(line);
    // Works only while LETTERS and the kinds from gate on keep the same order: "-f3" has letter 1,
    // the kind after gate.
    lamp.wire = WireKind(letter + size_t(WireKind::gate));
    lamp.wire_number = *number;
}

void lamp_option(Lamp& lamp, EntityLine& line) {
    constexpr std::span MODES = std::span(ENUM_NAMES<LampMode>).subspan(1);  // all but steady
    const std::string_view option = line_word(line);
    const auto mode = std::ranges::find(MODES, option);
    if (mode != MODES.end()) {
        // The search left out steady, hence the 1 on top.
        lamp.mode = LampMode(mode - MODES.begin() + 1);
    } else if (option == "aim") {
        lamp_aim(lamp, line);
    } else if (option == "wire") {
        lamp_wire(lamp, line);
    } else if (option == "dark") {
        lamp.dark = true;
    } else if (option == "shaft" && lamp.beam != LampBeam::all_round) {
        lamp.beam = LampBeam::shaft;
    } else {
        line_refuse(line, fmt::format("{}, aim, shaft, wire, dark", fmt::join(MODES, ", ")));
    }
}

// Whether the light itself is restless, not only its strength.
bool mode_flickers(LampMode mode) {
    switch (mode) {
        case LampMode::steady:
        case LampMode::pulse:
        case LampMode::beacon:
            return false;
        case LampMode::faulty:
        case LampMode::dying:
            return true;
    }
    return false;
}

}  // namespace

void read_lamp(Level& level, EntityLine& line) {
    Lamp lamp;
    lamp.pos = line_place(line);
    lamp.colour = colour_read(line);
    lamp.colour *= line_number(line);
    lamp.range = line_number(line);
    lamp.size = line_number(line);
    while (line_has_more(line)) lamp_option(lamp, line);
    // Waits for the options, since one of them may set the mode.
    lamp.flickers = mode_flickers(lamp.mode);
    level.lamps.push_back(lamp);
}

void read_eye(Level& level, EntityLine& line) {
    Eye eye;
    eye.pos = line_place(line);
    eye.yaw = line_degrees(line);
    eye.sweep = line_degrees(line);
    // The phase is divided by the period below, so it must not be 0.
    eye.period = std::max(line_number(line), 1.0f);
    eye.pitch = line_degrees(line);
    eye.cone = line_degrees(line);
    eye.range = line_number(line);
    eye.section = line_byte(line);
    // Eyes in different places start at different points of their sweep, yet the same at each
    // load. An x of 1000 and z of 500 give 16.5, of which 0.5 remains: half a period.
    const float offset = 0.013f * eye.pos.x + 0.007f * eye.pos.z;
    eye.phase = (offset - std::trunc(offset)) * eye.period;
    const float turn = eye.phase / eye.period * TAU;
    // With a sweep of 45 degrees, a quarter of the period in, it looks 45 degrees to one side of
    // its yaw.
    eye.aim_yaw =
        eye.yaw + (eye.sweep < PI ? sine(turn) * eye.sweep : turn);  // swings, or goes round
    eye.aim_pitch = eye.pitch;
    // Taken before the lamp is added, when the size is still the index it will get.
    eye.lamp = level.lamps.size();
    level.eyes.push_back(eye);
    // A positive pitch looks down, hence the minus in the height of the aim.
    level.lamps.push_back({
        .pos = eye.pos,
        .colour = EYE_LIGHT,
        .range = eye.range,
        .size = EYE_HALO,
        .aim = Vec3{cosine(eye.aim_yaw) * cosine(eye.pitch), -sine(eye.pitch),
                    sine(eye.aim_yaw) * cosine(eye.pitch)},
        .cone = cosine(eye.cone),
        .beam = LampBeam::shaft,
    });
}
