#include "macshim/session.h"

#include <dlfcn.h>

#include "macshim/memory/memory_limits.h"
#include "macshim/memory/memory_manager.h"
#include "macshim/resources/resource_manager.h"
#include "macshim/resources/resource_startup.h"
#include "macshim/scrap.h"
#include "macshim/testing/pascal_string.h"
#include "macshim/toolboxui/toolboxui.h"
#include "platform/clipboard.h"
#include "platform/memory.h"
#include "platform/standins/old_system.h"
#include "platform/testing/temporary_folder.h"

namespace {

class Session : public ::testing::Test {
  protected:
    host::TemporaryFolder folder;
    StartupRecord record;
    Session() {
        host::SetProgramPath(folder.Host("tavex"));
        setenv("TAVEX_SETTINGS", folder.Host("settings").c_str(), 1);
    }
    ~Session() override {
        MSH_ExitSession();
        MSH_ExitSession();
        host::SetProgramPath("");
        unsetenv("TAVEX_SETTINGS");
    }
    void MakeResourceFile(const std::string& name, ResType type) {
        CreateResFile(PString(folder.Windows(name)));
        const int16_t file = OpenResFile(PString(folder.Windows(name)));
        AddResource(NewHandle(4), type, 1, nullptr);
        CloseResFile(file);
    }
};

TEST_F(Session, CompletesTheRecordAndUsesTheApplicationsVariables) {
    record.flags = 0x00061129;
    record.documentClass = "Mine";
    MSH_InitSession(&record);
    EXPECT_EQ(record.started, 1);
    EXPECT_STREQ(record.libraryResourceFile, "ZOVOZUD.OZO");
    EXPECT_STREQ(record.threeDTemplateClass, "Mine");
    EXPECT_TRUE(systemFonts[kSystemFont].font && systemFonts[kSystemFont].ascent > 0);

    int16_t memErr = 5;
    ToolboxGlobalsTable table;
    table.MemErr = &memErr;
    EXPECT_EQ(MSH_InitGlobals(&table), 0);
    EXPECT_EQ(memErr, 0);
    NewHandle(-1);
    EXPECT_EQ(memErr, memFullErr);
    EXPECT_EQ((*toolboxGlobals.TheZone)->moreMast, 64);
    EXPECT_EQ(toolboxGlobals.ScrapInfo->scrapCount, 1);

    EXPECT_EQ(MSH_SetFlags(kFlagDirectoryMode, kFlagDirectoryMode, 4, 4), record.flags);
    EXPECT_TRUE(HasFlag(kFlagDirectoryMode));
    const ToolboxGlobalsTable own;
    MSH_InitGlobals(&own);
}

TEST_F(Session, AShortRecordIsOnlyReadAndWrittenAsFarAsItGoes) {
    record.size = offsetof(StartupRecord, frameClass);
    record.frameClass = reinterpret_cast<const char*>(1);
    MSH_InitSession(&record);
    EXPECT_EQ(record.started, 1);
    EXPECT_EQ(record.frameClass, reinterpret_cast<const char*>(1));
    EXPECT_STREQ(session.frameClass, "MSHMainWndClass");
}

TEST_F(Session, FindsFilesBesideTheProgram) {
    const struct {
        std::string name, path;
    } cases[] = {{".RSR", folder.Windows("tavex.RSR")},
                 {"ZOVOZUD.OZO", folder.Windows("ZOVOZUD.OZO")},
                 {"C:\\x\\y.z", "C:\\x\\y.z"},
                 {std::string(250, 'x'), folder.Windows("?")}};
    for (const auto& c : cases) {
        char path[kPathSize];
        EXPECT_EQ(MSH_MakeAppPathName(path, c.name.c_str()), c.path);
    }

    std::filesystem::create_directory(folder.Host("other.1"));
    const std::string before = host::CurrentDirectory();
    host::SetCurrentDirectoryA(folder.Windows("other.1").c_str());
    char path[kPathSize];
    EXPECT_EQ(MakeCurDirPathName(path, ".\\x.rsr"), folder.Windows("other.1\\.\\x.rsr"));
    host::SetCurrentDirectoryA(before.c_str());
}

TEST_F(Session, OpensBothResourceFilesTheOnesOfRsrpathFirst) {
    MSH_InitSession(&record);
    EXPECT_EQ(InitResources(), 0) << "there are none";
    MakeResourceFile("ZOVOZUD.OZO", 'Lib1');
    MakeResourceFile("TAVEX.RSR", 'App1');
    const int16_t library = InitResources();
    ASSERT_GT(library, 0);
    EXPECT_TRUE(Get1Resource('App1', 1)) << "the application's file is the current one";
    EXPECT_EQ(HomeResFile(GetResource('Lib1', 1)), library);

    std::filesystem::create_directory(folder.Host("other"));
    MakeResourceFile("other\\ZOVOZUD.OZO", 'Lib2');
    setenv("RSRPATH", folder.Host("other").c_str(), 1);
    CloseResFile(library);
    InitResources();
    EXPECT_TRUE(GetResource('Lib2', 1));
    EXPECT_TRUE(GetResource('App1', 1)) << "beside the program, as it is not in the other folder";
    unsetenv("RSRPATH");

    const auto procedure = reinterpret_cast<ProcPtr>(TickCount);
    EXPECT_EQ(MSH_CodeResource(kCodeRegister, 'CDEF', 257, procedure), procedure);
    EXPECT_EQ(MSH_CodeResource(kCodeRegister, 'CDEF', 257, procedure), procedure);
    EXPECT_EQ(MSH_CodeResource(kCodeFind, 'CDEF', 257, nullptr), procedure);
    MSH_CodeResource(kCodeUnregister, 'CDEF', 257, nullptr);
    EXPECT_EQ(MSH_CodeResource(kCodeFind, 'CDEF', 257, nullptr), nullptr);
}

TEST_F(Session, GoesTheRoadsOfOlderSystems) {
    host::PlugOldKernel(400, 300, "The Owner   ");
    host::ThreeDCalls& calls = host::PlugThreeDLibrary();
    host::SetHostVersion(0x0A03);
    host::WNDCLASSA documents;
    documents.lpfnWndProc = host::DefWindowProc;
    documents.lpszClassName = "MSHSubWndClass";
    host::RegisterClassA(&documents);

    record.flags = kFlagThreeD;
    MSH_InitSession(&record);
    EXPECT_TRUE(record.flags & kFlagThreeD);
    EXPECT_EQ(calls.registered + calls.subclassed, 2);
    const Handle owner = GetResource('STR ', -16096);
    ASSERT_TRUE(owner);
    EXPECT_EQ(TextOf(reinterpret_cast<StringPtr>(*owner)), "The Owner");
    MSH_ExitSession();
    EXPECT_EQ(calls.unregistered, 1);

    host::SetHostVersion(3);
    EXPECT_EQ(MSH_GetFreeSystemResources(0), 30);
    EXPECT_EQ(MSH_GetFreeSystemResources(1), 40);
    host::SetHostVersion(host::kHostVersion);
    host::UnplugOldKernel();
    host::UnplugThreeDLibrary();
    EXPECT_EQ(MSH_GetFreeSystemResources(0), 100);
}

// Knows plain text only.
int32_t ConvertText(ClipboardOperation operation, host::UINT format, host::HDC, Handle destination, ResType type,
                    void* data, int32_t* result) {
    if (type != 'TEXT') return 0;
    if (operation == ClipboardOperation::Put) {
        const host::HGLOBAL block = host::GlobalAlloc(host::GMEM_ZEROINIT, *result + 1);
        memcpy(block, data, *result);
        return host::SetClipboardData(host::CF_TEXT, block) != nullptr;
    }
    if (format != host::CF_TEXT) return 0;
    const auto* text = static_cast<const char*>(host::GetClipboardData(format));
    *result = static_cast<int32_t>(strlen(text));
    return PtrToXHand(text, destination, *result) == noErr;
}

TEST_F(Session, TheScrapIsTheClipboardThroughTheApplicationsEyes) {
    record.clipboardCallback = ConvertText;
    MSH_InitSession(&record);
    const int16_t count = InfoScrap()->scrapCount;
    ZeroScrap();
    EXPECT_EQ(InfoScrap()->scrapCount, count + 1);
    EXPECT_EQ(PutScrap(5, 'TEXT', "hello"), noErr);
    EXPECT_EQ(PutScrap(5, 'PICT', "hello"), noScrapErr);
    const Handle text = NewHandle(0);
    int32_t offset = -1;
    EXPECT_EQ(GetScrap(text, 'TEXT', &offset), 5);
    EXPECT_EQ(std::string(*text, 5), "hello");
    EXPECT_EQ(GetScrap(text, 'PICT', &offset), noTypeErr);
    EXPECT_EQ(offset, 1);
    ASSERT_TRUE(host::OpenClipboard(nullptr));
    EXPECT_EQ(PutScrap(5, 'TEXT', "hello"), fLckdErr);
    host::CloseClipboard();
    ZeroScrap();
    DisposeHandle(text);
}

TEST_F(Session, TheCommandLineNamesDocuments) {
    MSH_InitSession(&record);
    char line[] = " /p \"C:\\My Files\\a.tvr\"  b.tvr C:\\folder\\ ";
    SplitCommandLine(line);
    EXPECT_STREQ(line, "/p|C:\\My Files\\a.tvr|b.tvr|C:\\folder\\");
    ReadApplicationFiles(line, folder.Windows().c_str());
    int16_t message, count;
    CountAppFiles(&message, &count);
    EXPECT_EQ(message, 1);
    EXPECT_EQ(count, 2);
    AppFile file;
    GetAppFiles(2, &file);
    GetAppFiles(3, &file);
    EXPECT_EQ(TextOf(file.fName), "b.tvr");
    EXPECT_EQ(DirectoryPath(DirectoryOfVolume(file.vRefNum)), folder.Windows() + "\\");
}

// Libraries from elsewhere look calls up by these names.
TEST(ExportedNames, AreFoundInTheLibrary) {
    const auto inset = reinterpret_cast<void (*)(Rect*, int16_t, int16_t)>(dlsym(RTLD_DEFAULT, "InsetRec"));
    ASSERT_TRUE(inset);
    Rect r = {0, 0, 10, 10};
    inset(&r, 1, 2);
    EXPECT_EQ(r, (Rect{2, 1, 8, 9}));
    for (const char* name : {"MoveT", "FrameRec", "FindWindo", "MoveWindo", "GetCurso"}) {
        EXPECT_TRUE(dlsym(RTLD_DEFAULT, name)) << name;
    }
}

}  // namespace
