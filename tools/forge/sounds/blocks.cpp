/*
 * Looks up sound blocks by name, checks their parameters and runs them on a signal. block_run
 * turns the course of each parameter into Moves, values at knots KNOT samples apart, and hands
 * them to the function of the block's kind. Random curves and cycle positions are helpers that
 * take the same stage. Random numbers come from the generator of the stage's current layer, and
 * each draw advances it, so adding or reordering draws changes what later ones yield.
 */
#include "blocks.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/random.h"

namespace {

constexpr Parameter FREQUENCY{.unit = Unit::frequency, .is_needed = true};
constexpr Parameter TONE{.unit = Unit::tone, .is_needed = true};
constexpr Parameter TIME{.unit = Unit::time, .is_needed = true};
constexpr Parameter PLAIN{.unit = Unit::plain, .is_needed = true};

constexpr Parameter plain_or(float fallback) {
    return {.unit = Unit::plain, .fallback = fallback};
}
constexpr Parameter frequency_or(float fallback) {
    return {.unit = Unit::frequency, .fallback = fallback};
}

constexpr Parameter NOTHING{};

constexpr bool (*NO_WORD)(std::string_view) = nullptr;

// Values are matched to parameters by position, so needed ones stand before those with a fallback,
// and NOTHING comes last because block_run stops at the first of them.
constexpr auto BLOCK_KINDS = std::to_array<BlockKind>({
    {"click", NO_WORD,     click_make,     FREQUENCY,       NOTHING,        NOTHING       },
    {"noise", NO_WORD,     noise_make,     NOTHING,         NOTHING,        NOTHING       },
    {"sin",   NO_WORD,     sine_make,      TONE,            plain_or(0),    NOTHING       },
    {"saw",   NO_WORD,     saw_make,       FREQUENCY,       plain_or(0),    NOTHING       },
    {"sqr",   NO_WORD,     square_make,    FREQUENCY,       plain_or(0),    plain_or(0.5f)},
    {"env",   NO_WORD,     envelope_apply, TIME,            TIME,           NOTHING       },
    {"vol",   NO_WORD,     volume_apply,   PLAIN,           NOTHING,        NOTHING       },
    {"am",    NO_WORD,     tremolo_apply,  FREQUENCY,       PLAIN,          plain_or(1)   },
    {"rm",    NO_WORD,     ring_modulate,  FREQUENCY,       NOTHING,        NOTHING       },
    {"wob",   NO_WORD,     wobble_apply,   FREQUENCY,       PLAIN,          NOTHING       },
    {"drv",   NO_WORD,     drive_apply,    PLAIN,           NOTHING,        NOTHING       },
    {"crush", NO_WORD,     crush_apply,    FREQUENCY,       NOTHING,        NOTHING       },
    {"lp",    NO_WORD,     low_pass,       FREQUENCY,       plain_or(0.7f), NOTHING       },
    {"hp",    NO_WORD,     high_pass,      FREQUENCY,       plain_or(0.7f), NOTHING       },
    {"bp",    NO_WORD,     band_pass,      FREQUENCY,       plain_or(0.7f), NOTHING       },
    {"ring",  is_material, resonate,       TONE,            TIME,           NOTHING       },
    {"vow",   is_vowels,   speak,          frequency_or(1), NOTHING,        NOTHING       },
    {"echo",  NO_WORD,     echo_apply,     TIME,            PLAIN,          FREQUENCY     },
    {"room",  NO_WORD,     room_apply,     TIME,            PLAIN,          NOTHING       },
});

// Even steps for the ear, where that is possible.
float way_between(float from, float to, float t) {
    // Equal ratios need both ends above 0. Halfway from 100 to 400 is 200 this way, where a
    // straight mix gives 250.
    return from > 0 && to > 0 ? from * std::pow(to / from, t) : mix(from, to, t);
}

float point_draw(const Point& point, const Stage& stage) {
    // A fixed point takes no draw, so turning it into a range shifts the later draws of its layer.
    if (point.low == point.high) return point.low;
    return way_between(point.low, point.high, draw_unit(stage));
}

float variation(Unit unit, const Stage& stage) {
    switch (unit) {
        case Unit::frequency:
            // The spread is in octaves from lowest to highest: a spread of 1 moves the pitch by up
            // to half an octave either way.
            return stage.pitch * std::exp2(stage.spread * draw_signed(stage) / 2);
        case Unit::tone:
            // Tones follow the stage's pitch without a random part, and take no draw.
            return stage.pitch;
        case Unit::time:
            return stage.stretch * (1 + stage.spread * draw_signed(stage));
        case Unit::none:
        case Unit::plain:
            return 1;
    }
    return 1;
}

struct Stop {
    float time = 0;
    float value = 0;
};

// Points without a time stand evenly between those that have one; the last one at the end.
void times_spread(std::vector<Stop>& stops, const Course& course, float stretch, float length) {
    // The first point counts as fixed and stays at 0, even if it names a time.
    const auto is_fixed = [&](size_t i) {
        return i == 0 || i + 1 == course.size() || course[i].time;
    };
    for (size_t i = 0, before = 0; i < stops.size(); ++i) {
        if (!is_fixed(i)) continue;
        // Written times are stretched, but the default end is the true length. Four points without
        // times over 3 seconds land on 0, 1, 2 and 3.
        if (i > 0) stops[i].time = course[i].time ? *course[i].time * stretch : length;
        for (size_t j = before + 1; j < i; ++j)
            stops[j].time =
                mix(stops[before].time, stops[i].time, float(j - before) / float(i - before));
        before = i;
    }
}

Moves moves_of(const Course& course, Unit unit, size_t samples, const Stage& stage) {
    std::vector<Stop> stops;
    float value = 0;
    for (const Point& point : course) {
        // A factor multiplies the previous point as it was before its variation, so 200 followed
        // by a factor of 2 means 400. A factor in first place has only 0 to multiply.
        value = point_draw(point, stage) * (point.is_factor ? value : 1);
        stops.push_back({0, value * variation(unit, stage)});
    }
    times_spread(stops, course, stage.stretch, float(samples) / stage.rate);

    // The course must have a point, since its last value fills all knots first; those past the
    // last stop simply keep it. The two extra knots let a reader interpolate up to the end of the
    // signal.
    Moves moves{.knots = std::vector<float>(samples / KNOT + 2, stops.back().value)};
    size_t next = 1;
    for (size_t knot = 0; knot < moves.knots.size() && next < stops.size(); ++knot) {
        const float time = float(knot * KNOT) / stage.rate;
        while (next < stops.size() && time >= stops[next].time) ++next;
        if (next == stops.size()) break;
        const Stop& from = stops[next - 1];
        const Stop& to = stops[next];
        // Stops already reached have been skipped, so the next one lies strictly later and the
        // divisor is above 0. Two stops at the same time therefore make a jump.
        moves.knots[knot] =
            way_between(from.value, to.value, (time - from.time) / (to.time - from.time));
    }
    return moves;
}

}  // namespace

float draw_unit(const Stage& stage) {
    return unit_of_bits(uint32_t(splitmix_draw(stage.generators[stage.layer]) >> 32));
}

float draw_signed(const Stage& stage) {
    return 2 * draw_unit(stage) - 1;
}

float RandomCurve::at(size_t sample) const {
    const float place = float(double(sample) * points_per_sample);
    // Holds the last samples in the final segment, as point + 1 must exist.
    const size_t point = std::min(size_t(place), points.size() - 2);
    return mix(points[point], points[point + 1], smooth(place - float(point)));
}

RandomCurve random_curve(float points_per_second, float low, float high, size_t samples,
                         const Stage& stage) {
    float count = points_per_second * float(samples) / stage.rate;
    // A loop needs a whole number of segments, at least one, so that its end can meet its start:
    // 2.6 becomes 3.
    if (stage.is_loop) count = std::max(std::round(count), 1.0f);
    RandomCurve curve{.points = std::vector<float>(size_t(count) + 2),
                      .points_per_sample = count / float(samples)};
    for (float& point : curve.points) point = mix(low, high, draw_unit(stage));
    // The end of the signal falls on this point, so the curve closes without a step.
    if (stage.is_loop) curve.points[size_t(count)] = curve.points[0];
    return curve;
}

Signal cycles_of(const Moves& frequency, float start, size_t samples, const Stage& stage) {
    double factor = 1 / double(stage.rate);
    if (stage.is_loop) {
        double total = 0;
        for (size_t i = 0; i < samples; ++i) total += frequency.between(i);
        // Bends the frequency slightly so that a loop holds whole cycles: 440.3 cycles become 440,
        // and anything below one becomes one.
        factor = std::max(std::round(total * factor), 1.0) / total;
    }
    Signal cycles(samples);
    double place = start;
    for (size_t i = 0; i < samples; ++i) {
        cycles[i] = float(place);
        place += frequency.between(i) * factor;
        // One subtraction is enough while a sample advances by less than a cycle. Wrapping keeps
        // the position small and so precise as a float.
        if (place >= 1) place -= 1;
    }
    return cycles;
}

// The result points into the constant table and is null for an unknown name.
const BlockKind* block_kind(std::string_view name) {
    const auto found = std::ranges::find(BLOCK_KINDS, name, &BlockKind::name);
    return found == BLOCK_KINDS.end() ? nullptr : found;
}

// Refuses both a missing needed value and a value too many. The kind must already be set.
bool block_fits(const Block& block) {
    const auto& parameters = block.kind->parameters;
    for (size_t i = 0; i < parameters.size(); ++i) {
        const bool is_given = i < block.values.size();
        if (is_given && parameters[i].unit == Unit::none) return false;
        if (!is_given && parameters[i].is_needed) return false;
    }
    return block.values.size() <= parameters.size();
}

void block_run(Signal& signal, const Block& block, const Stage& stage) {
    Call call{.word = block.word};
    for (size_t i = 0; i < MOST_PARAMETERS; ++i) {
        const Parameter& parameter = block.kind->parameters[i];
        if (parameter.unit == Unit::none) break;
        // Low and high are equal, so point_draw takes no draw, but the fallback still goes through
        // variation: the default of 1 for vow follows the stage's pitch.
        const Course fallback = {
            {parameter.fallback, parameter.fallback}
        };
        const Course& course = i < block.values.size() ? block.values[i] : fallback;
        call.values.push_back(moves_of(course, parameter.unit, signal.size(), stage));
    }
    block.kind->run(signal, call, stage);
}
