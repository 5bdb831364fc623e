#include "macshim/files/catalogue.h"
#include "macshim/files/open_files.h"
#include "macshim/files/paths_and_volumes.h"
#include "macshim/session.h"
#include "macshim/testing/pascal_string.h"
#include "platform/testing/temporary_folder.h"

namespace {

class FileManager : public ::testing::Test {
  protected:
    host::TemporaryFolder folder;
    std::string before = host::CurrentDirectory();
    FileManager() { host::SetCurrentDirectoryA(folder.Windows().c_str()); }
    ~FileManager() override {
        CloseAllFiles();
        host::SetCurrentDirectoryA(before.c_str());
        session.flags = 0;
    }

    int16_t Open(std::string_view name, int8_t permission = 0) {
        int16_t refNum = 0;
        error = HOpen(0, 0, PString(name), permission, &refNum);
        return refNum;
    }
    std::string ReadAll(int16_t refNum) {
        char buffer[100];
        int32_t count = sizeof buffer;
        SetFPos(refNum, fsFromStart, 0);
        error = FSRead(refNum, &count, buffer);
        return {buffer, static_cast<size_t>(std::max(count, 0))};
    }
    OSErr error = noErr;
};

TEST_F(FileManager, NamesBecomePathsAndDirectoriesKeepTheirNumbers) {
    std::filesystem::create_directories(folder.Host("Dir/Inner"));
    int16_t volume, number, again;
    const int32_t directory = MSH_DirIDFromPath((folder.Windows("dir") + "\\").c_str(), &volume, &number);
    EXPECT_EQ(MSH_DirIDFromPath((folder.Windows("DIR") + "\\x").c_str(), &volume, &again), directory);
    EXPECT_EQ(again, number);
    EXPECT_EQ(volume, -3);
    EXPECT_LT(number, 0);
    EXPECT_EQ(MSH_DirIDFromPath("file.txt", nullptr, nullptr), kRootDirectory);

    const struct {
        const char* what;
        int32_t dirID;
        int16_t vRefNum;
        std::string name, path;
        OSErr error = noErr;
    } cases[] = {
        {"root of a drive", 0, -3, "FILE", "C:\\FILE"},
        {"the root itself", kRootDirectory, -3, "", "C:\\"},
        {"by directory", directory, 0, "a", folder.Windows("Dir\\a")},
        {"by working directory", 0, number, "a", folder.Windows("Dir\\a")},
        {"directory without a name", 0, number, "", folder.Windows("Dir")},
        {"default directory", 0, 0, "a", folder.Windows("a")},
        {"full path", directory, -1, "C:\\x\\\\y", "C:\\x\\y"},
        {"no volume", 0, kNoVolume, "a", "", dirNFErr},
        {"drive that is not there", 0, -10, "a", "", nsvErr},
        {"unknown directory", 9999, 0, "a", "", dirNFErr},
        {"too long", 0, -3, std::string(254, 'a'), "", bdNamErr},
    };
    for (const auto& c : cases) {
        char path[kPathSize];
        EXPECT_EQ(MSH_HFSpec(c.dirID, c.vRefNum, PString(c.name), path), c.error) << c.what;
        EXPECT_EQ(path, c.path) << c.what;
    }
    EXPECT_EQ(VRefNumFromPath("\\\\server\\share\\x"), -27);
    EXPECT_EQ(VRefNumFromPath("\\\\SERVER\\Share"), -27);
    EXPECT_EQ(VRefNumFromPath("\\\\server\\other"), -28);
    char path[kPathSize];
    EXPECT_EQ(MSH_HFSpec(kRootDirectory, -27, PString("a\\\\b"), path), noErr);
    EXPECT_STREQ(path, "\\\\server\\share\\a\\b");
}

TEST_F(FileManager, ReadsWritesAndKeepsItsMark) {
    EXPECT_EQ(Create(PString("file"), 0, 'ttxt', 'TEXT'), noErr);
    EXPECT_EQ(Create(PString("FILE"), 0, 'ttxt', 'TEXT'), dupFNErr);
    const int16_t file = Open("file");
    int32_t count = 10, value = 0;
    EXPECT_EQ(FSWrite(file, &count, "one\rtwo\r\r!"), noErr);
    EXPECT_EQ(GetFPos(file, &value), noErr);
    EXPECT_EQ(value, 10);
    EXPECT_EQ(SetFPos(file, fsFromLEOF, 10), eofErr);
    EXPECT_EQ(SetFPos(file, fsFromStart, -1), ioErr);
    EXPECT_EQ(ReadAll(file), "one\rtwo\r\r!");
    EXPECT_EQ(error, eofErr);

    char line[20];
    ParamBlockRec block = {
        .ioRefNum = file, .ioBuffer = line, .ioReqCount = 20, .ioPosMode = 0x0D80 | fsFromStart, .ioPosOffset = 4};
    EXPECT_EQ(PBRead(&block), noErr);
    EXPECT_EQ(std::string(line, block.ioActCount), "two\r");
    GetFPos(file, &value);
    EXPECT_EQ(value, 8);

    EXPECT_EQ(SetEOF(file, 3), noErr);
    EXPECT_EQ(GetEOF(file, &value), noErr);
    EXPECT_EQ(value, 3);
    MSH_FHReOpenAll(0);  // closed for a while; the next use opens it again where it was
    GetFPos(file, &value);
    EXPECT_EQ(value, 3);
    EXPECT_EQ(ReadAll(file), "one");
    EXPECT_EQ(FSClose(file), noErr);
    EXPECT_EQ(FSClose(file), ioErr);
    EXPECT_EQ(FSRead(file, &count, line), ioErr);
}

TEST_F(FileManager, OneWriterAtATimeAndNothingLostByRenaming) {
    folder.Write("a", "data a");
    folder.Write("b.x", "data b");
    const int16_t a = Open("a", 3);
    EXPECT_EQ(Open("A", 3), a);
    EXPECT_EQ(error, opWrErr);
    EXPECT_NE(Open("a", 1), a);
    EXPECT_EQ(error, noErr);
    EXPECT_EQ(FSDelete(PString("a"), 0), fBsyErr);
    EXPECT_EQ(Rename(PString("a"), 0, PString("b.x")), dupFNErr);
    EXPECT_EQ(Rename(PString("none"), 0, PString("c")), bdNamErr);
    std::filesystem::create_directories(folder.Host("Sub"));
    folder.Write("Sub/old");
    EXPECT_EQ(Rename(PString(folder.Windows("Sub\\old")), 0, PString("new")), noErr);
    EXPECT_TRUE(std::filesystem::exists(folder.Host("Sub/new"))) << "it stays in its folder";

    const int16_t b = Open("b.x");
    FSSpec first, second, missing;
    EXPECT_EQ(FSMakeFSSpec(0, 0, PString("a"), &first), noErr);
    EXPECT_EQ(FSMakeFSSpec(0, 0, PString("b.x"), &second), noErr);
    EXPECT_EQ(FSMakeFSSpec(0, 0, PString("none"), &missing), fnfErr);
    EXPECT_EQ(FSpExchangeFiles(&first, &second), noErr);
    EXPECT_EQ(folder.Read("a") + folder.Read("b.x"), "data bdata a");
    MSH_FHReOpenAll(0);
    EXPECT_EQ(ReadAll(a), "data a");
    EXPECT_EQ(ReadAll(b), "data b");
    EXPECT_EQ(FSpExchangeFiles(&missing, &second), fnfErr);
    EXPECT_EQ(FSpExchangeFiles(&first, &missing), paramErr);
    EXPECT_EQ(folder.Read("a"), "data b");

    CloseAllFiles();
    EXPECT_EQ(LockFile(PString("a"), 0), noErr);
    EXPECT_EQ(FSDelete(PString("a"), 0), permErr);
    EXPECT_EQ(UnlockFile(PString("a"), 0), noErr);
    EXPECT_EQ(FSDelete(PString("a"), 0), noErr);
}

TEST_F(FileManager, WalksThroughDirectoriesByIndex) {
    std::filesystem::create_directories(folder.Host("Sub/Deep"));
    folder.Write("b.TXT", "12345");
    folder.Write("Sub/inner");
    const FileTypeEntry types[] = {{'TEXT', {'T', 'X', 'T'}}, {}};
    MSH_Set_MacWin(types, nullptr);
    session.flags = kFlagDirectoryMode;

    // Depth first, coming back to each directory after its children.
    std::string found;
    auto walk = [&](auto& self, int32_t dirID) -> void {
        Str255 name;
        ParamBlockRec block = {.ioNamePtr = name};
        for (int16_t index = 1; block.ioFDirIndex = index, block.ioDirID = dirID, PBGetCatInfo(&block) == noErr;
             ++index) {
            found += std::string(TextOf(name)) + " ";
            EXPECT_EQ(block.ioFlParID, dirID);
            if (block.ioFlAttrib & kDirectoryAttribute) self(self, block.ioDirID);
        }
        EXPECT_EQ(block.ioResult, fnfErr);
    };
    const int32_t top = RegisterDirectory(folder.Windows());
    walk(walk, top);
    EXPECT_EQ(found, "b.TXT Sub Deep inner ");

    Str255 name;
    CopyName("B.txt", name);
    ParamBlockRec block = {.ioNamePtr = name, .ioDirID = top};
    EXPECT_EQ(PBGetCatInfo(&block), noErr);
    EXPECT_EQ(block.ioFlFndrInfo.fdType, OSType{'TEXT'});
    EXPECT_EQ(block.ioFlLgLen, 5);
    EXPECT_NEAR(double(block.ioFlMdDat), double(host::LocalSecondsSince1904()), 10);

    block.ioFlMdDat -= 100000;
    const uint32_t date = block.ioFlMdDat & ~1u;
    EXPECT_EQ(PBHSetFInfo(&block), noErr);
    PBHGetFInfo(&block);
    EXPECT_NEAR(double(block.ioFlMdDat), double(date), 2);
    MSH_Set_MacWin(nullptr, nullptr);
}

TEST_F(FileManager, TellsOfVolumesAndStandardFolders) {
    Str255 name;
    host::SetDrive('E', {.hostFolder = folder.Host(),
                         .sectorsPerCluster = 64,
                         .bytesPerSector = 512,
                         .freeClusters = 101,
                         .totalClusters = 40000});
    ParamBlockRec block = {.ioNamePtr = name, .ioVolIndex = 2};
    EXPECT_EQ(PBGetVInfo(&block), noErr);
    EXPECT_EQ(TextOf(name), "E:\\");
    EXPECT_EQ(block.ioVRefNum, -5);
    EXPECT_EQ(block.ioVNmAlBlks, 20000);
    EXPECT_EQ(block.ioVFrBlk, 50);
    EXPECT_EQ(block.ioVAlBlkSiz, 65536u);
    host::RemoveDrive('E');

    int16_t volume;
    int32_t directory, freeBytes;
    EXPECT_EQ(GetVInfo(1, name, &volume, &freeBytes), noErr);
    EXPECT_EQ(volume, -3);
    EXPECT_GT(freeBytes, 0);

    setenv("TAVEX_SETTINGS", folder.Host("settings").c_str(), 1);
    EXPECT_EQ(FindFolder(0, 'pref', 1, &volume, &directory), noErr);
    EXPECT_EQ(DirectoryPath(directory), folder.Windows("settings\\"));
    unsetenv("TAVEX_SETTINGS");
    EXPECT_EQ(HSetVol(nullptr, volume, 0), noErr);
    EXPECT_EQ(host::CurrentDirectory(), folder.Windows("settings"));
    EXPECT_EQ(GetVol(name, &volume), noErr);
    EXPECT_EQ(volume, WorkingDirectoryNumber(directory));
    EXPECT_EQ(SetVol(PString("C:\\"), 0), noErr);
    EXPECT_EQ(host::CurrentDirectory(), "C:\\");
    EXPECT_EQ(SetVol(PString("Q:"), 0), nsvErr);
}

}  // namespace
