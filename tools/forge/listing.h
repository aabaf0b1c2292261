#pragma once

#include <string>
#include <vector>

// What assets/sounds/sounds.txt says of a sound: the line of its numbers, then its recipe.
struct ListedSound {
    std::string name{};
    int category = 0;
    int variants = 0;
    float gain = 0;  // dB
    float range = 0;
    float jitter = 0;
    int priority = 0;
    float seconds = 0;
    int rate = 0;  // Hz
    bool is_loop = false;
    std::string recipe{};
};

// A track of assets/sounds/music.txt.
struct ListedTrack {
    std::string name{};
    size_t samples = 0;
    bool is_loop = false;
    std::string recipe{};
};

// Layers that recipes name as `&name`.
struct SoundFamily {
    std::string name{};
    std::string recipe{};
};

struct SoundListing {
    std::vector<SoundFamily> families{};
    std::vector<ListedSound> sounds{};
    std::vector<ListedTrack> tracks{};
};

// Reads both files of the folder. Ends the program at a line that cannot be read, and names it.
SoundListing sound_listing_read(const std::string& folder);
