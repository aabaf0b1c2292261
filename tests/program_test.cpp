#include <fmt/format.h>
#include <gtest/gtest.h>
#include <sys/wait.h>

#include <array>
#include <csignal>
#include <cstdio>

#include "base/text.h"
#include "platform/files.h"
#include "temporary_folder.h"
#include "test_display.h"

namespace {

struct ProgramEnd {
    bool said = false;
    int exit_code = -1;
};

// Starts the game with that environment and waits for its end. It is asked to end once it has said
// the words, unless it ends by itself.
ProgramEnd program_run(std::string_view environment, std::string_view words, std::string_view says,
                       bool ends_itself) {
    const TemporaryFolder folder;
    // The first line is the number of the process.
    const std::string command = fmt::format(
        "echo $$; export LOCALAPPDATA={}; exec env {} '{}' {} 2>&1", folder.path.string(),
        environment, (program_folder().value() / "vantrell").string(), words);
    std::FILE* output = popen(command.c_str(), "r");
    ProgramEnd end;
    std::array<char, 1000> line{};
    const char* first = std::fgets(line.data(), line.size(), output);
    const pid_t process = text_number<pid_t>(text_trim(first)).value();
    while (std::fgets(line.data(), line.size(), output)) {
        if (end.said || !std::string_view(line.data()).contains(says)) continue;
        end.said = true;
        if (!ends_itself) kill(process, SIGTERM);
    }
    end.exit_code = WEXITSTATUS(pclose(output));
    return end;
}

}  // namespace

TEST(Program, SaysWhatIsMissingAndEndsInGoodOrder) {
    test_display_start();
    struct Case {
        std::string_view environment;
        std::string_view words;
        std::string_view says;
        bool ends_itself;
        int exit_code;
    };
    const Case cases[] = {
        {"-u DISPLAY -u WAYLAND_DISPLAY", "--solo",                           "failed to create window", true,  1},
        {"SDL_AUDIODRIVER=nowhere",       "--solo",                           "no audio device",         false, 0},
        {"VK_ICD_FILENAMES=/nowhere",     "--solo --mute",                    "no GPU renderer (",       false, 0},
        {"LOCALAPPDATA=/proc/nowhere",    "--nonsense --port x --headless 1", "NET end",                 true,  0},
    };
    for (const auto& [environment, words, says, ends_itself, exit_code] : cases) {
        const ProgramEnd end = program_run(environment, words, says, ends_itself);
        EXPECT_TRUE(end.said) << says;
        EXPECT_EQ(end.exit_code, exit_code) << says;
    }
}
