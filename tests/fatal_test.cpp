/*
 * Lets a program end in different ways and checks how it exits and which note it leaves in a file.
 * EXPECT_EXIT runs each end in a child process, so the test itself lives on and can read the file
 * that the child wrote. The second test looks at the hooks that run on the way out, and at the
 * message that remains when hooks fail themselves.
 */
#include "base/fatal.h"

#include <gtest/gtest.h>

#include <csignal>
#include <stdexcept>
#include <thread>
#include <vector>

#include "platform/files.h"
#include "platform/system.h"
#include "temporary_folder.h"

namespace {

// Deep calls that the compiler cannot turn into a loop. Small ones: a large one can end beyond the
// guard page of a thread's stack, where a signal handler finds room by chance.
int stack_fill(int depth) {
    // The callers start at 1 and depth grows from there, away from the 0 that would end the calls,
    // so the stack runs out first. The addition after the inner call and the volatile array keep
    // each call's room in use.
    volatile char room[64] = {};
    return depth == 0 ? 0 : stack_fill(depth + 1) + room[depth & 63];
}

// The failing lambdas are stored as plain function pointers and so cannot capture; what they use
// has to be global. Index 3 is the first one past the end.
std::vector<int> numbers(3);

// A build with its sanitizer reports signals by itself.
#if defined(__SANITIZE_ADDRESS__)
constexpr bool SIGNALS_LEAVE_NOTES = false;
#else
constexpr bool SIGNALS_LEAVE_NOTES = true;
#endif

}  // namespace

TEST(Fatal, EveryEndLeavesItsNote) {
    struct Case {
        void (*fail)();
        int signal;  // 0: exit code 1
        const char* note;
    };
    const Case cases[] = {
        {[] { fatal("the door is gone"); },                                      0,       "tests/fatal_test.cpp"    },
        {[] { fatal("the door is gone"); },                                      0,       "\nthe door is gone\n"    },
        {[] { std::thread([] { throw std::runtime_error("no rig"); }).join(); }, 0,
         "at exception\nno rig\n"                                                                                   },
        {[] { numbers[numbers.size()] = 1; },                                    0,       "__n < this->size()"      },
        {[] { numbers[numbers.size()] = 1; },                                    0,       "at tests/fatal_test.cpp:"},
        {[] { std::raise(SIGFPE); },                                             SIGFPE,  "at signal 8\nFPE\n"      },
        {[] { stack_fill(1); },                                                  SIGSEGV, "at signal 11\nSEGV\n"    },
        {[] { thread_start("deep", [] { stack_fill(1); }).join(); },             SIGSEGV,
         "at signal 11\nSEGV\n"                                                                                     },
    };
    for (const Case& c : cases) {
        if (c.signal != 0 && !SIGNALS_LEAVE_NOTES) continue;
        const TemporaryFolder folder;
        // The folder "new" does not exist yet, so the note can only appear if its folder is made
        // too.
        const auto note = folder.path / "new" / "crash.txt";
        const auto run = [&] {
            fatal_install(note, "build 1234abcd");
            c.fail();
        };
        if (c.signal == 0)
            EXPECT_EXIT(run(), testing::ExitedWithCode(1), "vantrell stopped: ");
        else
            EXPECT_EXIT(run(), testing::KilledBySignal(c.signal), "");
        // A missing note becomes an empty text, in which the search below finds nothing, so the
        // case fails instead of throwing.
        const std::string text = file_read(note).value_or("");
        EXPECT_EQ(text.find("build 1234abcd\nat "), 0) << text;
        EXPECT_NE(text.find(c.note), text.npos) << text;
    }
}

// The second hook calls fatal again and the third throws. The process must still exit with code 1
// and name "first", the message it began with. The hooks are added in the child process, so they
// do not reach other tests.
TEST(Fatal, AFailingHookLeavesTheOthersAndTheFirstMessage) {
    const auto run = [] {
        fatal_add_hook([](const Failure& f) { std::fputs(("old " + f.message).c_str(), stderr); });
        fatal_add_hook([](const Failure&) { fatal("second"); });
        fatal_add_hook([](const Failure&) { throw std::runtime_error("third"); });
        fatal("first");
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(1), "old first.*stopped: first");
}
