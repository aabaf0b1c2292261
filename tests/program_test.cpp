/*
 * Runs the real program through a shell, with its files in a temporary folder and something in its
 * surroundings missing or broken. Its output is read line by line until it ends, and a test may
 * step in once the awaited words appear. What is checked is what it said, its exit code and the
 * progress it left on disk.
 */
#include <fmt/format.h>
#include <gtest/gtest.h>
#include <sys/wait.h>

#include <array>
#include <csignal>
#include <cstdio>
#include <functional>

#include "base/text.h"
#include "platform/files.h"
#include "temporary_folder.h"
#include "test_display.h"

namespace {

struct ProgramEnd {
    bool said = false;
    int exit_code = -1;
};

// Starts the game with its files in that folder and waits for its end. Once it has said the words,
// its process is handed on.
ProgramEnd program_run(const TemporaryFolder& folder, std::string_view environment,
                       std::string_view words, std::string_view says,
                       const std::function<void(pid_t)>& act) {
    // The first line is the number of the process.
    const std::string command = fmt::format(
        "echo $$; export LOCALAPPDATA={}; exec env {} '{}' {} 2>&1", folder.path.string(),
        environment, (program_folder().value() / "vantrell").string(), words);
    // Both the shell and env replace themselves by exec, so the number echoed first stays that of
    // the game and a signal sent to it reaches the game directly.
    std::FILE* output = popen(command.c_str(), "r");
    ProgramEnd end;
    std::array<char, 1000> line{};
    const char* first = std::fgets(line.data(), line.size(), output);
    const pid_t process = text_number<pid_t>(text_trim(first)).value();
    while (std::fgets(line.data(), line.size(), output)) {
        // Reading goes on after the words are found, as the output must be drained to its end
        // before the exit code is fetched; the process is handed on only once.
        if (end.said || !std::string_view(line.data()).contains(says)) continue;
        end.said = true;
        act(process);
    }
    end.exit_code = WEXITSTATUS(pclose(output));
    return end;
}

}  // namespace

TEST(Program, SaysWhatIsMissingAndEndsInGoodOrder) {
    test_display_start();
    struct Case {
        // Passed to env after the export, so the last case can override the folder.
        std::string_view environment;
        std::string_view words;
        std::string_view says;
        // Where this is false the game runs on without the missing part, and SIGTERM has to end
        // it.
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
        const TemporaryFolder folder;
        const ProgramEnd end = program_run(folder, environment, words, says, [&](pid_t process) {
            if (!ends_itself) kill(process, SIGTERM);
        });
        EXPECT_TRUE(end.said) << says;
        EXPECT_EQ(end.exit_code, exit_code) << says;
    }
}

TEST(Program, SavesAtItsEndTheProgressThatTheDiskRefused) {
    test_display_start();
    const TemporaryFolder folder;
    const std::filesystem::path files = folder.path / "Vantrell";
    // A plain file under the name of the folder makes the first save fail.
    ASSERT_TRUE(file_write(files, "no folder"));
    program_run(folder, "VK_ICD_FILENAMES=/nowhere", "--sector 4 --mute", "cannot write progress",
                [&](pid_t process) {
                    // The obstacle must go before the signal, since the save at the end is the one
                    // that has to succeed.
                    std::filesystem::remove(files);
                    kill(process, SIGTERM);
                });
    EXPECT_EQ(file_read(files / "progress.txt"), "1 4");
}
