#include "tavex/base/folder_scanning.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "macshim/session.h"
#include "platform/testing/temporary_folder.h"

using testing::ElementsAre;

namespace {

const FileTypeEntry kTypes[] = {{'cr2T', {'C', 'R', '2'}, ""}, {'pz2T', {'P', 'Z', '2'}, ""}, {}};

class FolderScanning : public testing::Test {
  protected:
    FolderScanning() {
        std::filesystem::create_directories(folder.Host("Runtime/figures/old"));
        for (const char* name : {"tavex", "a.txt", "Runtime/b.cr2", "Runtime/figures/c.cr2", "Runtime/figures/d.pz2",
                                 "Runtime/figures/old/e.cr2", "Runtime/z.cr2"}) {
            folder.Write(name);
        }
        host::SetProgramPath(folder.Host("tavex"));
        gProgramFolder = {};
        MSH_Set_MacWin(kTypes, nullptr);
        context.SaveVolume();
    }
    ~FolderScanning() override {
        context.RestoreVolume();
        host::SetProgramPath("");
        gProgramFolder = {};
        MSH_Set_MacWin(nullptr, nullptr);
    }

    std::vector<std::string> Names(const FolderScan& scan) {
        std::vector<std::string> names;
        ScanFolder(scan, [&](const FolderItem& item) { names.push_back(item.name); });
        return names;
    }

    host::TemporaryFolder folder;
    CFolderContext context{{'cr2T', 0, 'pz2T', 0}};
};

TEST_F(FolderScanning, FindsFilesOfATypeBelowTheProgramsFolder) {
    CFolderContext program;
    ASSERT_EQ(program.EnterProgramSubfolder(":Runtime:"), noErr);
    EXPECT_EQ(context.Types().size(), 1u) << "the first 0 ends the list";
    EXPECT_THAT(Names({.types = context.Types()}), ElementsAre("b.cr2", "c.cr2", "e.cr2", "z.cr2"));
    EXPECT_THAT(Names({.filesFirst = true}), ElementsAre("b.cr2", "z.cr2", "c.cr2", "d.pz2", "e.cr2"));

    const FolderCounts counts = ScanFolder({.start = program.Place(), .types = context.Types()});
    EXPECT_EQ(counts.files, 4);
    EXPECT_EQ(counts.folders, 2);
    EXPECT_FALSE(HasFlag(kFlagDirectoryMode));

    EXPECT_EQ(Names({.isFlat = true}).size(), 2u);

    // Links that lead back up would make more folders than there is time for.
    for (const char* link : {"Runtime/figures/up", "Runtime/figures/again", "Runtime/figures/old/further"})
        std::filesystem::create_directory_symlink(folder.Host("Runtime"), folder.Host(link));
    EXPECT_THAT(Names({.types = context.Types()}), ElementsAre("b.cr2", "c.cr2", "e.cr2", "z.cr2"));

    int left = 3;
    EXPECT_EQ(Names({.reportsFolders = true, .isCancelled = [&] { return left-- == 0; }}).size(), 3u);
}

TEST_F(FolderScanning, ReturnsToTheFolderBefore) {
    const std::string before = host::CurrentDirectory();
    CFolderContext inner;
    inner.SaveVolume();
    ASSERT_EQ(inner.EnterProgramSubfolder("Runtime:figures"), noErr);
    EXPECT_NE(host::CurrentDirectory(), before);
    const FolderPlace figures = inner.Place();
    EXPECT_NE(inner.EnterProgramSubfolder("missing"), noErr);
    EXPECT_EQ(inner.Place(), figures);
    EXPECT_EQ(inner.RestoreVolume(), noErr);
    EXPECT_EQ(host::CurrentDirectory(), before);
    EXPECT_EQ(inner.SetVolume(figures.volume, figures.directory), noErr);
    EXPECT_THAT(Names({}), ElementsAre("c.cr2", "d.pz2", "e.cr2"));
}

}  // namespace
