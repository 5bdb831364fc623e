// The application framework: the message loop with its idle time, the profile, the command line and the main window.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "platform/ui.h"

namespace kelidra {

// The profile: values of the user that outlive a run.
void SetRegistryKey(std::string_view company);
int GetProfileInt(std::string_view section, std::string_view key, int otherwise);
std::string GetProfileString(std::string_view section, std::string_view key, std::string_view otherwise);
bool WriteProfileInt(std::string_view section, std::string_view key, int value);
bool WriteProfileString(std::string_view section, std::string_view key, std::string_view value);

host::HWND GetMainWindow();  // null before there is one

// Where the scene is drawn, in the coordinates of the screen: the largest rectangle of 16:10 in the middle of the
// window, with an even width. The field of view is horizontal, so a wider picture would lose its top and bottom.
host::RECT GetStageRect(host::HWND window);

void ShowWhatIsDrawn();  // in the middle of a long operation

// The pointer shows that the program is busy, for a scope.
class CWaitCursor {
  public:
    CWaitCursor() : before(host::SetCursor(host::LoadSystemCursor(host::IDC_WAIT))) {}
    CWaitCursor(const CWaitCursor&) = delete;
    ~CWaitCursor() { host::SetCursor(before); }

  private:
    host::HCURSOR before;
};

class CFrameWindow {
  public:
    CFrameWindow() = default;
    CFrameWindow(const CFrameWindow&) = delete;
    virtual ~CFrameWindow() { Destroy(); }

    host::HWND Handle() const { return window; }

  protected:
    // Makes the program's main window, hidden. It is an ordinary window of the desktop, or covers all of it.
    void Create(const char* name, host::HICON icon, bool fullScreen);
    void Destroy();
    virtual host::LRESULT WindowProc(host::UINT message, host::WPARAM wParam, host::LPARAM lParam);

  private:
    static host::LRESULT Dispatch(host::HWND window, host::UINT message, host::WPARAM wParam, host::LPARAM lParam);
    void PaintMargins(host::HDC dc) const;

    host::HWND window = nullptr;
};

class CApplication {
  public:
    virtual ~CApplication() = default;

    // Starts in the program's folder and answers the exit code.
    int Run(std::span<const std::string> arguments);

  protected:
    virtual void ParseParam(const std::string& text, bool isFlag) {}
    virtual bool InitInstance() = 0;
    virtual void ExitInstance() = 0;
    virtual void PreTranslateMessage(const host::MSG& message) {}
    virtual bool OnIdle() = 0;  // once a frame, for as long as it answers true; else again after the next message
    virtual bool MayRest() { return false; }  // then frames are rare until a message comes
    virtual void OnRested() {}

  private:
    std::optional<int> DeliverMessages();  // the exit code, when it is time to end
};

}  // namespace kelidra
