#include "base/fatal.h"

#include <backtrace.h>
#include <fcntl.h>
#include <fmt/format.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <mutex>
#include <span>
#include <string_view>
#include <thread>
#include <vector>

namespace {

std::mutex hooks_mutex;
std::vector<FatalHook> hooks;

// Prepared early, since a signal handler may not allocate.
std::array<char, 4096> note_path{};
std::array<char, 256> note_first_line{};

std::atomic<std::thread::id> failing_thread{};

void write_text(int file, const char* text) {
    size_t left = std::strlen(text);
    while (left > 0) {
        const ssize_t written = write(file, text, left);
        if (written <= 0) return;
        text += written;
        left -= size_t(written);
    }
}

// Uses nothing but system calls, so that signal handlers can write it too.
void note_write(const char* where, const char* message) {
    if (note_path[0] == 0) return;
    for (char* slash = std::strchr(note_path.data() + 1, '/'); slash;
         slash = std::strchr(slash + 1, '/')) {
        *slash = 0;
        mkdir(note_path.data(), 0777);
        *slash = '/';
    }
    const int file = open(note_path.data(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666);
    if (file < 0) return;
    const char* first_line = note_first_line.data();
    for (const char* text : {first_line, "\nat ", where, "\n", message, "\n"})
        write_text(file, text);
    close(file);
}

FatalHook newest_hook_take() {
    const std::lock_guard lock(hooks_mutex);
    if (hooks.empty()) return {};
    FatalHook hook = std::move(hooks.back());
    hooks.pop_back();
    return hook;
}

// A hook that fails comes here once more, and the remaining steps go on with the first failure.
[[noreturn]] void failure_end(Failure failure) {
    static Failure first;
    std::thread::id nobody{};
    if (failing_thread.compare_exchange_strong(nobody, std::this_thread::get_id()))
        first = std::move(failure);
    else if (nobody != std::this_thread::get_id())
        for (;;) pause();  // another thread is ending the program

    while (const FatalHook hook = newest_hook_take()) {
        try {
            hook(first);
        } catch (...) {
        }
    }
    note_write(first.where.c_str(), first.message.c_str());
    fmt::print(stderr, "vantrell stopped: {} ({})\n", first.message, first.where);
    std::fflush(nullptr);
    _exit(1);
}

[[noreturn]] void exception_end() {
    std::string message;
    try {
        if (const auto exception = std::current_exception()) std::rethrow_exception(exception);
    } catch (const std::exception& exception) {
        message = exception.what();
    } catch (...) {
    }
    failure_end({"exception", message});
}

struct Signal {
    int number;
    const char* where;
    const char* name;
};
constexpr auto SIGNALS = std::to_array<Signal>({
    {SIGSEGV, "signal 11", "SEGV"},
    {SIGBUS,  "signal 7",  "BUS" },
    {SIGFPE,  "signal 8",  "FPE" },
    {SIGILL,  "signal 4",  "ILL" },
    {SIGABRT, "signal 6",  "ABRT"},
});

#if !defined(__SANITIZE_ADDRESS__)  // the sanitizer reports these signals itself
void signal_note(int number) {
    if (failing_thread.load() == std::thread::id{}) {
        for (const Signal& row : SIGNALS)
            if (row.number == number) note_write(row.where, row.name);
    }
    raise(number);  // the handler is gone by now, so this ends the program
}

// Without a stack of its own the handler could not run after a stack overflow. A plain array would
// be part of each thread, and the sound library gives its threads no more memory than this.
void signal_stack_install() {
    thread_local std::vector<char> stack(65536);
    const stack_t place{.ss_sp = stack.data(), .ss_flags = 0, .ss_size = stack.size()};
    sigaltstack(&place, nullptr);
}

void signals_install() {
    signal_stack_install();
    struct sigaction action {};
    action.sa_handler = signal_note;
    action.sa_flags = SA_ONSTACK | int(SA_RESETHAND);
    for (const Signal& row : SIGNALS) sigaction(row.number, &action, nullptr);
}
#else
void signal_stack_install() {}
void signals_install() {}
#endif

// The compiler names files as seen from the build folder: "../../src/game/shots.cpp:120".
std::string place_text(std::string_view file, int line) {
    while (file.starts_with("../")) file.remove_prefix(3);
    return fmt::format("{}:{}", file, line);
}

// The innermost line of the game's own code that led here, past the standard library and this file.
// Empty without debug information.
std::string own_place() {
    const auto ignore_error = [](void*, const char*, int) {};
    const auto take_own = [](void* place, uintptr_t, const char* file, int line, const char*) {
        const std::string_view name = file ? file : "/";
        if (name.starts_with("/") || name.ends_with("base/fatal.cpp")) return 0;
        *static_cast<std::string*>(place) = place_text(name, line);
        return 1;  // no further
    };
    std::string place;
    backtrace_state* state = backtrace_create_state(nullptr, true, ignore_error, nullptr);
    if (state) backtrace_full(state, 0, take_own, ignore_error, &place);
    return place;
}

void copy_into(std::span<char> room, const std::string& text) {
    const size_t length = std::min(text.size(), room.size() - 1);
    std::memcpy(room.data(), text.data(), length);
    room[length] = 0;
}

}  // namespace

void fatal(std::string_view message, std::source_location place) {
    failure_end({place_text(place.file_name(), int(place.line())), std::string(message)});
}

void fatal_add_hook(FatalHook hook) {
    const std::lock_guard lock(hooks_mutex);
    hooks.push_back(std::move(hook));
}

void fatal_install(const std::string& path, const std::string& first_line) {
    copy_into(note_path, path);
    copy_into(note_first_line, first_line);
    std::set_terminate(exception_end);
    // A closed connection and a full quota are error texts, not the end.
    std::signal(SIGPIPE, SIG_IGN);
    std::signal(SIGXFSZ, SIG_IGN);
    signals_install();
}

void fatal_thread_begin() {
    signal_stack_install();
}

// Stands in for the standard library's own, which would end in SIGABRT without a place.
void std::__glibcxx_assert_fail(const char* file, int line, const char*,
                                const char* condition) noexcept {
    const std::string place = own_place();
    failure_end({place.empty() ? place_text(file, line) : place, condition});
}
