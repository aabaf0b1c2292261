#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <mutex>

// The few values that hold for the whole process. The game, the sound and both renderers read them.

struct ScreenSettings {
    uint32_t fov = 74;        // degrees
    uint32_t view_bob = 100;  // percent
    uint32_t shake = 100;
    uint32_t crosshair = 1;
    bool show_fps = false;
};

struct AudioSettings {
    std::mutex mutex;
    float volume = 1;
    float music = 1;
    float effects = 1;
    float room = 1;
    float drive = 0.5f;
    float width = 1;
};

struct VoiceSettings {
    std::mutex mutex;
    std::array<bool, 4> mutes{};
    float volume = 1;
    uint32_t microphone = 0;
    bool on = true;
};

// From the environment; `main` reads them.
struct GameSwitches {
    bool predict = true;
    bool predict_log = false;
    bool titans = true;
};

inline size_t PICTURE_SCALE = 2;  // of the software picture, in steps of 320 x 200
inline float FRAME_RATE = 0;      // smoothed
inline ScreenSettings SCREEN_SETTINGS;
inline AudioSettings AUDIO_SETTINGS;
inline VoiceSettings VOICE_SETTINGS;
inline GameSwitches GAME_SWITCHES;
