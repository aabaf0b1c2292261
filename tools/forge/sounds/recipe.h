#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "listing.h"

// Recipes of sounds, as assets/sounds/README.md explains them.

// Where a value stands at some moment: "900", "320~1300" drawn anew each time, "x1.8" times the
// point before, "46@.08" at that time.
struct Point {
    float low = 0;
    float high = 0;
    bool is_factor = false;
    std::optional<float> time{};  // seconds
};

// "150>46@.08": a value on its way. Most have one point and stay there.
using Course = std::vector<Point>;

struct BlockKind;

// "bp 900>1700 1.3". What makes or changes a sound.
struct Block {
    const BlockKind* kind = nullptr;
    std::string word{};  // a material or vowels
    std::vector<Course> values{};
};

// Events of a layer: a count of them at random, or those of a pattern that repeats.
struct Repeats {
    int count = 0;
    std::vector<std::optional<float>> pattern{};  // semitones up; nothing is a rest
    float step = 0;                               // seconds
};

struct Layer {
    size_t number = 0;  // through the whole recipe with its families
    float start = 0;    // seconds
    std::optional<float> length{};
    float level = 0;  // dB
    std::optional<Repeats> repeats{};
    float event_length = 0.25f;

    // In place of a first block, with its frequencies and times multiplied.
    std::vector<Layer> family{};
    float pitch = 1;
    float stretch = 1;

    std::vector<Block> chain{};  // of every event, if there are any
    std::vector<Block> whole{};  // after a double bar: of all events together
};

struct Recipe {
    std::vector<Layer> layers{};
    std::vector<Block> sum{};  // works on all layers together
    size_t layer_count = 0;    // with those of the families
    std::string text{};        // what it was read from, families included
};

// Ends the program at a word that cannot be read, and names it and the sound.
Recipe recipe_read(std::string_view name, std::string_view text,
                   const std::vector<SoundFamily>& families);
