// A small window that tells how far a long computation is, and ends it when the user wishes.
// While it stands, clicks and keys reach nothing else.
#pragma once

#include <chrono>
#include <memory>
#include <string>

#include "classlib/bureaucrat.h"

class CProgressPane;
class CStaticText;
class CWindow;

class CTavexStatusBar : public CBureaucrat {
  public:
    CTavexStatusBar();  // appears only when the computation takes its time
    ~CTavexStatusBar() override;

    void SetText(const std::string& text);
    void SetProgress(float share);  // 0 to 1
    // Progress from now on counts for this part of the whole.
    void SetPart(float first, float last) { partStart = first, partSize = last - first; }
    bool UserCancelled();  // by the button or a key; stays so

    void DoCommand(int32_t command, intptr_t extra = 0) override;

  private:
    void Update();
    void HandleClicks();

    std::unique_ptr<CWindow> window;
    CStaticText* text = nullptr;
    CProgressPane* progress = nullptr;
    using Clock = std::chrono::steady_clock;
    const Clock::time_point started = Clock::now();
    Clock::time_point lastLook, lastDrawn;
    float partStart = 0, partSize = 1;
    bool cancelled = false;
};

extern CTavexStatusBar* gStatusBar;  // the one that stands, or null

// What the engine tells while it works goes to the bar that stands.
void ConnectStatusBar();
