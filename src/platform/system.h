#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <thread>

// The process, its console and its threads. Any thread.

// None when the variable is unset or not valid UTF-8.
std::optional<std::string> environment(const std::string& name);

// One whole line, at once. Control characters in it become blanks, since parts of it may come from
// other machines.
void console_line(std::string_view line);

// What the maker calls the processor, empty when unknown.
std::string processor_name();

// Logical processors, at least 1.
unsigned processor_count();

// To be joined or detached; not joinable when the system grants no further thread. Names have at
// most 15 characters.
[[nodiscard]] std::thread thread_start(const std::string& name, std::function<void()> body);

// Runs the calling thread before all ordinary ones, as far as the system lets it.
void thread_urgent();

// Ends the process at once: other threads may still be at work, and taking their data apart under
// them would crash.
[[noreturn]] void program_end(int exit_code);

// While a sector is made, lists of many megabytes come and go. Taken from the system in large pages
// they cost a third of the time. The C library asks for the wish only when a program starts, so
// this starts the program once more, unless GLIBC_TUNABLES says something already. Before anything
// has been opened.
void memory_take_large_pages();
