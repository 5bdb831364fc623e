#include "classlib/dialog.h"

#include "classlib/application.h"
#include "classlib/controls.h"
#include "classlib/failure.h"
#include "classlib/text.h"
#include "classlib/view_loader.h"
#include "macshim/toolbox.h"

namespace {

template <typename T, typename F>
void ForEachOf(CView& view, const F& visit) {
    for (const auto& inner : view.Subviews()) {
        if (auto* wanted = dynamic_cast<T*>(inner.get())) visit(wanted);
        ForEachOf<T>(*inner, visit);
    }
}

constexpr int16_t kReturn = 13, kEnter = 3, kEscape = 27;

// Empty for other items.
std::string_view ButtonTitle(DialogPtr dialog, int16_t item) {
    int16_t type = 0;
    Handle control = nullptr;
    Rect box;
    GetDialogItem(dialog, item, &type, &control, &box);
    if ((type & ~itemDisable) != ctrlItem + btnCtrl || !control) return {};
    const uint8_t* title = (*reinterpret_cast<ControlHandle>(control))->contrlTitle;
    return {reinterpret_cast<const char*>(title + 1), title[0]};
}

// What leaves things as they are: Cancel or No where there is one, else the last button.
int16_t RefusingItem(DialogPtr dialog) {
    int16_t last = 1;
    for (int16_t item = 1; item <= CountDITL(dialog); ++item) {
        const std::string_view title = ButtonTitle(dialog, item);
        if (title == "Cancel" || title == "No") return item;
        if (!title.empty()) last = item;
    }
    return last;
}

}  // namespace

CButton* CDialog::DefaultButton() {
    CButton* found = nullptr;
    ForEachOf<CButton>(*this, [&](CButton* button) {
        if (!found && button->Command() == cmdOK) found = button;
    });
    return found;
}

void CDialogDirector::BuildFrom(std::string_view view) {
    SetWindow(LoadView(view, this));
    auto* dialog = dynamic_cast<CDialog*>(Window());
    if (!dialog) return;
    if (CButton* button = dialog->DefaultButton()) button->SetDefault(true);
}

void CDLOGDirector::Build(int16_t number) {
    BuildFrom("DLOG" + std::to_string(number));
}

bool CDialogDirector::Validate() {
    bool valid = true;
    if (window)
        ForEachOf<CDialogText>(*window, [&](CDialogText* text) {
            const bool isUsed = text->IsVisible() && text->IsActive();
            valid = valid && (!isUsed || text->Validate());
        });
    return valid;
}

void CDialogDirector::EndDialog(int32_t command, bool validate) {
    if (validate && !Validate()) return;
    dismissedBy = command;
    if (!validate && window) window->Hide();
}

void CDialogDirector::DoCommand(int32_t command, intptr_t extra) {
    switch (command) {
        case cmdOK: return EndDialog(cmdOK, true);
        case cmdCancel: return EndDialog(cmdCancel, false);
        default: return CDirector::DoCommand(command, extra);
    }
}

void CDialogDirector::DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) {
    auto* dialog = dynamic_cast<CDialog*>(Window());
    const bool period = event && event->modifiers & cmdKey && character == '.';
    if (character == kEscape || period) return DoCommand(cmdCancel);
    if (character == kReturn || character == kEnter) {
        CButton* button = dialog ? dialog->DefaultButton() : nullptr;
        return button && event ? button->Press() : DoCommand(cmdOK);
    }
    CDirector::DoKeyDown(character, keyCode, event);
}

// The close box means OK.
void CDialogDirector::CloseWindow(CWindow*) {
    EndDialog(cmdClose, true);
}

void CDialogDirector::BeginModal() {
    gopherBefore = gGopher;
    dismissedBy = 0;
    window->Show();
    // The first text that can be seen.
    if (!firstReceiver)
        ForEachOf<CEditText>(*window, [this](CEditText* text) {
            if (!firstReceiver && text->IsVisible() && text->IsActive()) firstReceiver = text;
        });
    window->Select();
    if (firstReceiver) firstReceiver->BecomeGopher(true);
    if (auto* text = dynamic_cast<CEditText*>(firstReceiver)) text->SelectAll();
}

void CDialogDirector::EndModal() {
    window->Hide();
    if (gopherBefore && gopherBefore != gGopher) gopherBefore->BecomeGopher(true);
}

int32_t CDialogDirector::RunModal(int32_t command) {
    defaultCommand = command;
    BeginModal();
    {
        AtEnd end([this] { EndModal(); });
        while (!dismissedBy) {
            gApplication->ProcessOneEvent();
            if (gApplication->phase == CApplication::Phase::Quitting) dismissedBy = cmdCancel;
        }
    }
    FinishValues(dismissedBy);
    return dismissedBy;
}

Boolean AlertFilter(DialogPtr dialog, EventRecord* event, int16_t* item) {
    if (event->what != keyDown) return false;
    const int key = event->message & 0xFF;
    if (key != kReturn && key != kEnter && key != kEscape) return false;
    const int16_t wanted = key == kEscape ? RefusingItem(dialog) : 1;
    if (ButtonTitle(dialog, wanted).empty()) return false;
    *item = wanted;
    return true;
}
