#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "game/settings.h"
#include "platform/udp.h"

// How a run meets the network.
enum class NetMode : uint8_t { solo, host, client, online };

constexpr uint16_t DEFAULT_PORT = 27777;

struct NetRole {
    NetMode mode = NetMode::solo;
    uint16_t port = DEFAULT_PORT;        // host
    SocketAddress address{};             // client: of the host
    std::vector<std::string> lobbies{};  // online: base addresses; without any nobody is looked for
    bool join_others = true;             // online: may move over to an older game when alone
};

struct PictureSize {
    size_t width = 0;
    size_t height = 0;
};

// What the command line asks for. Read once, never changed.
struct LaunchOptions {
    NetRole role{};
    std::string player_name{};
    bool name_given = false;                // on the command line
    std::optional<double> headless_secs{};  // a server without a window
    std::optional<double> sim_secs{};       // the determinism check
    bool scripted_input = true;             // of that check
    std::optional<double> bench_secs{};     // the benchmark
    std::optional<PictureSize> bench_size{};
    std::optional<std::string> style_path{};  // look settings of another file
    std::optional<uint32_t> sector{};
    std::optional<uint32_t> pixel_rows{};  // of the GPU's picture, 0 as many as the window has
    float speed = 1;
    bool bot = false;      // plays the server's own marine
    bool cpu = false;      // the software picture
    size_t cpu_scale = 2;  // 1 320 x 200, 2 640 x 400
    bool mute = false;
    bool no_pulse = false;
    bool arena = false;  // the proving ground
    bool offscreen = false;
    bool no_vsync = false;
};

// Understands the words behind the program's name. Unknown words and wrong values do nothing; later
// words win over earlier ones. The name comes from the environment when no word gives one.
LaunchOptions options_read(std::span<const std::string_view> words);

// What the environment asks for. A value that cannot be read does nothing.
GameSwitches switches_read();
