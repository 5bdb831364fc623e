#include "platform/files.h"

#include <sys/stat.h>

#include "platform/streams.h"
#include "platform/testing/temporary_folder.h"

namespace host {
namespace {

class Files : public ::testing::Test {
  protected:
    TemporaryFolder folder;
    std::string before = CurrentDirectory();
    ~Files() override { SetCurrentDirectoryA(before.c_str()); }

    std::vector<std::string> List(const std::string& pattern) {
        std::vector<std::string> names;
        WIN32_FIND_DATAA found;
        const HANDLE search = FindFirstFileA(folder.Windows(pattern).c_str(), &found);
        if (search == INVALID_HANDLE_VALUE) return names;
        do names.emplace_back(found.cFileName);
        while (FindNextFileA(search, &found));
        EXPECT_EQ(GetLastError(), ERROR_NO_MORE_FILES);
        FindClose(search);
        return names;
    }
};

TEST_F(Files, ArePathsOfTheHostInAnyCase) {
    std::filesystem::create_directories(folder.Host("dir/Sub"));
    folder.Write("dir/File", "x");
    folder.Write("dir/Sub/\xC3\x84rger \xE2\x82\xAC.txt", "x");  // Ärger €
    SetCurrentDirectoryA(folder.Windows("dir").c_str());

    const struct {
        std::string path, host;
        DWORD error = ERROR_SUCCESS;
    } cases[] = {
        {folder.Windows("DIR\\fILE"), "dir/File"},
        {folder.Host("dir/File"), "dir/File"},
        {"file", "dir/File"},
        {"c:FILE", "dir/File"},
        {"sub\\..\\.\\\\file", "dir/File"},
        {"file. ", "dir/File"},
        {"SUB\\\xE4RGER \x80.TXT", "dir/Sub/\xC3\x84rger \xE2\x82\xAC.txt"},
        {"new.txt", "dir/new.txt", ERROR_FILE_NOT_FOUND},
        {"none\\new.txt", "", ERROR_PATH_NOT_FOUND},
        {"file\\new.txt", "", ERROR_PATH_NOT_FOUND},
        {"\\\\server\\share\\x", "", ERROR_BAD_NETPATH},
        {"Q:\\x", "", ERROR_PATH_NOT_FOUND},
        {"com1", "", ERROR_FILE_NOT_FOUND},
        {"a:b:c", "", ERROR_PATH_NOT_FOUND},
        {"x:|", "", ERROR_PATH_NOT_FOUND},
        {"name|x", "", ERROR_INVALID_NAME},
        {std::string(260, 'a'), "", ERROR_INVALID_NAME},
        {"", "", ERROR_PATH_NOT_FOUND},
    };
    for (const auto& c : cases) {
        const FoundPath found = FindPath(c.path);
        EXPECT_EQ(found.host, c.host.empty() ? "" : folder.Host(c.host)) << c.path;
        EXPECT_EQ(found.error, c.error) << c.path;
    }
    EXPECT_EQ(FindPathToCreate("what?").error, ERROR_INVALID_NAME);
    EXPECT_EQ(FindPathToCreate("new").error, ERROR_SUCCESS);
}

TEST_F(Files, CurrentDirectoryIsKeptForEachDriveAsTheHostSpellsIt) {
    std::filesystem::create_directories(folder.Host("Data"));
    std::filesystem::create_directories(folder.Host("disk/Inner"));
    folder.Write("file");
    SetDrive('D', {.hostFolder = folder.Host("disk"), .type = DRIVE_REMOVABLE});

    ASSERT_TRUE(SetCurrentDirectoryA(folder.Windows("dATA").c_str()));
    EXPECT_EQ(CurrentDirectory(), folder.Windows("Data"));
    char buffer[8] = "unused";
    EXPECT_EQ(GetCurrentDirectoryA(sizeof buffer, buffer), CurrentDirectory().size() + 1);
    EXPECT_STREQ(buffer, "unused");

    ASSERT_TRUE(SetCurrentDirectoryA("d:\\inner"));
    EXPECT_EQ(CurrentDirectory(), "D:\\Inner");
    EXPECT_EQ(FullPath("c:x"), folder.Windows("Data\\x"));
    EXPECT_EQ(FullPath("\\x"), "D:\\x");
    EXPECT_EQ(WindowsPath(folder.Host("disk/a")), "D:\\a");
    ASSERT_TRUE(SetCurrentDirectoryA("C:"));
    EXPECT_EQ(CurrentDirectory(), folder.Windows("Data"));

    EXPECT_FALSE(SetCurrentDirectoryA(folder.Windows("file").c_str()));
    EXPECT_EQ(GetLastError(), ERROR_DIRECTORY);
    EXPECT_EQ(GetDriveTypeA("D:\\"), DRIVE_REMOVABLE);
    EXPECT_EQ(GetLogicalDrives(), 0b1100u);
    RemoveDrive('D');
    EXPECT_EQ(GetDriveTypeA("D:\\"), DRIVE_NO_ROOT_DIR);
}

TEST_F(Files, ListsSortedNamesByPattern) {
    for (const char* name : {"beta.TXT", "Alpha.txt", "noext", ".hidden"}) folder.Write(name, "12345");
    EXPECT_EQ(List("*.*"), (std::vector<std::string>{".", "..", ".hidden", "Alpha.txt", "beta.TXT", "noext"}));
    EXPECT_EQ(List("*.txt"), (std::vector<std::string>{"Alpha.txt", "beta.TXT"}));
    EXPECT_EQ(List("?eta.*"), (std::vector<std::string>{"beta.TXT"}));
    EXPECT_EQ(List("NOEXT"), (std::vector<std::string>{"noext"}));
    EXPECT_EQ(List("*.exe"), (std::vector<std::string>{}));
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);

    WIN32_FIND_DATAA found;
    FindClose(FindFirstFileA(folder.Windows(".hidden").c_str(), &found));
    EXPECT_EQ(found.dwFileAttributes, FILE_ATTRIBUTE_ARCHIVE | FILE_ATTRIBUTE_HIDDEN);
    EXPECT_EQ(found.size, 5u);

    // A listing that is kept shows what has been added since.
    folder.Write("zeta.txt");
    EXPECT_EQ(List("*.txt").size(), 3u);
}

TEST_F(Files, ReadOnlyFilesStayAndNothingIsOverwritten) {
    folder.Write("locked", "old");
    folder.Write("other", "other");
    const std::string locked = folder.Windows("locked"), other = folder.Windows("other");
    ASSERT_TRUE(SetFileAttributesA(locked.c_str(), FILE_ATTRIBUTE_READONLY));
    EXPECT_EQ(GetFileAttributesA(locked.c_str()), FILE_ATTRIBUTE_ARCHIVE | FILE_ATTRIBUTE_READONLY);

    EXPECT_FALSE(DeleteFileA(locked.c_str()));
    EXPECT_EQ(GetLastError(), ERROR_ACCESS_DENIED);
    EXPECT_EQ(CreateFileA(locked.c_str(), GENERIC_WRITE, 0, nullptr, OPEN_EXISTING, 0), INVALID_HANDLE_VALUE);
    EXPECT_EQ(CreateFileA(folder.Windows().c_str(), GENERIC_READ, 0, nullptr, OPEN_EXISTING, 0), INVALID_HANDLE_VALUE);
    EXPECT_EQ(GetLastError(), ERROR_ACCESS_DENIED);
    EXPECT_EQ(CreateFileA(other.c_str(), GENERIC_WRITE, 0, nullptr, CREATE_NEW, 0), INVALID_HANDLE_VALUE);
    EXPECT_EQ(GetLastError(), ERROR_FILE_EXISTS);

    for (auto move : {MoveFileA, RenameFile}) {
        EXPECT_FALSE(move(other.c_str(), locked.c_str()));
        EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
    }
    EXPECT_EQ(folder.Read("locked") + folder.Read("other"), "oldother");

    EXPECT_TRUE(MoveFileA(other.c_str(), folder.Windows("OTHER").c_str()));
    EXPECT_EQ(folder.Read("OTHER"), "other");

    EXPECT_FALSE(CreateDirectoryA(locked.c_str(), nullptr));
    EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
    EXPECT_FALSE(CreateDirectoryA(folder.Windows("a\\b").c_str(), nullptr));
    EXPECT_EQ(GetLastError(), ERROR_PATH_NOT_FOUND);
}

TEST_F(Files, ReadWriteAndPosition) {
    const std::string path = folder.Windows("data");
    const HANDLE file = CreateFileA(path.c_str(), GENERIC_READ | GENERIC_WRITE, 0, nullptr, CREATE_ALWAYS, 0);
    ASSERT_NE(file, INVALID_HANDLE_VALUE);
    DWORD count = 0;
    EXPECT_TRUE(WriteFile(file, "0123456789", 10, &count));
    EXPECT_EQ(SetFilePointer(file, -4, nullptr, FILE_END), 6u);
    char buffer[8] = {};
    EXPECT_TRUE(ReadFile(file, buffer, 8, &count));
    EXPECT_EQ(std::string(buffer, count), "6789");
    EXPECT_EQ(SetFilePointer(file, -1, nullptr, FILE_BEGIN), INVALID_SET_FILE_POINTER);
    EXPECT_EQ(SetFilePointer(file, 3, nullptr, FILE_BEGIN), 3u);
    EXPECT_TRUE(SetEndOfFile(file));
    EXPECT_EQ(GetFileSize(file, nullptr), 3u);

    const DosTime when = {.date = (2001 - 1980) << 9 | 2 << 5 | 3, .time = 4 << 11 | 5 << 5 | 3};
    DosTime back;
    EXPECT_TRUE(SetFileDosTime(file, when) && GetFileDosTime(file, &back));
    EXPECT_EQ(back, when);
    EXPECT_TRUE(CloseHandle(file));
    EXPECT_FALSE(WriteFile(file, "x", 1, &count));
    EXPECT_EQ(GetLastError(), ERROR_INVALID_HANDLE);
}

TEST_F(Files, TextStreamsEndLinesWithCrLfOnDisk) {
    const std::string path = folder.Windows("text");
    auto write = [&](const char* mode) {
        FILE* file = OpenStream(path.c_str(), mode);
        ASSERT_TRUE(file);
        fputs("a\n", file);
        EXPECT_EQ(fclose(file), 0);
    };
    write("w");
    EXPECT_EQ(folder.Read("text"), "a\r\n");
    write("a");
    EXPECT_EQ(folder.Read("text"), "a\r\na\r\n");
    write("wb");
    EXPECT_EQ(folder.Read("text"), "a\n");

    FILE* file = OpenStream(path.c_str(), "r");
    EXPECT_EQ(fgetc(file), 'a');
    EXPECT_EQ(ftell(file), 1);
    fclose(file);
    EXPECT_FALSE(OpenStream(folder.Windows("missing").c_str(), "r"));
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
}

TEST_F(Files, PathsComeApartAndTogether) {
    char drive[3], directory[256], name[256], extension[256], path[MAX_PATH];
    SplitPath("C:\\folder.x\\sub/file.tar.gz", drive, directory, name, extension);
    EXPECT_STREQ(drive, "C:");
    EXPECT_STREQ(directory, "\\folder.x\\sub/");
    EXPECT_STREQ(name, "file.tar");
    EXPECT_STREQ(extension, ".gz");
    MakePath(path, "C", "\\folder", "file", "txt");
    EXPECT_STREQ(path, "C:\\folder\\file.txt");

    SetProgramPath(folder.Host("version 1.0/tavex"));
    EXPECT_EQ(ProgramPath(), folder.Windows("version 1.0\\tavex.EXE"));
    SetProgramPath("");

    char first[MAX_PATH], second[MAX_PATH];
    EXPECT_TRUE(GetTempFileNameA(folder.Windows().c_str(), "PB", 0, first));
    EXPECT_TRUE(GetTempFileNameA(folder.Windows().c_str(), "PB", 0, second));
    EXPECT_STRNE(first, second);
    EXPECT_TRUE(FileExists(first) && FileExists(second));
}

}  // namespace
}  // namespace host
