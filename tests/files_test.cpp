/*
 * Checks reading and writing of whole files inside a temporary folder, and the choice of the data
 * folder. Writes that fail must leave older files and the folder as they were. The last test
 * changes an environment variable of the process and puts it back at the end.
 */
#include "platform/files.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "temporary_folder.h"

namespace fs = std::filesystem;

TEST(Files, AFailedWriteKeepsTheOldFile) {
    const TemporaryFolder folder;
    const fs::path path = folder.path / "deep" / "name.txt";
    EXPECT_FALSE(file_read(path));
    EXPECT_TRUE(file_write(path, "ANNA"));
    EXPECT_TRUE(file_write(path, "BERT"));
    EXPECT_EQ(file_read(path), "BERT");

    EXPECT_FALSE(file_write(path / "below a file", "x"));
    fs::create_directory(folder.path / "taken");
    EXPECT_EQ(file_write(folder.path / "taken", "x").error(), "Is a directory");
    EXPECT_EQ(file_read(path), "BERT");
    // The two entries are "deep" and "taken"; a half-written file left behind would be a third.
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path), {}), 2) << "leftovers";
}

TEST(Files, WhatIsNoFileIsNotRead) {
    const TemporaryFolder folder;
    EXPECT_FALSE(file_read(folder.path));
    EXPECT_FALSE(file_read("/dev/zero")) << "would never end";
}

TEST(Files, TheDataFolderTakesOverTheFormerOne) {
    const TemporaryFolder folder;
    const char* before = std::getenv("LOCALAPPDATA");
    // The text is copied because setenv may invalidate what getenv returned. Later the pointer is
    // just tested for null, to tell an unset variable from an empty one.
    const std::string kept = before ? before : "";
    setenv("LOCALAPPDATA", folder.path.c_str(), 1);

    file_write(folder.path / "FrontierHulk" / "name.txt", "ANNA").value();
    EXPECT_EQ(data_folder_path(), folder.path / "Vantrell");
    EXPECT_EQ(file_read(folder.path / "Vantrell" / "name.txt"), "ANNA");

    // Now the new folder exists, so a change in the former one must not be taken over again.
    file_write(folder.path / "FrontierHulk" / "name.txt", "BERT").value();
    data_folder_path();
    EXPECT_EQ(file_read(folder.path / "Vantrell" / "name.txt"), "ANNA");

    before ? setenv("LOCALAPPDATA", kept.c_str(), 1) : unsetenv("LOCALAPPDATA");
}
