/*
 * Runs Xvfb as a child process and lets tests send input to it and read pixels back. The screen
 * has to be started first, as that sets DISPLAY for the windows and for xdotool. screen_folder is
 * shared by all of it: it marks the screen as started and holds the file in which Xvfb keeps its
 * picture.
 */
#include "test_display.h"

#include <gtest/gtest.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace {

std::string screen_folder;

uint32_t big_endian(std::ifstream& file) {
    std::array<unsigned char, 4> bytes{};
    file.read(reinterpret_cast<char*>(bytes.data()), 4);
    return uint32_t(bytes[0]) << 24 | uint32_t(bytes[1]) << 16 | uint32_t(bytes[2]) << 8 | bytes[3];
}

}  // namespace

void test_display_start() {
    if (!screen_folder.empty()) return;
    screen_folder = std::filesystem::temp_directory_path() / ("screen-XXXXXX");
    ASSERT_TRUE(mkdtemp(screen_folder.data()));
    std::array<int, 2> pipe_ends{};
    ASSERT_EQ(pipe(pipe_ends.data()), 0);
    const pid_t owner = getpid();
    const pid_t server = fork();
    if (server == 0) {
        // Ends the server even if the tests crash and the exit handler never runs.
        prctl(PR_SET_PDEATHSIG, SIGTERM);
        dup2(pipe_ends[1], 3);
        // Xvfb picks a free display itself and writes its number and a line end to descriptor 3,
        // the pipe.
        execlp("Xvfb", "Xvfb", "-displayfd", "3", "-screen", "0", "1280x1024x24", "-nolisten",
               "tcp", "-noreset", "-fbdir", screen_folder.c_str(), nullptr);
        // Not exit(), which would run the exit handlers of the tests in this copy of the process.
        _exit(1);
    }
    // With this end open, the loop below would wait for ever if Xvfb failed to start.
    close(pipe_ends[1]);
    std::string number;
    for (char letter = 0; read(pipe_ends[0], &letter, 1) == 1 && letter != '\n';) number += letter;
    close(pipe_ends[0]);
    ASSERT_FALSE(number.empty()) << "Xvfb does not start";
    setenv("DISPLAY", (":" + number).c_str(), 1);
    unsetenv("SDL_VIDEODRIVER");
    // Static, as the function given to atexit can hold no captures.
    static const auto end = [owner, server] {
        if (getpid() != owner) return;  // a death test ends before us
        kill(server, SIGTERM);
        waitpid(server, nullptr, 0);
        std::filesystem::remove_all(screen_folder);
    };
    std::atexit([] { end(); });
}

void test_display_do(const std::string& xdotool_words) {
    ASSERT_EQ(std::system(("xdotool " + xdotool_words).c_str()), 0) << xdotool_words;
}

// The screen lies in a file of the X window dump format.
uint32_t test_display_pixel(int x, int y) {
    std::ifstream file(screen_folder + "/Xvfb_screen0", std::ios::binary);
    std::array<uint32_t, 25> header{};
    for (uint32_t& value : header) value = big_endian(file);
    constexpr size_t HEADER_SIZE = 0, BYTES_PER_LINE = 12, COLOURS = 19, COLOUR_SIZE = 12;
    // A row of 1280 pixels takes 5120 bytes, so pixel (10, 2) lies 10280 bytes behind the header
    // and the colour table. The header is big endian, while the pixel is read in the machine's own
    // order.
    const size_t row = size_t(y) * header[BYTES_PER_LINE];
    file.seekg(std::streamoff(header[HEADER_SIZE] + header[COLOURS] * COLOUR_SIZE + row) + x * 4);
    uint32_t pixel = 0;
    file.read(reinterpret_cast<char*>(&pixel), 4);
    return pixel & 0xFFFFFF;
}
