#pragma once

#include <functional>
#include <source_location>
#include <string>
#include <string_view>

// For mistakes of ours, never for a wrong file, datagram or typed word. Any thread.

struct Failure {
    std::string where;  // "src/game/shots.cpp:120", "exception", "signal 11"
    std::string message;
};

// Ends the program with exit code 1. Before that the hooks run, the crash note is written and one
// line goes to the error stream. Uncaught exceptions and failed checks of the standard library end
// here too; a fatal signal leaves the crash note alone.
[[noreturn]] void fatal(std::string_view message,
                        std::source_location place = std::source_location::current());

// The newest hook runs first. One that fails itself is left behind, and the first failure counts.
using FatalHook = std::function<void(const Failure&)>;
void fatal_add_hook(FatalHook hook);

// Once, before anything else. Without a path there is no crash note. The note has three lines: the
// given one, the place, and the message.
void fatal_install(const std::string& note_path, const std::string& first_line);

// The first thing that each other thread does, so that a stack overflow there leaves a note too.
void fatal_thread_begin();
