// Settings, modules, clipboard and other programs.
#include "platform/clipboard.h"
#include "platform/desktop/clipboard_pictures.h"
#include "platform/gdi.h"
#include "platform/memory.h"
#include "platform/modules.h"
#include "platform/programs.h"
#include "platform/settings.h"
#include "platform/testing/temporary_folder.h"
#include "platform/ui.h"

extern "C" const host::ModuleResource kModuleResources[] = {
    {.type = "STRING", .id = 7, .data = "seven", .size = 5},
    {.type = "PIPL", .name = "Main", .data = "\1\2", .size = 2},
    {},
};

namespace host {
namespace {

class Settings : public ::testing::Test {
  protected:
    TemporaryFolder folder;
    Settings() { setenv("TAVEX_SETTINGS", folder.Host().c_str(), 1); }
    ~Settings() override { unsetenv("TAVEX_SETTINGS"); }

    static std::string Get(const char* key, const char* otherwise = "", DWORD size = 100) {
        std::string text(size, '#');
        text.resize(GetProfileStringA("intl", key, otherwise, text.data(), size));
        return text;
    }
};

TEST_F(Settings, ReadsWhatTheFileSaysAndElseTheDefault) {
    EXPECT_EQ(Get("sDecimal"), ".");
    EXPECT_EQ(Get("s1159", " AM"), " AM");
    EXPECT_EQ(Get("s1159", "AM  "), "AM");

    folder.Write("WIN.INI",
                 "; mine\r\n[Other]\nsDecimal=x\n[INTL]\n SDecimal = \",\" \niDigits=2 places\n\n[intl]\nsList=;\n");
    EXPECT_EQ(Get("sDecimal"), ",");
    EXPECT_EQ(Get("sList", "/"), ",") << "a second section of the name is not read";
    EXPECT_EQ(GetProfileIntA("intl", "iDigits", 9), 2u);
    EXPECT_EQ(GetProfileIntA("intl", "iTime", -9), UINT(-9));
    EXPECT_EQ(Get("iDigits", "", 4), "2 p");
}

TEST_F(Settings, WritingKeepsEverythingElse) {
    folder.Write("WIN.INI", "; mine\n[intl]\na=1\n\n[last]\nb=2\n");
    EXPECT_TRUE(WriteProfileStringA("intl", "A", "3"));
    EXPECT_TRUE(WriteProfileStringA("intl", "c", "4"));
    EXPECT_TRUE(WriteProfileStringA("last", "b", nullptr));
    EXPECT_TRUE(WriteProfileStringA("new", "d", "5"));
    EXPECT_EQ(folder.Read("WIN.INI"), "; mine\r\n[intl]\r\nA=3\r\nc=4\r\n\r\n[last]\r\n[new]\r\nd=5\r\n");

    EXPECT_EQ(GetRegistryText("HKEY_CLASSES_ROOT", "AVIFile\\shell\\open\\command", ""), "xdg-open \"%1\"");
    EXPECT_EQ(GetRegistryText("HKEY_CURRENT_USER", "Software\\X", "Sound"), std::nullopt);
    EXPECT_TRUE(SetRegistryText("HKEY_CURRENT_USER", "Software\\X\\", "Sound", "49354"));
    EXPECT_EQ(GetRegistryText("HKEY_CURRENT_USER", "software\\x", "sound"), "49354");
}

int pluggedAnswer() {
    return 42;
}

TEST(Modules, AnswerForLibrariesResourcesAndPlugs) {
    EXPECT_FALSE(LoadLibraryA("DDRAW.DLL"));
    const HMODULE program = GetModuleHandleA(nullptr);
    EXPECT_EQ(LoadModuleString(program, 7), "seven");
    char text[4];
    EXPECT_EQ(LoadStringA(program, 7, text, sizeof text), 3);
    EXPECT_STREQ(text, "sev");
    EXPECT_EQ(LoadStringA(program, 8, text, sizeof text), 0);
    EXPECT_EQ(FindModuleResource(program, "pipl", "MAIN").size(), 2u);

    PlugModule("WINTAB32.DLL", {{.name = "Answer", .ordinal = 20, .address = reinterpret_cast<void*>(pluggedAnswer)}});
    const HMODULE tablet = LoadLibraryA("wintab32");
    ASSERT_TRUE(tablet);
    EXPECT_EQ(reinterpret_cast<uintptr_t>(tablet) % 0x10000, 0u);
    EXPECT_EQ(GetProcAddress(tablet, 20), reinterpret_cast<void*>(pluggedAnswer));
    EXPECT_EQ(GetProcAddress(tablet, "Answer"), reinterpret_cast<void*>(pluggedAnswer));
    EXPECT_FALSE(GetProcAddress(tablet, "Other"));
    EXPECT_TRUE(FreeLibrary(tablet));
    EXPECT_FALSE(FreeLibrary(tablet));
    UnplugModule("WINTAB32.DLL");

    // A real library: the host layer itself.
    const HMODULE host = ModuleOfAddress(reinterpret_cast<void*>(GetLogicalDrives));
    char path[MAX_PATH];
    ASSERT_TRUE(GetModuleFileNameA(host, path, sizeof path));
    EXPECT_THAT(path, ::testing::HasSubstr("platform"));
    const HMODULE again = LoadLibraryA(path);
    EXPECT_EQ(again, host);
    FreeLibrary(again);
}

// Two black pixels, as other programs get them: on white paper.
TEST(Clipboard, PicturesStayTransparentInOtherPrograms) {
    const struct {
        const char* what;
        uint32_t left, right;
        uint8_t shownLeft, shownRight;
    } cases[] = {
        {"half clear, clear", 0x80000000, 0, 188, 255},
        {"without alpha", 0, 0, 0, 0},
    };
    for (const auto& c : cases) {
        const BITMAPINFOHEADER header{.biWidth = 2, .biHeight = 1, .biBitCount = 32};
        std::string dib(reinterpret_cast<const char*>(&header), sizeof header);
        for (const uint32_t pixel : {c.left, c.right}) dib.append(reinterpret_cast<const char*>(&pixel), 4);
        const std::string shown = DibFromPng(PngFromDib(dib)).substr(sizeof header);
        ASSERT_EQ(shown.size(), 8u) << c.what;
        EXPECT_NEAR(uint8_t(shown[0]), c.shownLeft, 3) << c.what;
        EXPECT_EQ(uint8_t(shown[3]), c.shownRight) << c.what;
    }
}

int changes = 0;

TEST(Clipboard, OwnsItsBlocksAndTellsOfEachChange) {
    SetClipboardChangedHook([] { ++changes; });
    EXPECT_FALSE(CloseClipboard());
    ASSERT_TRUE(OpenClipboard(nullptr));
    EXPECT_FALSE(OpenClipboard(nullptr));
    EmptyClipboard();
    for (UINT format : {CF_DIB, CF_TEXT}) SetClipboardData(format, GlobalAlloc(GMEM_ZEROINIT, 4));
    SetClipboardData(CF_DIB, GlobalAlloc(GMEM_ZEROINIT, 5));
    EXPECT_TRUE(CloseClipboard());
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(EnumClipboardFormats(0), CF_DIB);
    EXPECT_EQ(EnumClipboardFormats(CF_DIB), CF_TEXT);
    EXPECT_EQ(EnumClipboardFormats(CF_TEXT), 0u);
    EXPECT_EQ(GlobalSize(GetClipboardData(CF_DIB)), 5u);
    OpenClipboard(nullptr);
    EmptyClipboard();
    CloseClipboard();
    EXPECT_FALSE(IsClipboardFormatAvailable(CF_TEXT));
    SetClipboardChangedHook(nullptr);

    const HDROP files = MakeDroppedFiles({3, 4}, {"C:\\a.tvr", "C:\\b"});
    char name[5];
    EXPECT_EQ(DragQueryFileA(files, kCountOfDroppedFiles, nullptr, 0), 2u);
    EXPECT_EQ(DragQueryFileA(files, 0, nullptr, 0), 8u);
    EXPECT_EQ(DragQueryFileA(files, 0, name, sizeof name), 4u);
    EXPECT_STREQ(name, "C:\\a");
    DragFinish(files);
}

TEST(Programs, GetWordsAndNoShell) {
    const TemporaryFolder folder;
    folder.Write("a b.pdf");
    std::filesystem::permissions(folder.Host("a b.pdf"), std::filesystem::perms::owner_all);  // still a document
    const std::string document = folder.Windows("a b.pdf");
    RecordPrograms(true);
    EXPECT_GT(ShellExecuteA(nullptr, "open", document.c_str(), nullptr, nullptr, SW_SHOW), 32);
    EXPECT_EQ(ShellExecuteA(nullptr, "open", folder.Windows("none").c_str(), nullptr, nullptr, SW_SHOW), 2);
    EXPECT_EQ(ShellExecuteA(nullptr, "open", "true; rm x", nullptr, nullptr, SW_SHOW), 2);
    EXPECT_TRUE(StartCommand("player \"" + document + "\" /play $HOME"));
    const auto started = TakeStartedPrograms();
    RecordPrograms(false);
    ASSERT_EQ(started.size(), 2u);
    EXPECT_EQ(started[0].arguments, (std::vector<std::string>{"xdg-open", folder.Host("a b.pdf")}));
    EXPECT_EQ(started[1].arguments, (std::vector<std::string>{"player", folder.Host("a b.pdf"), "/play", "$HOME"}));

    EXPECT_TRUE(StartCommand("true"));
    EXPECT_FALSE(StartCommand("no-such-program-here"));

    std::string words[] = {"tavex", "/p", folder.Host("a b.pdf"), "x.tvr"};
    char* arguments[] = {words[0].data(), words[1].data(), words[2].data(), words[3].data()};
    EXPECT_EQ(CommandLineOf(4, arguments), "/p \"" + document + "\" x.tvr");
}

// A copy of the program that starts when it is told to.
class LaterCopy {
  public:
    LaterCopy(const char* display, const std::vector<std::string>& files) {
        if (pipe(order) != 0) return;
        child = fork();
        if (child != 0) return;
        char told = 0;
        setenv("DISPLAY", display, 1);
        _exit(read(order[0], &told, 1) == 1 && HandToRunningCopy("WndClass", files));
    }
    void Start() const { EXPECT_EQ(write(order[1], "", 1), 1); }
    bool HasHandedOver() const {
        int status = 0;
        waitpid(child, &status, 0);
        return WEXITSTATUS(status);
    }

  private:
    int order[2] = {};
    pid_t child = 0;
};

TEST(Programs, ALaterCopyHandsItsFilesToTheFirst) {
    const TemporaryFolder folder;
    setenv("XDG_RUNTIME_DIR", folder.Host().c_str(), 1);
    setenv("DISPLAY", ":7", 1);
    const std::vector<std::string> files = {"C:\\a b.tvr", "C:\\c.tvr"};
    const LaterCopy second(":7.0", files), elsewhere(":8", files), impatient(":7", files);
    EXPECT_FALSE(HandToRunningCopy("WndClass", {}));
    static std::binary_semaphore woken{0};
    WakeForCopies([] { woken.release(); });

    second.Start();
    std::this_thread::sleep_for(std::chrono::milliseconds(50));  // as long as the first one starts, it waits
    EXPECT_FALSE(TakeHandedPaths());
    EXPECT_TRUE(woken.try_acquire_for(std::chrono::seconds(10)));
    WakeForCopies(nullptr);
    EXPECT_EQ(TakeHandedPaths(), files);
    EXPECT_TRUE(second.HasHandedOver());

    elsewhere.Start();
    EXPECT_FALSE(elsewhere.HasHandedOver()) << "each display has its copy";
    impatient.Start();
    EXPECT_FALSE(impatient.HasHandedOver()) << "nobody answers";
    EXPECT_FALSE(TakeHandedPaths()) << "they are open there";

    StopListening();
    EXPECT_TRUE(std::filesystem::exists(folder.Host("WndClass:7"))) << "that of the later copy";
    EXPECT_FALSE(HandToRunningCopy("WndClass", {})) << "which has not ended by itself";
    StopListening();
    EXPECT_FALSE(std::filesystem::exists(folder.Host("WndClass:7")));
    unsetenv("XDG_RUNTIME_DIR");
    unsetenv("DISPLAY");
}

}  // namespace
}  // namespace host
