#include "tavex/ui/panes/status_bar.h"

#include "classlib/application.h"
#include "classlib/text.h"
#include "classlib/window.h"
#include "macshim/toolbox.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/render/image/cancel_check.h"
#include "tavex/scene/services.h"
#include "tavex/ui/support/pascal_strings.h"
#include "tavex/ui/support/port_keeper.h"

CTavexStatusBar* gStatusBar = nullptr;

namespace {

constexpr int16_t kWidth = 320, kHeight = 76, kMargin = 12, kBarHeight = 10, kButtonWidth = 84, kButtonHeight = 24;
constexpr std::chrono::milliseconds kBetweenLooks{50}, kBeforeShown{300};

RGBColor ColourOf(int systemColour) {
    const host::COLORREF colour = host::GetSysColor(systemColour);
    const auto part = [&](int shift) { return uint16_t((colour >> shift & 0xFF) * 257); };
    return {part(0), part(8), part(16)};
}

}  // namespace

class CProgressPane : public CPane {
  public:
    float share = 0;

    void Draw(const Rect&) override {
        const Rect frame = ToRect(GetFrame());
        const int16_t reached = int16_t(frame.left + share * float(frame.right - frame.left));
        Fill({frame.top, frame.left, frame.bottom, reached}, host::COLOR_HIGHLIGHT);
        Fill({frame.top, reached, frame.bottom, frame.right}, host::COLOR_APPWORKSPACE);
    }

  private:
    static void Fill(const Rect& area, int colour) {
        const RGBColor fill = ColourOf(colour);
        RGBColor before;
        GetForeColor(&before);
        RGBForeColor(&fill);
        PaintRect(&area);
        RGBForeColor(&before);
    }
};

CTavexStatusBar::CTavexStatusBar() {
    const PortKeeper port;
    supervisor = gApplication;
    const auto [top, left] = gPreferences.statusBarLoc;
    window = std::make_unique<CWindow>();
    window->InitNew({top, left, int16_t(top + kHeight), int16_t(left + kWidth)}, ToolboxText(), plainDBox, true, false,
                    this);
    window->SetSizeLimits({kHeight, kWidth, kHeight, kWidth});
    gDesktop->KeepOnScreen(window.get());

    constexpr int32_t kInner = kWidth - 2 * kMargin;
    text = window->Add<CStaticText>(this, kInner, 16, kMargin, 10, sizFIXEDLEFT, sizFIXEDTOP);
    progress = window->Add<CProgressPane>(this, kInner - kButtonWidth - kMargin, kBarHeight, kMargin, 45, sizFIXEDLEFT,
                                          sizFIXEDTOP);
    auto* button = window->Add<CButton>(this, kButtonWidth, kButtonHeight, kWidth - kMargin - kButtonWidth, 38,
                                        sizFIXEDLEFT, sizFIXEDTOP);
    button->Create(ToolboxText("Cancel"), cmdCancel);
    gStatusBar = this;
}

CTavexStatusBar::~CTavexStatusBar() {
    const PortKeeper port;
    if (gStatusBar == this) gStatusBar = nullptr;
    window->TakeApart();
    if (gApplication) gApplication->FreeLater(std::move(window));
}

void CTavexStatusBar::SetText(const std::string& newText) {
    const PortKeeper port;
    text->SetText(ToolboxText(newText));
    Update();
}

void CTavexStatusBar::SetProgress(float share) {
    progress->share = partStart + partSize * std::clamp(share, 0.0f, 1.0f);
    const Clock::time_point now = Clock::now();
    if (now - lastDrawn < kBetweenLooks) return;
    lastDrawn = now;
    const PortKeeper port;
    Update();
}

void CTavexStatusBar::Update() {
    if (!window->IsVisible() && Clock::now() - started > kBeforeShown) window->Show();
    if (!window->IsVisible()) return;
    // The work may have opened a window over its button.
    if (!gDesktop->IsFront(window.get())) BringToFront(window->MacWindow());
    window->DrawAll(window->GetFrame());
}

bool CTavexStatusBar::UserCancelled() {
    const Clock::time_point now = Clock::now();
    if (cancelled || now - lastLook < kBetweenLooks) return cancelled;
    lastLook = now;
    const PortKeeper port;
    if (window->IsVisible()) HandleClicks();
    cancelled = cancelled || CancelKeyWaits();
    return cancelled;
}

// Of all clicks those beside the window are dropped.
void CTavexStatusBar::HandleClicks() {
    EventRecord event;
    while (!cancelled && GetNextEvent(mDownMask, &event)) {
        WindowPtr under = nullptr;
        if (FindWindow(event.where, &under) == inContent && under == window->MacWindow()) window->DispatchClick(event);
    }
}

void CTavexStatusBar::DoCommand(int32_t command, intptr_t extra) {
    if (command == cmdCancel) cancelled = true;
}

void ConnectStatusBar() {
    gServices.showProgress = [](int32_t done, int32_t total) {
        if (gStatusBar && total > 0) gStatusBar->SetProgress(float(done) / float(total));
    };
    gServices.goesOn = [](int32_t done, int32_t total) {
        gServices.showProgress(done, total);
        return !gStatusBar || !gStatusBar->UserCancelled();
    };
    gServices.cancelled = [] { return gStatusBar ? gStatusBar->UserCancelled() : CancelKeyWaits(); };
}
