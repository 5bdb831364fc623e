#include "tavex/app/shell/program_entry.h"

#include <sstream>

#include "macshim/memory/byte_order.h"
#include "macshim/resources/resource_startup.h"
#include "macshim/scrap.h"
#include "macshim/session.h"
#include "platform/modules.h"
#include "platform/paths.h"
#include "platform/programs.h"
#include "platform/ui.h"
#include "tavex/app/shell/clipboard_bridge.h"
#include "tavex/app/shell/frame_window.h"
#include "tavex/app/shell/program_icon.h"
#include "tavex/app/shell/program_main.h"
#include "tavex/scene/geometry/geometry_record.h"

std::string gHelpFile, gGuideFile;

namespace {

constexpr char kWindowClass[] = "MSHSubWndClass", kDocumentClass[] = "MSHSubMDIWndClass";
constexpr uint32_t kSessionFlags = 0x00061129;

enum ProgramText : host::UINT {
    kPrintSetupKey = 1280,
    kPrintSetupItem,
    kExitKey,
    kExitItem,
    kStartErrorTitle = 2048,
    kOldSystem,
    kOtherStartError = 2056,
    kFrameTitle = 2176,
    kHelpFileName,
    kGuideFileName = 3501,
    kUseGuide,
    kFirstFileType = 4000,
};

// Files of these types are told apart by their extensions; dialogs describe them with the texts from kFirstFileType on.
constexpr struct {
    OSType type;
    char extension[4];
} kFileTypes[] = {
    {'tvr2', "TVR"}, {'.tav', "TAV"}, {'tv2T', "TV2"}, {'cr2T', "CR2"}, {'cm2T', "CM2"}, {'lt2T', "LT2"},
    {'tvST', "TLB"}, {'crST', "BLB"}, {'ltST', "LLB"}, {'cmST', "CLB"}, {'PICT', "PCT"}, {'BMP ', "BMP"},
    {'BUM ', "BUM"}, {'TIFF', "TIF"}, {'AVI ', "AVI"}, {'ARPI', "ARP"}, {'RIB ', "RIB"}, {'DXF ', "DXF"},
    {'OBJ ', "OBJ"}, {'3DMF', "3MF"}, {'3DSM', "3DS"}, {'NFF ', "NFF"}, {'TEXT', "TXT"}, {'VTXT', "VTX"},
    {'pp2T', "PP2"}, {'hd2T', "HD2"}, {'hr2T', "HR2"}, {'fc2T', "FC2"}, {'WAV ', "WAV"}, {'TV3F', "TV3"},
    {'BVH ', "BVH"}, {'TWK ', "TWK"}, {'THI ', "THI"}, {'TV4S', "TVS"}, {'CVK ', "CVK"}, {'WRL ', "WRL"},
};

void LoadStartupResources() {
    static FileTypeEntry types[std::size(kFileTypes) + 1];
    for (size_t i = 0; i < std::size(kFileTypes); ++i) {
        types[i].type = kFileTypes[i].type;
        memcpy(types[i].extension, kFileTypes[i].extension, sizeof types[i].extension);
        host::LoadStringA(nullptr, kFirstFileType + i, types[i].description, sizeof types[i].description);
    }

    static WindowsMenuItem items[3];
    items[0] = {.flags = 2, .menu = 1, .position = 4};
    items[1] = {.flags = 2, .menu = 1, .position = 1};
    items[2] = {.flags = -128};
    const host::UINT keys[] = {kPrintSetupKey, kExitKey}, texts[] = {kPrintSetupItem, kExitItem};
    for (int i = 0; i < 2; ++i) {
        const std::string key = ProgramString(keys[i]);
        items[i].key = key.empty() ? 0 : key[0];
        host::LoadStringA(nullptr, texts[i], items[i].text, sizeof items[i].text);
    }
    MSH_Set_MacWin(types, items);
}

bool RegisterWindowClasses() {
    using namespace host;
    const struct {
        const char* name;
        WNDPROC procedure;
        UINT style;
    } classes[] = {
        {kFrameClass, FrameWindowProc, 0},
        {kWindowClass, SubWindowProc, CS_OWNDC | CS_SAVEBITS | CS_BYTEALIGNCLIENT},
        {kDocumentClass, DocumentWindowProc, CS_OWNDC | CS_SAVEBITS | CS_BYTEALIGNCLIENT},
    };
    for (const auto& each : classes) {
        const WNDCLASSA description{.style = each.style,
                                    .lpfnWndProc = each.procedure,
                                    .cbWndExtra = each.style ? 32 : 0,
                                    .hIcon = ProgramIcon(),
                                    .hbrBackground = reinterpret_cast<HBRUSH>(uintptr_t{COLOR_BTNFACE + 1}),
                                    .lpszClassName = each.name};
        if (!RegisterClassA(&description)) return false;
    }
    return true;
}

host::HACCEL MakeAccelerators() {
    using namespace host;
    static const ACCEL keys[] = {
        {FVIRTKEY | FNOINVERT | FALT, VK_BACK, 512},     {FVIRTKEY | FNOINVERT | FSHIFT, VK_DELETE, 514},
        {FVIRTKEY | FNOINVERT, VK_F1, kHelpCommand},     {FVIRTKEY | FNOINVERT | FCONTROL, VK_INSERT, 515},
        {FVIRTKEY | FNOINVERT | FSHIFT, VK_INSERT, 516},
    };
    return CreateAcceleratorTableA(keys, std::size(keys));
}

// The Toolbox adds the program's own menus before this one.
void MakeHelpMenu(host::HWND frame) {
    using namespace host;
    const HMENU help = CreatePopupMenu();
    AppendMenuA(help, MF_STRING, kHelpCommand, "&Tavex Help...");
    AppendMenuA(help, MF_SEPARATOR, 0, nullptr);
    AppendMenuA(help, MF_STRING, kAboutCommand, "&About Tavex...");
    const HMENU bar = CreateMenu();
    AppendMenuA(bar, MF_POPUP, reinterpret_cast<uintptr_t>(help), "&Help");
    SetMenu(frame, bar);
}

void FindHelp() {
    char path[256];
    gHelpFile = MSH_MakeAppPathName(path, ProgramString(kHelpFileName).c_str());
    const std::string guide = ProgramString(kGuideFileName);
    if (atoi(ProgramString(kUseGuide).c_str()) == 1 && !guide.empty())
        gGuideFile = MSH_MakeAppPathName(path, guide.c_str());
}

bool InitToolboxGlobals() {
    const ToolboxGlobalsTable table;  // the library's own variables serve
    const int16_t problem = MSH_InitGlobals(&table);
    if (problem == 0) return InitResources() != 0;

    const bool isKnown = problem <= 3;
    host::MessageBoxA(session.frameWindow, ProgramString(isKnown ? kOldSystem + problem - 1 : kOtherStartError).c_str(),
                      ProgramString(kStartErrorTitle).c_str(), host::MB_ICONERROR);
    return false;
}

std::vector<std::string> FilesIn(std::string commandLine) {
    SplitCommandLine(commandLine.data());
    std::vector<std::string> files;
    std::istringstream words(commandLine.c_str());
    for (std::string word; std::getline(words, word, '|');)
        if (!word.starts_with('/')) files.push_back(word);  // a switch
    return files;
}

bool CreateFrameWindows(const std::string& commandLine, const std::string& startDirectory) {
    using namespace host;
    RECT area{0, 0, GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
    SystemParametersInfoA(SPI_GETWORKAREA, 0, &area, 0);
    const HWND frame = CreateWindowExA(
        0, kFrameClass, ProgramString(kFrameTitle).c_str(), WS_OVERLAPPEDWINDOW | WS_CLIPSIBLINGS | WS_CLIPCHILDREN,
        area.left, area.top, area.right - area.left, area.bottom - area.top, nullptr, nullptr, nullptr, nullptr);
    if (!frame) return false;
    MakeHelpMenu(frame);
    ShowWindow(frame, SW_SHOWMAXIMIZED);  // now: its size is that of the Toolbox's screen

    RECT inside;
    GetClientRect(frame, &inside);
    const HWND client = CreateWindowExA(0, "mdiclient", "", WS_CHILD | WS_CLIPSIBLINGS | WS_CLIPCHILDREN, 0, 0,
                                        inside.right, inside.bottom, frame, nullptr, nullptr, nullptr);
    if (!client) return false;
    ShowWindow(client, SW_SHOW);

    static const ResType ownTypes[] = {'ACTR', 'Popm', 'crST', 'tvST', 'ltST', 'cmST', 'CPHR', 0};
    StartupRecord start;
    start.frameWindow = frame;
    start.clientWindow = client;
    start.flags = kSessionFlags;
    start.accelerators = const_cast<void*>(static_cast<const void*>(MakeAccelerators()));
    start.clipboardCallback = ClipboardBridge;
    start.swapCallback = reinterpret_cast<ProcPtr>(SwapOwnResource);
    start.ownResourceTypes = ownTypes;
    std::string arguments = commandLine;
    SplitCommandLine(arguments.data());
    start.commandLine = arguments.c_str();
    start.startDirectory = startDirectory.c_str();
    start.frameClass = kFrameClass;
    start.documentClass = kWindowClass;
    start.mdiDocumentClass = kDocumentClass;
    start.libraryResourceFile = "ZOVOZUD.OZO";
    MSH_InitSession(&start);
    FindHelp();
    const bool isReady = InitToolboxGlobals();

    SetClipboardViewer(frame);
    return isReady;
}

// Where the numbers of the program's simple resources stand: 'w' 16 bits, 'l' 32 bits.
struct NumberRun {
    char kind;
    uint16_t offset, count;
};
constexpr NumberRun kPopupMenu[] = {{'w', 0, 14}};
constexpr NumberRun kPlugin[] = {{'l', 0, 1}};
constexpr NumberRun kLights[] = {{'l', 256, 1}, {'w', 260, 1}, {'l', 262, 9}, {'w', 298, 9}};
constexpr NumberRun kCamera[] = {{'l', 256, 1}, {'w', 260, 1}, {'l', 262, 5}, {'l', 286, 5}, {'l', 306, 5},
                                 {'l', 330, 5}, {'l', 350, 5}, {'l', 374, 5}, {'l', 394, 5}, {'l', 418, 5}};
constexpr NumberRun kPose[] = {{'l', 256, 1}, {'w', 260, 1}, {'l', 262, 54}, {'l', 478, 2}};
constexpr NumberRun kBody[] = {{'l', 256, 1}, {'w', 260, 1}, {'l', 262, 86}};
constexpr NumberRun kNewerPose[] = {{'l', 486, 3}}, kNewerBody[] = {{'l', 606, 4}};

void SwapRuns(std::span<const NumberRun> runs, std::span<uint8_t> data) {
    for (const NumberRun& run : runs) {
        const size_t width = run.kind == 'w' ? 2 : 4;
        for (size_t at = run.offset; at < run.offset + run.count * width && at + width <= data.size(); at += width)
            std::reverse(&data[at], &data[at] + width);
    }
}

// Poses and bodies have grown: their version, at 256, says whether more numbers follow.
void SwapGrown(std::span<const NumberRun> runs, std::span<const NumberRun> added, int32_t firstWithThem,
               std::span<uint8_t> data, bool fromFile) {
    auto version = [&] {
        int32_t value = 0;
        if (data.size() >= 260) memcpy(&value, &data[256], sizeof value);
        return value;
    };
    const int32_t before = version();
    SwapRuns(runs, data);
    if ((fromFile ? version() : before) >= firstWithThem) SwapRuns(added, data);
}

}  // namespace

void SwapOwnResource(int32_t fromFile, int32_t index, int32_t size, void* bytes) {
    const std::span<uint8_t> data(static_cast<uint8_t*>(bytes), std::max(size, 0));
    switch (index) {
        case 0: SwapGeometryRecords(data, fromFile); return;
        case 1: return SwapRuns(kPopupMenu, data);
        case 2: return SwapGrown(kBody, kNewerBody, 2, data, fromFile);
        case 3: return SwapGrown(kPose, kNewerPose, 3, data, fromFile);
        case 4: return SwapRuns(kLights, data);
        case 5: return SwapRuns(kCamera, data);
        case 6: return SwapRuns(kPlugin, data);
    }
}

std::string ProgramString(host::UINT id) {
    return host::LoadModuleString(nullptr, id);
}

int WinMain(const std::string& commandLine) {
    const std::string startDirectory = host::CurrentDirectory();
    if (host::HandToRunningCopy(kFrameClass, FilesIn(commandLine))) return 0;
    if (!RegisterWindowClasses()) return 1;

    LoadStartupResources();
    int result = 1;
    if (CreateFrameWindows(commandLine, startDirectory)) result = ProgramMain();

    const auto accelerators = static_cast<host::HACCEL>(session.accelerators);
    if (host::IsWindow(session.frameWindow)) host::DestroyWindow(session.frameWindow);
    host::DestroyAcceleratorTable(accelerators);
    host::StopListening();
    return result;
}
