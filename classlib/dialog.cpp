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

constexpr int16_t kReturn = 13, kEnter = 3, kTab = 9, kEscape = 27;

bool IsButton(DialogPtr dialog, int16_t item) {
    int16_t type = 0;
    Handle control = nullptr;
    Rect box;
    GetDialogItem(dialog, item, &type, &control, &box);
    return (type & ~itemDisable) == ctrlItem + btnCtrl;
}

}  // namespace

CButton* CDialog::DefaultButton() {
    CButton* found = nullptr;
    ForEachOf<CButton>(*this, [&](CButton* button) {
        if (!found && button->Command() == cmdOK) found = button;
    });
    return found;
}

CEditText* CDialog::NextText(const CBureaucrat* current) {
    CEditText *first = nullptr, *next = nullptr;
    bool passed = false;
    ForEachOf<CEditText>(*this, [&](CEditText* text) {
        if (text == current) {
            passed = true;
            return;
        }
        if (!text->IsVisible() || !text->IsActive()) return;
        if (!first) first = text;
        if (passed && !next) next = text;
    });
    return next ? next : first;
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
    if (character == kTab && dialog) {
        if (CEditText* next = dialog->NextText(gGopher)) {
            next->BecomeGopher(true);
            next->SelectAll();
        }
        return;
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
    // Only what can be seen takes the keyboard.
    auto* dialog = dynamic_cast<CDialog*>(Window());
    if (dialog && !firstReceiver) firstReceiver = dialog->NextText(nullptr);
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
    const int16_t wanted = key == kEscape && CountDITL(dialog) > 1 && IsButton(dialog, 2) ? 2 : 1;
    if (!IsButton(dialog, wanted)) return false;
    *item = wanted;
    return true;
}
