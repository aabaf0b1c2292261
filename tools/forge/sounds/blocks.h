#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "recipe.h"

using Signal = std::vector<float>;

// Where and how a block works. Factors of all frequencies and times around it have been multiplied.
struct Stage {
    float rate = 0;  // Hz
    bool is_loop = false;
    float pitch = 1;
    float stretch = 1;
    float spread = 0;                  // how much the variants of a sound differ
    std::span<uint64_t> generators{};  // one for each layer
    size_t layer = 0;
};

// From 0 to 1, and from -1 to 1.
float draw_unit(const Stage& stage);
float draw_signed(const Stage& stage);

// Values that move have a knot every 32 samples.
constexpr size_t KNOT = 32;

struct Moves {
    std::vector<float> knots{};
    float start() const { return knots[0]; }
    float at(size_t sample) const { return knots[sample / KNOT]; }
    float between(size_t sample) const {
        const float* knot = knots.data() + sample / KNOT;
        return knot[0] + (knot[1] - knot[0]) * float(sample % KNOT) / KNOT;
    }
};

// Random values at equal distances and smooth ways between them. In a loop the end joins the start.
struct RandomCurve {
    std::vector<float> points{};
    float points_per_sample = 0;
    float at(size_t sample) const;
};
RandomCurve random_curve(float points_per_second, float low, float high, size_t samples,
                         const Stage& stage);

// The place within the cycle, 0 to 1, at each sample. Loops have whole cycles.
Signal cycles_of(const Moves& frequency, float start, size_t samples, const Stage& stage);

enum class Unit : uint8_t {
    none,
    frequency,
    tone,  // a frequency that is in tune with the others in every variant
    time,
    plain,
};

struct Parameter {
    Unit unit = Unit::none;
    float fallback = 0;
    bool is_needed = false;
};

constexpr size_t MOST_PARAMETERS = 3;

struct Call {
    std::string_view word{};
    std::vector<Moves> values{};  // all parameters, those left out too
};

struct BlockKind {
    std::string_view name;
    bool (*word_fits)(std::string_view word);  // of the word that comes first, if there is one
    void (*run)(Signal& signal, const Call& call, const Stage& stage);
    std::array<Parameter, MOST_PARAMETERS> parameters;
};

// Null when there is none of that name.
const BlockKind* block_kind(std::string_view name);

// It has the values that its kind needs, and no more.
bool block_fits(const Block& block);

void block_run(Signal& signal, const Block& block, const Stage& stage);

// Sources fill the signal.
void click_make(Signal& signal, const Call& call, const Stage& stage);
void noise_make(Signal& signal, const Call& call, const Stage& stage);
void sine_make(Signal& signal, const Call& call, const Stage& stage);
void saw_make(Signal& signal, const Call& call, const Stage& stage);
void square_make(Signal& signal, const Call& call, const Stage& stage);

// Loudness and shape.
void envelope_apply(Signal& signal, const Call& call, const Stage& stage);
void volume_apply(Signal& signal, const Call& call, const Stage& stage);
void tremolo_apply(Signal& signal, const Call& call, const Stage& stage);
void ring_modulate(Signal& signal, const Call& call, const Stage& stage);
void wobble_apply(Signal& signal, const Call& call, const Stage& stage);
void drive_apply(Signal& signal, const Call& call, const Stage& stage);
void crush_apply(Signal& signal, const Call& call, const Stage& stage);

// What remembers.
void low_pass(Signal& signal, const Call& call, const Stage& stage);
void high_pass(Signal& signal, const Call& call, const Stage& stage);
void band_pass(Signal& signal, const Call& call, const Stage& stage);
void resonate(Signal& signal, const Call& call, const Stage& stage);
void speak(Signal& signal, const Call& call, const Stage& stage);
void echo_apply(Signal& signal, const Call& call, const Stage& stage);
void room_apply(Signal& signal, const Call& call, const Stage& stage);

bool is_material(std::string_view word);
bool is_vowels(std::string_view word);
