#include "kelidra/outside/framework/framework.h"

#include <charconv>

#include "kelidra/engine/files/file_paths.h"
#include "kelidra/engine/files/message_boxes.h"
#include "platform/clock.h"
#include "platform/paths.h"
#include "platform/settings.h"

namespace kelidra {
namespace {

using namespace host;

constexpr char kProfileRoot[] = "HKEY_CURRENT_USER", kWindowClass[] = "FrameWindow";
constexpr int kFrameTime = 16, kRestingFrameTime = 250;  // milliseconds
constexpr int kStageWidthUnits = 16, kStageHeightUnits = 10;
constexpr COLORREF kMarginColour = 0x212021;  // the ground of the scene, a colour that textures of 16 bits have too

std::string profileCompany;
HWND mainWindow = nullptr;

std::string ProfileKey(std::string_view section) {
    return "Software\\" + profileCompany + "\\" + kApplicationTitle + "\\" + std::string(section);
}

// Input that comes earlier waits too: what moves by the frame must not move faster with a busy mouse.
void WaitUntil(DWORD time) {
    const auto rest = [&] { return std::max(static_cast<int32_t>(time - GetTickCount()), 0); };
    if (WaitForMessage(rest()) && rest() > 0) Sleep(rest());
}

}  // namespace

void SetRegistryKey(std::string_view company) {
    profileCompany = company;
}

std::string GetProfileString(std::string_view section, std::string_view key, std::string_view otherwise) {
    return GetRegistryText(kProfileRoot, ProfileKey(section), key).value_or(std::string(otherwise));
}

int GetProfileInt(std::string_view section, std::string_view key, int otherwise) {
    const std::string text = GetProfileString(section, key, "");
    std::from_chars(text.data(), text.data() + text.size(), otherwise);
    return otherwise;
}

bool WriteProfileString(std::string_view section, std::string_view key, std::string_view value) {
    return SetRegistryText(kProfileRoot, ProfileKey(section), key, value);
}

bool WriteProfileInt(std::string_view section, std::string_view key, int value) {
    return WriteProfileString(section, key, std::to_string(value));
}

HWND GetMainWindow() {
    return mainWindow;
}

RECT GetStageRect(HWND window) {
    RECT client;
    GetClientRect(window, &client);
    const int width = std::min(client.right, client.bottom * kStageWidthUnits / kStageHeightUnits) & ~1;
    const int height = width * kStageHeightUnits / kStageWidthUnits;
    POINT corner{(client.right - width) / 2, (client.bottom - height) / 2};
    ClientToScreen(window, &corner);
    return {corner.x, corner.y, corner.x + width, corner.y + height};
}

void ShowWhatIsDrawn() {
    Sleep(0);  // the host shows its screen before every sleep
}

void CFrameWindow::Create(const char* name, HICON icon, bool fullScreen) {
    const WNDCLASSA description{
        .style = CS_OWNDC, .lpfnWndProc = Dispatch, .hIcon = icon, .lpszClassName = kWindowClass};
    RegisterClassA(&description);
    mainWindow = CreateWindowExA(fullScreen ? uint32_t{WS_EX_TOPMOST} : 0, kWindowClass, name, WS_POPUP, 0, 0,
                                 GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN), nullptr, nullptr,
                                 nullptr, nullptr);
    window = mainWindow;
    SetWindowLong(window, GWL_USERDATA, reinterpret_cast<intptr_t>(this));
}

void CFrameWindow::Destroy() {
    if (!window) return;
    DestroyWindow(window);
    mainWindow = window = nullptr;
}

LRESULT CFrameWindow::Dispatch(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    auto* frame = reinterpret_cast<CFrameWindow*>(GetWindowLong(window, GWL_USERDATA));
    return frame ? frame->WindowProc(message, wParam, lParam) : DefWindowProc(window, message, wParam, lParam);
}

LRESULT CFrameWindow::WindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
    if (message != WM_ERASEBKGND) return DefWindowProc(window, message, wParam, lParam);
    PaintMargins(reinterpret_cast<HDC>(wParam));
    return true;
}

void CFrameWindow::PaintMargins(HDC dc) const {
    RECT all;
    GetClientRect(window, &all);
    const RECT stage = GetStageRect(window);
    const HBRUSH brush = CreateSolidBrush(kMarginColour);
    for (const RECT& margin : {RECT{0, 0, all.right, stage.top}, RECT{0, stage.bottom, all.right, all.bottom},
                               RECT{0, 0, stage.left, all.bottom}, RECT{stage.right, 0, all.right, all.bottom}})
        FillRect(dc, &margin, brush);
    DeleteObject(brush);
}

int CApplication::Run(std::span<const std::string> arguments) {
    SetCurrentDirectoryA(GetFileFolder(ProgramPath()).c_str());
    for (const std::string& argument : arguments) {
        // A path of the host also begins with a slash, but has a second.
        const bool isFlag = argument.starts_with('-') || argument.rfind('/') == 0;
        ParseParam(argument.substr(isFlag), isFlag);
    }
    std::optional<int> exitCode = InitInstance() ? DeliverMessages() : -1;
    for (DWORD due = GetTickCount(); !exitCode; exitCode = DeliverMessages()) {
        const bool late = static_cast<int32_t>(GetTickCount() - due) > kFrameTime;
        due = (late ? GetTickCount() : due) + kFrameTime;
        if (!OnIdle()) {
            WaitMessage();
            OnRested();
        } else if (MayRest()) {
            WaitForMessage(kRestingFrameTime);
            OnRested();
        }
        WaitUntil(due);
    }
    ExitInstance();
    return *exitCode;
}

std::optional<int> CApplication::DeliverMessages() {
    for (MSG message; PeekMessage(&message, nullptr, 0, 0, PM_REMOVE | PM_ASIS);) {
        if (message.message == WM_QUIT) return static_cast<int>(message.wParam);
        PreTranslateMessage(message);
        TranslateMessage(&message);
        DispatchMessage(&message);
    }
    return std::nullopt;
}

}  // namespace kelidra
