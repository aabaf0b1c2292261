#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <mutex>
#include <string>

// The few values that hold for the whole process. The game, the sound, the network and both
// renderers read them; `app` alone writes them.

struct ScreenSettings {
    uint32_t fov = 74;        // degrees
    uint32_t view_bob = 100;  // percent
    uint32_t shake = 100;
    uint32_t crosshair = 1;
    bool show_fps = false;
};

// Shares: 1 is as loud or as strong as made.
struct AudioSettings {
    float volume = 1;  // of everything
    float music = 1;
    float effects = 1;
    float room = 1;
    float drive = 0.5f;
    float width = 1;

    bool operator==(const AudioSettings&) const = default;
};

struct VoiceSettings {
    std::array<bool, 4> mutes{};  // by seat
    float volume = 1;
    uint32_t microphone = 0;  // 0 for the system's choice, then the devices in their order
    bool on = true;           // off: neither speaks nor hears

    bool operator==(const VoiceSettings&) const = default;
};

// Settings that the main thread writes and other threads copy for each piece of their work.
template <class Record>
class SharedSettings {
public:
    Record read() const {
        const std::lock_guard lock(mutex);
        return record;
    }
    // For who must not wait: leaves `copy` as it was while the record is being written.
    void read_if_free(Record& copy) const {
        const std::unique_lock lock(mutex, std::try_to_lock);
        if (lock) copy = record;
    }
    // Disturbs nobody while nothing changes.
    void write(const Record& wanted) {
        if (record == wanted) return;
        const std::lock_guard lock(mutex);
        record = wanted;
    }

private:
    mutable std::mutex mutex;
    Record record{};
};

// A connection made slower than it is, in milliseconds.
struct NetLag {
    float round_trip = 0;
    float jitter = 0;  // at most, each way
};

// Who hears how the game runs elsewhere.
struct ReportSwitches {
    std::string host{};         // nobody when it is empty
    bool allowed = true;        // without it nothing is sent
    bool also_muted = false;    // a muted game is a test, and reports only when asked to
    bool from_a_maker = false;  // of the game; such reports are marked
};

// From the environment, read once at the start.
struct GameSwitches {
    bool predict = true;
    bool predict_log = false;
    bool titans = true;
    bool voice_is_a_tone = false;  // in place of the microphone
    NetLag lag{};                  // for guests
    ReportSwitches reports{};
};

inline size_t PICTURE_SCALE = 2;  // of the software picture, in steps of 320 x 200
inline float FRAME_RATE = 0;      // smoothed
inline ScreenSettings SCREEN_SETTINGS;
inline SharedSettings<AudioSettings> AUDIO_SETTINGS;
inline SharedSettings<VoiceSettings> VOICE_SETTINGS;
inline GameSwitches GAME_SWITCHES;
