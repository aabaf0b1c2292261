/*
 * Wraps what the program needs from its process: environment, console, processor, threads, its end
 * and its memory settings. The calls share no state of their own, but they do lean on the
 * process's environment. memory_take_large_pages replaces the running program, so it belongs
 * before threads, files and output. Work for a thread goes through thread_start, which surrounds
 * the body with the set-up and clean-up that each thread needs.
 */
#include "platform/system.h"

#include <SDL.h>
#include <pthread.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <system_error>
#include <vector>

#include "base/fatal.h"
#include "base/text.h"

std::optional<std::string> environment(const std::string& name) {
    const char* value = std::getenv(name.c_str());
    if (!value || !text_is_utf8(value)) return {};
    // Copied into a string, since a later setenv may invalidate the pointer.
    return value;
}

void console_line(std::string_view line) {
    std::string text(line);
    // The cast matters where char is signed: the UTF-8 byte 0xC3 would count as -61 and be
    // blanked.
    for (char& c : text)
        if (uint8_t(c) < 0x20 || c == 0x7f) c = ' ';
    text += '\n';
    // One call for text and line break, so lines of several threads do not mix.
    std::fwrite(text.data(), 1, text.size(), stdout);
    std::fflush(stdout);
}

std::string processor_name() {
    std::ifstream file("/proc/cpuinfo");
    for (std::string line; std::getline(file, line);) {
        if (!line.starts_with("model name")) continue;
        const auto pieces = text_split(line, ':', 2);
        if (pieces.size() == 2) return text_repair(text_trim(pieces[1]));
    }
    return environment("PROCESSOR_IDENTIFIER").value_or("");
}

unsigned processor_count() {
    // The library may answer 0 when it cannot tell.
    return std::max(1u, std::thread::hardware_concurrency());
}

std::thread thread_start(const std::string& name, std::function<void()> body) {
    try {
        std::thread thread([body = std::move(body)] {
            fatal_thread_begin();
            body();
            SDL_TLSCleanup();  // SDL keeps its errors for each thread
        });
        // Linux takes 15 bytes and a terminator, and refuses longer names altogether.
        pthread_setname_np(thread.native_handle(), name.substr(0, 15).c_str());
        return thread;
    } catch (const std::system_error&) {
        return {};
    }
}

void thread_urgent() {
    const sched_param lowest{.sched_priority = sched_get_priority_min(SCHED_RR)};
    if (pthread_setschedparam(pthread_self(), SCHED_RR, &lowest) == 0) return;
    // Without real-time rights, tries the strongest niceness first and settles for the first one
    // granted.
    for (int nice = -20; nice < 0; ++nice)
        if (setpriority(PRIO_PROCESS, id_t(gettid()), nice) == 0) return;
}

void program_end(int exit_code) {
    std::fflush(nullptr);
    // Skips destructors of globals and exit handlers, hence the flush before.
    _exit(exit_code);
}

void memory_take_large_pages() {
    // Also ends the recursion: the restarted program finds the variable set below.
    if (std::getenv("GLIBC_TUNABLES")) return;
    std::ifstream file("/proc/self/cmdline", std::ios::binary);
    std::vector<std::string> words;
    for (std::string word; std::getline(file, word, '\0');) words.push_back(word);
    std::vector<char*> arguments;
    // Pointers into the words, which must not change from here on.
    for (std::string& word : words) arguments.push_back(word.data());
    arguments.push_back(nullptr);
    std::error_code error;
    const auto program = std::filesystem::read_symlink("/proc/self/exe", error);
    setenv("GLIBC_TUNABLES",
           "glibc.malloc.hugetlb=1:glibc.malloc.mmap_threshold=1073741824:"
           "glibc.malloc.top_pad=67108864",
           0);
    execv(program.c_str(), arguments.data());  // comes back only when it fails: then without them
}
