#include "macshim/session.h"

#include "macshim/files/open_files.h"
#include "macshim/files/paths_and_volumes.h"
#include "macshim/memory/memory_manager.h"
#include "macshim/quickdraw/cursors.h"
#include "macshim/quickdraw/options.h"
#include "macshim/quickdraw/startup.h"
#include "macshim/resources/open_resource_files.h"
#include "macshim/resources/resource_startup.h"
#include "macshim/scrap.h"
#include "macshim/toolboxui/toolboxui.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "platform/locale.h"
#include "platform/modules.h"
#include "platform/settings.h"

SystemFont systemFonts[kSystemFonts];
SystemBrushes systemBrushes;
host::WNDPROC frameProcedure = nullptr;

namespace {

constexpr char kWindowMark[] = "MSH_wFlag", kThreeDClass[] = "_MSH_THREED_", kFontFile[] = "MSHFONT.FON";
constexpr char kJapaneseFace[] = "\x82\x6C\x82\x72 \x83\x53\x83\x56\x83\x62\x83\x4E";
constexpr int kMostPath = 254;

bool isOpen = false;
host::WORD windowMark = 0;
host::WNDPROC templateProcedure = nullptr;
bool fontFileAdded = false;

int MajorVersion() {
    return static_cast<int>(host::GetVersion() & 0xFF);
}

// The library that drew controls in three dimensions on older systems; its procedures have no names.
struct ThreeDLibrary {
    enum Ordinal { kAutoSubclass = 16, kRegister = 12, kUnregister = 13 };
    using Procedure = host::BOOL (*)(host::HINSTANCE);

    host::HMODULE module = nullptr;

    bool Open() {
        module = host::LoadLibraryA("CTL3D32.DLL");
        if (reinterpret_cast<uintptr_t>(module) <= 32) module = nullptr;
        if (module && Call(kRegister)) return Call(kAutoSubclass), true;
        if (module) host::FreeLibrary(std::exchange(module, nullptr));
        return false;
    }
    void Close() {
        if (!module) return;
        Call(kUnregister);
        host::FreeLibrary(std::exchange(module, nullptr));
    }
    bool Call(Ordinal ordinal) {
        const auto procedure = reinterpret_cast<Procedure>(host::GetProcAddress(module, static_cast<int>(ordinal)));
        return procedure && procedure(session.instance);
    }
} threeDLibrary;

host::LRESULT ThreeDDlgWndProc(host::HWND window, host::UINT message, host::WPARAM wParam, host::LPARAM lParam) {
    return templateProcedure(window, message, wParam, lParam);
}

bool RegisterThreeDClass() {
    if (MajorVersion() < 4 && !(HasFlag(kFlagThreeD) && threeDLibrary.Open())) return false;
    host::WNDCLASSA description;
    if (!host::GetClassInfo(session.instance, session.threeDTemplateClass, &description)) return false;
    templateProcedure = description.lpfnWndProc;
    description.lpfnWndProc = ThreeDDlgWndProc;
    description.lpszClassName = kThreeDClass;
    description.hbrBackground = reinterpret_cast<host::HBRUSH>(uintptr_t{host::COLOR_BTNFACE + 1});
    return host::RegisterClassA(&description) != 0;
}

void Measure(SystemFont& font, host::HDC dc) {
    const host::HGDIOBJ before = host::SelectObject(dc, font.font);
    host::TEXTMETRICA metrics;
    host::GetTextMetricsA(dc, &metrics);
    host::GetTextExtentPoint32A(dc, "{", 1, &font.brace);
    font.ascent = metrics.tmAscent;
    font.descent = metrics.tmDescent;
    host::SelectObject(dc, before);
}

void CreateSystemFonts(bool japanese) {
    char path[kPathSize];
    fontFileAdded = host::AddFontResourceA(MSH_MakeAppPathName(path, kFontFile)) > 0;

    const host::HDC dc = host::GetDC(session.frameWindow);
    const bool isNewSystem = MajorVersion() >= 4;
    const host::HGDIOBJ before =
        host::SelectObject(dc, host::GetStockObject(isNewSystem ? host::DEFAULT_GUI_FONT : host::SYSTEM_FONT));
    host::TEXTMETRICA stock;
    host::GetTextMetricsA(dc, &stock);
    host::SelectObject(dc, before);

    constexpr int kNormal = 400, kBold = 700;
    const bool isOldest = (host::GetVersion() & 0xFFFF) == 3;
    const int dialogWeight = japanese || isNewSystem || HasFlag(kFlagThreeD) ? kNormal : kBold;
    const char* const dialogFace = japanese ? "MSH_System" : isOldest ? "Helv" : "MS Sans Serif";
    const struct {
        const char* face;
        int height, weight;
        bool monospaced;
    } wanted[kSystemFonts] = {
        {"MSH_System", std::min(japanese ? 12 : 16, static_cast<int>(stock.tmHeight)), static_cast<int>(stock.tmWeight),
         false},
        {dialogFace, japanese ? 12 : -8, dialogWeight, false},
        {"MSH_System", -10, kNormal, false},
        {"MSH_Mono", -10, kNormal, true},
        {"MSH_Mono", -8, kNormal, true},
    };
    constexpr host::BYTE kFixedModern = 0x31, kShiftJis = 128;
    for (int i = 0; i < kSystemFonts; ++i) {
        SystemFont& font = systemFonts[i];
        font.face = japanese && !wanted[i].monospaced ? kJapaneseFace : wanted[i].face;
        host::LOGFONTA description;
        description.lfHeight = wanted[i].height;
        description.lfWeight = wanted[i].weight;
        description.lfCharSet = japanese && !wanted[i].monospaced ? kShiftJis : host::BYTE{0};
        description.lfPitchAndFamily = wanted[i].monospaced ? kFixedModern : host::BYTE{0};
        snprintf(description.lfFaceName, sizeof description.lfFaceName, "%s", font.face.c_str());
        font.font = host::CreateFontIndirectA(&description);
        Measure(font, dc);
    }
    host::ReleaseDC(session.frameWindow, dc);
}

void DeleteSystemFonts() {
    for (SystemFont& font : systemFonts) {
        host::DeleteObject(font.font);
        font = {};
    }
    char path[kPathSize];
    if (std::exchange(fontFileAdded, false)) host::RemoveFontResourceA(MSH_MakeAppPathName(path, kFontFile));
}

void DeleteBrushes() {
    for (host::HBRUSH brush : {systemBrushes.text, systemBrushes.activeCaption, systemBrushes.inactiveCaption})
        if (brush) host::DeleteObject(brush);
    systemBrushes = {};
}

bool UsesDoubleByteText() {
    const host::UINT country = host::GetProfileIntA("intl", "iCountry", 1);
    return country == 81 || country == 82 || country == 86;
}

char* CopyPath(std::string_view path, char* out) {
    const size_t length = std::min(path.size(), kPathSize - 1);
    memcpy(out, path.data(), length);
    out[length] = 0;
    return out;
}

// Replaces the name at a path's end. A name that begins with a point replaces the extension only.
char* PathBeside(const std::string& path, const char* name, char* out) {
    size_t kept = path.find_last_of("\\:") + 1;
    if (name[0] == '.') {
        const size_t point = path.rfind('.');
        kept = point != path.npos && point >= kept ? point : path.size();
    }
    const std::string full = path.substr(0, kept) + (kept + strlen(name) > kMostPath ? "?" : name);
    return CopyPath(full, out);
}

bool IsCompletePath(const char* name) {
    return name[0] != '.' && IsAbsolutePath(name);
}

// A component of white light as QuickDraw has it.
uint16_t Component(host::COLORREF colour, int shift) {
    return static_cast<uint16_t>((colour >> shift & 0xFF) << 8);
}

}  // namespace

void MSH_InitSession(StartupRecord* record) {
    isOpen = true;
    session = {};
    const size_t size = std::min<size_t>(record->size, sizeof session);
    memcpy(static_cast<void*>(&session), record, size);
    auto otherwise = [](const char*& name, const char* usual) {
        if (!name) name = usual;
    };
    otherwise(session.frameClass, "MSHMainWndClass");
    otherwise(session.documentClass, "MSHSubWndClass");
    otherwise(session.mdiDocumentClass, "MSHSubMDIWndClass");
    otherwise(session.libraryResourceFile, "ZOVOZUD.OZO");
    otherwise(session.dibDevice, "DIB");
    otherwise(session.threeDTemplateClass, session.documentClass);

    windowMark = host::GlobalAddAtom(kWindowMark);
    session.flags = RegisterThreeDClass() ? session.flags | kFlagThreeD : session.flags & ~uint32_t{kFlagThreeD};
    if (session.frameWindow)
        frameProcedure = reinterpret_cast<host::WNDPROC>(host::GetWindowLong(session.frameWindow, host::GWL_WNDPROC));
    session.clipboardCallback =
        reinterpret_cast<ClipboardCallback>(MakeCallback(reinterpret_cast<ProcPtr>(session.clipboardCallback)));
    session.swapCallback = MakeCallback(session.swapCallback);

    MemoryInit();
    MSH_CodeResource(kCodeClear, 0, 0, nullptr);
    CloseAllFiles();
    ResetDirectories();
    host::SetDoubleByteText(UsesDoubleByteText());
    MSH_InitColors();
    CreateSystemFonts(host::IsDoubleByteText());

    session.started = 1;
    memcpy(static_cast<void*>(record), &session, size);
}

int16_t MSH_InitGlobals(const ToolboxGlobalsTable* table) {
    toolboxGlobals = {};
    memcpy(&toolboxGlobals, table, std::min<size_t>(table->size, sizeof toolboxGlobals));
    UseOwnVariables(toolboxGlobals);
    const ToolboxGlobalsTable& globals = toolboxGlobals;

    *globals.MBarHeight = static_cast<int16_t>(host::GetSystemMetrics(host::SM_CYMENU) + 2);
    *globals.MemErr = *globals.ResErr = *globals.PrintErr = noErr;
    *globals.GrayRgn = nullptr;
    *globals.Ticks = host::GetTickCount() / 16;
    *globals.CaretTime = host::GetCaretBlinkTime();
    *globals.DoubleTime = host::GetDoubleClickTime() / 16;
    *globals.HiliteMode = 0x80;
    const host::COLORREF highlight = host::GetSysColor(host::COLOR_HIGHLIGHT);
    *globals.HiliteRGB = {Component(highlight, 0), Component(highlight, 8), Component(highlight, 16)};
    *globals.TheZone = GetZone();

    static uint8_t scrapName[] = "\x09scrapfile";
    *globals.ScrapInfo = {.scrapCount = 1, .scrapName = scrapName};
    *globals.DefVRefNum = MSH_CurDirvRefNum(nullptr);
    *globals.SFSaveDisk = static_cast<int16_t>(-*globals.DefVRefNum);
    ReadApplicationFiles(session.commandLine, session.startDirectory);
    ResetEventQueue();
    return MajorVersion() < 3;
}

void MSH_ExitSession() {
    if (!std::exchange(isOpen, false)) return;
    CloseAllResourceFiles();
    FreeCursors();
    WindowManagerShutdown();
    QuickDrawShutdown();
    DeleteSystemFonts();
    DeleteBrushes();
    CloseAllFiles();
    MSH_CodeResource(kCodeClear, 0, 0, nullptr);
    host::GlobalDeleteAtom(windowMark);
    host::UnregisterClass(kThreeDClass, session.instance);
    FreeCallback(reinterpret_cast<ProcPtr>(session.clipboardCallback));
    FreeCallback(session.swapCallback);
    DisposeHandle(std::exchange(*toolboxGlobals.AppParmHandle, nullptr));
    MemoryShutdown();
    threeDLibrary.Close();
    session = {};
}

uint32_t MSH_SetFlags(uint32_t mask, uint32_t values, uint32_t switchMask, uint32_t switchValues) {
    SetLibraryOptions(switchMask, switchValues);
    return std::exchange(session.flags, (session.flags & ~mask) | (values & mask));
}

void MSH_InitColors() {
    DeleteBrushes();
    systemBrushes.text = host::CreateSolidBrush(host::GetSysColor(host::COLOR_WINDOWTEXT));
    systemBrushes.activeCaption = host::CreateSolidBrush(host::GetSysColor(host::COLOR_ACTIVECAPTION));
    systemBrushes.inactiveCaption = host::CreateSolidBrush(host::GetSysColor(host::COLOR_INACTIVECAPTION));
}

char* MSH_MakeAppPathName(char* path, const char* name) {
    if (name && IsCompletePath(name)) return CopyPath(name, path);
    char program[host::MAX_PATH] = "";
    host::GetModuleFileNameA(session.instance, program, sizeof program);
    if (name) return PathBeside(program, name, path);
    return CopyPath(program, path);
}

char* MakeCurDirPathName(char* path, const char* name) {
    std::string folder = host::CurrentDirectory();
    if (!folder.ends_with('\\')) folder += '\\';
    if (!IsCompletePath(name)) return PathBeside(folder, name, path);
    return CopyPath(name, path);
}
