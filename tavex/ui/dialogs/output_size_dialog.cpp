#include "tavex/ui/dialogs/output_size_dialog.h"

#include "classlib/text.h"
#include "macshim/toolbox.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/support/command_numbers.h"

namespace {

constexpr int16_t kDialog = 141;
enum Item { kWidth = 4, kHeight = 7, kKeepProportions = 8, kLocked = 9, kMatchBackground = 10 };
constexpr int32_t kWindowFrame = 15;  // of the window around the view

int32_t Rounded(double size) {
    return int32_t(size + 0.5);
}

}  // namespace

void CAspectDLOGDirector::Init(CDirectorOwner* chief, const OutputSize& size, int32_t pictureWidth,
                               int32_t pictureHeight) {
    CDirector::Init(chief);
    Build(kDialog);
    backgroundWidth = pictureWidth, backgroundHeight = pictureHeight;
    width = Window()->Find<CIntegerText>(kWidth), height = Window()->Find<CIntegerText>(kHeight);
    keepProportions = Window()->Find<CCheckBox>(kKeepProportions), locked = Window()->Find<CCheckBox>(kLocked);
    if (!backgroundWidth || !backgroundHeight) Window()->FindItem(kMatchBackground)->Hide();

    const Restoring quiet(busy, true);
    width->SetNumber(size.width);
    height->SetNumber(size.height);
    keepProportions->SetValue(size.keepProportions);
    locked->SetValue(size.isLocked);
    aspect = size.height ? double(size.width) / size.height : 1;
}

OutputSize CAspectDLOGDirector::Values() const {
    return {width->GetNumber(), height->GetNumber(), keepProportions->GetValue() != 0, locked->GetValue() != 0};
}

void CAspectDLOGDirector::DoCommand(int32_t command, intptr_t extra) {
    if (command != cmdMatchBackground) return CDLOGDirector::DoCommand(command, extra);
    const Restoring quiet(busy, true);
    aspect = double(backgroundWidth) / backgroundHeight;
    width->SetNumber(backgroundWidth);
    height->SetNumber(backgroundHeight);
    keepProportions->SetValue(1);
    KeepOnScreen();
}

void CAspectDLOGDirector::ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {
    if (busy) return;
    const Restoring quiet(busy, true);
    const OutputSize now = Values();
    if (provider == keepProportions && now.keepProportions && now.height > 0) aspect = double(now.width) / now.height;
    if (reason != kTextChanged) return;
    if (now.keepProportions) provider == width ? FollowWidth() : FollowHeight();
    KeepOnScreen();
}

void CAspectDLOGDirector::FollowWidth() {
    height->SetNumber(Rounded(width->GetNumber() / aspect));
}

void CAspectDLOGDirector::FollowHeight() {
    width->SetNumber(Rounded(height->GetNumber() * aspect));
}

void CAspectDLOGDirector::KeepOnScreen() {
    const Rect screen = (*GetGrayRgn())->rgnBBox;
    const bool together = keepProportions->GetValue();
    bool cut = false;
    if (width->GetNumber() > screen.right - kWindowFrame) {
        cut = true;
        width->SetNumber(screen.right - kWindowFrame);
        if (together) FollowWidth();
    }
    if (height->GetNumber() > screen.bottom - kWindowFrame) {
        cut = true;
        height->SetNumber(screen.bottom - kWindowFrame);
        if (together) FollowHeight();
    }
    if (cut) SysBeep(3);
}
