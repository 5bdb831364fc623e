#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/files.h"
#include "platform/testing/full_disk.h"
#include "platform/testing/temporary_folder.h"

namespace host {
namespace {

namespace fs = std::filesystem;

ptrdiff_t CountFiles(const TemporaryFolder& folder) {
    return std::distance(fs::directory_iterator(folder.Host()), {});
}

TEST(WholeFiles, OnlyPlainFilesAreRead) {
    TemporaryFolder folder;
    folder.Write("plain", std::string("a\0b", 3));
    mkfifo(folder.Host("pipe").c_str(), 0600);
    EXPECT_EQ(ReadWholeFile(folder.Windows("plain")), std::string("a\0b", 3));
    for (const std::string& path : {folder.Windows("pipe"), folder.Windows("none"), folder.Windows()})
        EXPECT_FALSE(ReadWholeFile(path)) << path;
}

TEST(WholeFiles, ReplacingKeepsLinksAndPermissionsAndRespectsProtection) {
    TemporaryFolder folder;
    folder.Write("real", "old");
    chmod(folder.Host("real").c_str(), 0640);
    fs::create_symlink("real", folder.Host("link"));
    EXPECT_TRUE(ReplaceWholeFile(folder.Windows("link"), "new"));
    EXPECT_EQ(folder.Read("real"), "new");
    EXPECT_EQ(fs::status(folder.Host("real")).permissions(), fs::perms(0640));

    chmod(folder.Host("real").c_str(), 0440);
    EXPECT_FALSE(ReplaceWholeFile(folder.Windows("real"), "newer"));
    EXPECT_EQ(GetLastError(), ERROR_ACCESS_DENIED);
    EXPECT_EQ(folder.Read("real"), "new");
    EXPECT_EQ(CountFiles(folder), 2);
}

TEST(WholeFiles, FilesThatBelongTogetherAllStayWhenOneDoesNotFit) {
    TemporaryFolder folder;
    folder.Write("scene", "old scene");
    folder.Write("picture", "old picture");
    bool isCommitted = false;
    ptrdiff_t files = 0;
    {
        const FullDisk disk(100);
        FileReplacement both;
        both.Write(folder.Windows("scene"), "new scene");
        both.Write(folder.Windows("picture"), std::string(1000, 'x'));
        isCommitted = both.Commit();
        files = CountFiles(folder);
    }
    EXPECT_FALSE(isCommitted);
    EXPECT_EQ(GetLastError(), ERROR_DISK_FULL);
    EXPECT_EQ(folder.Read("scene"), "old scene");
    EXPECT_EQ(folder.Read("picture"), "old picture");
    EXPECT_EQ(files, 2) << "the room is free before the user reads about it";
}

TEST(WholeFiles, WhatAKilledProgramHasLeftGoesWithTheNextFile) {
    TemporaryFolder folder;
    const pid_t killed = fork();
    if (killed == 0) {
        FileReplacement movie;
        movie.Begin(folder.Windows("movie"));
        _exit(0);
    }
    waitpid(killed, nullptr, 0);
    EXPECT_EQ(CountFiles(folder), 1);
    FileReplacement other;
    other.Begin(folder.Windows("other"));
    EXPECT_TRUE(ReplaceWholeFile(folder.Windows("scene"), "new"));
    EXPECT_EQ(CountFiles(folder), 2) << "the scene, and what is still being written";
}

}  // namespace
}  // namespace host
