/*
 * Renders a recipe by adding its layers into one signal and running the closing blocks over the
 * sum. A layer is either one steady stretch or a series of events, and both come from
 * chain_render, which calls layer_add again for the layers of a family. The Stage handed down
 * carries rate, pitch and stretch by value, but the generators behind it are shared and move on
 * with every draw. The order of draws is therefore part of the result.
 */
#include "render.h"

#include <algorithm>
#include <cmath>

#include "audio/loudness.h"
#include "base/hashes.h"

namespace {

constexpr uint64_t VARIANT_APART = 0xd1b54a32d192ed03;
constexpr uint64_t LAYER_APART = 0x632be59bd9b4e019;

constexpr float LAYER_FADE = 0.004f;  // seconds
constexpr float EVENT_FADE = 0.01f;

size_t samples_in(float seconds, const Stage& stage) {
    // Negative times count as 0, since a negative float must not be turned into a size_t.
    return size_t(std::max(seconds * stage.stretch * stage.rate, 0.0f));
}

// Declared early because chain_render and layer_add call each other.
void layer_add(std::span<float> sum, const Layer& layer, Stage stage);

void end_fade(Signal& signal, size_t length) {
    length = std::min(length, signal.size());
    for (size_t i = 0; i < length; ++i) signal[signal.size() - 1 - i] *= float(i) / float(length);
}

void peak_set(Signal& signal, float decibels) {
    const float peak = peak_of(signal);
    // Silence has no peak to divide by and stays silent.
    if (peak == 0) return;
    const float factor = factor_of_decibels(decibels) / peak;
    for (float& sample : signal) sample *= factor;
}

// What makes the sound and what changes it, up to a double bar.
Signal chain_render(const Layer& layer, size_t samples, const Stage& stage) {
    Signal signal(samples);
    Stage inner = stage;
    inner.pitch *= layer.pitch;
    inner.stretch *= layer.stretch;
    // The pitch and stretch of a layer reach only its family; its own chain runs with the stage it
    // was given.
    for (const Layer& part : layer.family) layer_add(signal, part, inner);
    for (const Block& block : layer.chain) block_run(signal, block, stage);
    return signal;
}

struct Event {
    size_t start = 0;
    float level = 0;  // dB
    float semitones = 0;
};

std::vector<Event> random_events(int count, size_t length, const Stage& stage) {
    std::vector<Event> events;
    for (int i = 0; i < count; ++i) {
        const float draw = draw_unit(stage);
        // The power draws events towards the beginning, 0.25 becoming 0.125, and later ones are
        // quieter, by 6 dB half way. A loop has no beginning to favour, so its events are spread
        // evenly and do not fade.
        const float place = stage.is_loop ? draw : std::pow(draw, 1.5f);
        const float fading = stage.is_loop ? 0 : 12 * place;
        events.push_back({size_t(place * float(length)), -12 * draw_unit(stage) - fading});
    }
    return events;
}

std::vector<Event> pattern_events(const Repeats& repeats, size_t length, const Stage& stage) {
    // Counted in double and rounded afresh for each event, so that long patterns do not drift. The
    // step must be above 0 for the loop below to end.
    double step = double(repeats.step) * stage.stretch * stage.rate;
    // A loop takes a whole number of steps: 10000 samples with a step of 3000 hold 3.33, so 3
    // steps of 3333.3 are used and the seam keeps the beat.
    if (stage.is_loop) step = double(length) / std::max(std::round(double(length) / step), 1.0);
    std::vector<Event> events;
    for (size_t i = 0; std::round(double(i) * step) < double(length); ++i) {
        const auto semitones = repeats.pattern[i % repeats.pattern.size()];
        // A rest takes its time but draws nothing.
        if (!semitones) continue;
        events.push_back({size_t(std::round(double(i) * step)), -2 * draw_unit(stage), *semitones});
    }
    return events;
}

// In a loop the end of an event is heard at the beginning.
void event_add(Signal& signal, const Signal& sound, size_t start, bool is_loop) {
    for (size_t i = 0; i < sound.size(); ++i) {
        const size_t place = start + i;
        if (place >= signal.size() && !is_loop) return;
        // The signal is not empty here, as layer_add returns before it would ask for 0 samples.
        signal[place % signal.size()] += sound[i];
    }
}

Signal events_render(const Layer& layer, size_t samples, const Stage& stage) {
    // The length limits where events begin; the last ones may sound beyond it.
    const size_t length =
        layer.length ? std::min(samples_in(*layer.length, stage), samples) : samples;
    const Repeats& repeats = *layer.repeats;
    const std::vector<Event> events = repeats.pattern.empty()
                                          ? random_events(repeats.count, length, stage)
                                          : pattern_events(repeats, length, stage);
    const size_t event_length = samples_in(layer.event_length, stage);
    const size_t fade = std::min(event_length / 8, size_t(EVENT_FADE * stage.rate));
    Signal signal(samples);
    for (const Event& event : events) {
        Stage inner = stage;
        // An event has an end of its own even in a loop, and event_add carries it over the seam.
        inner.is_loop = false;
        inner.pitch *= std::exp2(event.semitones / 12);
        // Rendered anew for each event, so that random blocks draw something different each time.
        Signal sound = chain_render(layer, event_length, inner);
        peak_set(sound, event.level);
        end_fade(sound, fade);
        event_add(signal, sound, event.start, stage.is_loop);
    }
    return signal;
}

Signal steady_render(const Layer& layer, size_t samples, const Stage& stage) {
    // Without a length the layer runs to the end unfaded, which leaves the seam of a loop whole.
    if (!layer.length) return chain_render(layer, samples, stage);
    Signal signal = chain_render(layer, std::min(samples_in(*layer.length, stage), samples), stage);
    end_fade(signal, size_t(LAYER_FADE * stage.rate));
    return signal;
}

void layer_add(std::span<float> sum, const Layer& layer, Stage stage) {
    // From here on draws come from this layer's own generator, so more draws in one layer do not
    // change the others.
    stage.layer = layer.number;
    const size_t start = samples_in(layer.start, stage);
    if (start >= sum.size()) return;
    const size_t samples = sum.size() - start;
    Signal signal =
        layer.repeats ? events_render(layer, samples, stage) : steady_render(layer, samples, stage);
    for (const Block& block : layer.whole) block_run(signal, block, stage);
    // A spread of 0.08 moves the level by up to 0.96 dB either way.
    peak_set(signal, layer.level + 12 * stage.spread * draw_signed(stage));
    for (size_t i = 0; i < signal.size(); ++i) sum[start + i] += signal[i];
}

}  // namespace

Signal recipe_render(const Recipe& recipe, const Rendering& how) {
    // The last generator draws what all layers share.
    std::vector<uint64_t> generators(recipe.layer_count + 1);
    const uint64_t first = fnv_64(how.name) + how.variant * VARIANT_APART;
    // Unsigned sums wrap, so each pair of variant and layer gets its own start, the same in every
    // run.
    for (size_t i = 0; i < generators.size(); ++i) generators[i] = first + i * LAYER_APART;
    const Stage plain{.rate = how.rate,
                      .is_loop = how.is_loop,
                      .generators = generators,
                      .layer = recipe.layer_count};
    Stage varied = plain;
    varied.spread = how.spread;
    // Half the spread, in octaves: 0.14 shifts the pitch by up to 0.07 octaves, or 0.84 semitones.
    varied.pitch = std::exp2(how.spread * draw_signed(plain) / 2);
    varied.stretch = 1 + how.spread * draw_signed(plain) / 2;

    Signal signal(how.samples);
    for (const Layer& layer : recipe.layers) layer_add(signal, layer, varied);
    // The closing blocks run with the plain stage, untouched by the pitch and stretch of the
    // variant.
    for (const Block& block : recipe.sum) block_run(signal, block, plain);
    return signal;
}
