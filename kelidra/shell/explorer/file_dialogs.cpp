#include "kelidra/shell/explorer/file_dialogs.h"

#include <algorithm>

#include "kelidra/engine/files/file_paths.h"

namespace kelidra {
namespace {

constexpr CVector kOutOfSight{10000, 0, 0};

void PutInPlace(CWidget& widget, bool inUse) {
    if (widget.object) widget.object->Root().position = inUse ? VectorZero : kOutOfSight;
}

}  // namespace

void CSaveFileDialog::Build(CMenuGadget& menu, CGadget& owner, std::string_view okText) {
    panel = menu.AddPanel("SAVE", kPanelId, &owner, kPanelId);
    edit = panel->AddWidget(WidgetType::Edit, "Foo", kNameId, &owner, kPanelId);
    panel->AddWidget(WidgetType::Button, okText, kOkId, &owner, kPanelId);
}

void CSaveFileDialog::Setup(std::string_view title, const std::string& proposedPath) {
    folder = GetFileFolder(proposedPath);
    extension = GetFileExtension(proposedPath);
    // The title of a file with a name of one letter would keep the extension.
    edit->SetCaption(RemoveExtension(GetFileName(proposedPath)));
    panel->SetCaption(title);
    panel->Redraw();
}

void CSaveFileDialog::BeginTyping() {
    panel->menu->SetFocusWidget(nullptr);  // it may still be the focus widget of the last time
    panel->menu->SetFocusWidget(edit);
}

bool CSaveFileDialog::CompletePath() {
    const std::string name = RemoveExtension(edit->caption);
    const size_t first = name.find_first_not_of(' '), last = name.find_last_not_of(' ');
    if (first == std::string::npos) {
        edit->PlaySound(WidgetSound::Error);
        BeginTyping();
        return false;
    }
    path = folder + name.substr(first, last + 1 - first) + "." + extension;
    return true;
}

void COpenFileDialog::Build(CMenuGadget& menu, CGadget& owner) {
    panel = menu.AddPanel("LOAD", kPanelId, &owner, kPanelId);
    for (int k = 0; k < kButtons; ++k) {
        buttons[k] = panel->AddWidget(WidgetType::Button, "...", kFirstButtonId + k, &owner, kPanelId);
    }
    slider = panel->Add<CSliderWidget>(WidgetType::Slider, "...", kSliderId, &owner, kPanelId);
}

bool COpenFileDialog::Setup(std::string_view title, const std::string& folder, const std::string& filter) {
    files.List(folder, filter);
    if (files.Count() == 0) return false;

    panel->SetCaption(title);
    slider->minimum = float(std::min(files.Count() - kButtons, 0));
    slider->maximum = float(LastFirstShown());
    slider->step = 1;
    slider->SetValue(0);
    PutInPlace(*slider, files.Count() > kButtons);
    ShowPage(0);
    return true;
}

void COpenFileDialog::ShowPage(int first) {
    firstShown = std::clamp(first, 0, LastFirstShown());
    for (int k = 0; k < kButtons; ++k) {
        const bool hasFile = firstShown + k < files.Count();
        if (hasFile) buttons[k]->SetCaption(GetFileTitle(files.names[firstShown + k]));
        PutInPlace(*buttons[k], hasFile);
    }
    panel->Redraw();
}

bool COpenFileDialog::Choose(uint32_t buttonId) {
    const uint32_t button = buttonId - kFirstButtonId;
    if (button >= kButtons || firstShown + int(button) >= files.Count()) return false;
    path = files.folder + "\\" + files.names[firstShown + button];
    return true;
}

}  // namespace kelidra
