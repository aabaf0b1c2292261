/*
 * Checks that name, progress and map zoom can be written and read again, and how odd texts are
 * read. LOCALAPPDATA points at a temporary folder meanwhile, and FullDisk makes writing fail for
 * as long as it lives.
 */
#include <gtest/gtest.h>
#include <stdlib.h>
#include <sys/resource.h>

#include <csignal>

#include "app/main_files.h"
#include "hud/menu.h"
#include "temporary_folder.h"

namespace {

// While the disk is full nothing can be written.
struct FullDisk {
    rlimit before{};

    FullDisk() {
        // Writing past the limit raises SIGXFSZ, which ends the process by default; once it is
        // ignored, the write fails with an error instead.
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &before);
        // The hard limit stays as it was, since without privilege a lowered one could not be
        // raised again by the destructor.
        const rlimit none{0, before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &none);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &before); }
};

}  // namespace

TEST(SavedFiles, SurviveARestartAndAFullDisk) {
    const TemporaryFolder folder;
    setenv("LOCALAPPDATA", folder.path.c_str(), 1);
    EXPECT_EQ(saved_files_read().progress, 0u);

    small_file_write(NAME_FILE, "ANNA");
    progress_save(25);
    progress_save(3);  // by another game that began earlier
    small_file_write(ZOOM_FILE, zoom_text_write({4, 2}));
    {
        const FullDisk full;
        progress_save(26);
    }
    // The 3 is less than the 25 and must not replace it, and the failed write of 26 must leave the
    // old progress readable.
    const SavedFiles saved = saved_files_read();
    EXPECT_EQ(saved.name, "ANNA");
    EXPECT_EQ(saved.progress, 25u);
    EXPECT_EQ(saved.zoom, (MapZoom{4, 2}));

    small_file_write(NAME_FILE, " \n");
    small_file_write("progress.txt", "5000 3");
    small_file_write(ZOOM_FILE, "\xff 1");
    EXPECT_FALSE(saved_files_read().name);
    EXPECT_EQ(saved_files_read().progress, 10988u);
    EXPECT_EQ(saved_files_read().zoom, MapZoom{});
    unsetenv("LOCALAPPDATA");
}

TEST(SavedFiles, ProgressTextsOfAllAgesAreRead) {
    // Two numbers are a cycle and a place in it, eleven places to a cycle: 3 3 is 2 * 11 + 3 = 25.
    // The place is held at 10, so 2 15 is 21, and the cycle at 1000, so 1001 2 is 999 * 11 + 2 =
    // 10991.
    const std::pair<const char*, uint32_t> cases[] = {
        {"1 0",     0    },
        {"3 3",     25   },
        {"0 5",     5    },
        {"2 15",    21   },
        {"7",       12   },
        {"x 2 y 4", 15   },
        {"1 2 3",   0    },
        {"",        0    },
        {"-1 3",    3    },
        {"1001 2",  10991},
    };
    for (auto [text, progress] : cases) EXPECT_EQ(progress_text_parse(text), progress) << text;
    EXPECT_EQ(progress_text_write(25), "3 3");
}

TEST(SavedFiles, AZoomStepThatIsNoneIsTheFirst) {
    // The first step goes from 0 to 4 and the second from 0 to 3; one that is out of range becomes
    // 0 and leaves the other alone.
    const std::pair<const char*, MapZoom> cases[] = {
        {"4 3",   {4, 3}},
        {"5 3",   {0, 3}},
        {"2 4",   {2, 0}},
        {"+1\n2", {1, 2}},
        {"a b",   {0, 0}},
        {"300 1", {0, 1}},
    };
    for (auto [text, zoom] : cases) EXPECT_EQ(zoom_text_parse(text), zoom) << text;
}
