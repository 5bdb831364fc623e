#include "kelidra/shell/explorer/file_dialogs.h"

#include <algorithm>

#include "kelidra/engine/files/file_paths.h"
#include "platform/files.h"
#include "platform/locale.h"

namespace kelidra {
namespace {

constexpr CVector kOutOfSight{10000, 0, 0};
constexpr size_t kLongestName = 16;

void PutInPlace(CWidget& widget, bool inUse) {
    if (widget.object) widget.object->Root().position = inUse ? VectorZero : kOutOfSight;
}

}  // namespace

std::string FreePath(const std::string& path, const std::string& otherFolder) {
    const std::string title = RemoveExtension(GetFileName(path)), extension = "." + GetFileExtension(path);
    const std::string base = title.substr(0, title.find_last_not_of("0123456789") + 1);
    int number = std::max(std::atoi(title.substr(base.size()).substr(0, 6).c_str()), 1);

    for (std::string name = title + extension;;) {
        const bool taken = host::FileExists((GetFileFolder(path) + name).c_str()) ||
                           (!otherFolder.empty() && host::FileExists((otherFolder + name).c_str()));
        if (!taken) return GetFileFolder(path) + name;
        const std::string digits = std::to_string(++number);
        name = base.substr(0, kLongestName - digits.size()) + digits + extension;
    }
}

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
    const std::string& typed = edit->caption;  // other points belong to the name, as in "Anna.v2"
    const std::string name =
        host::EqualIgnoringCase(GetFileExtension(typed), extension) ? RemoveExtension(typed) : typed;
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

void COpenFileDialog::List(const std::string& folder, const OfferedFiles& offered) {
    CFileList list(kMostFiles, CFileList::kFiles);
    list.List(folder.substr(0, folder.find_last_not_of('\\') + 1), offered.filter);
    for (const std::string& name : list.names) {
        const auto isNamedSo = [&](const std::string& path) {
            return host::EqualIgnoringCase(GetFileName(path), name);
        };
        if (offered.leavesOut && offered.leavesOut(name)) continue;
        if (std::ranges::none_of(files, isNamedSo)) files.push_back(list.folder + "\\" + name);
    }
}

bool COpenFileDialog::Setup(std::string_view title, const OfferedFiles& offered) {
    files.clear();
    List(offered.folder, offered);
    if (!offered.otherFolder.empty()) List(offered.otherFolder, offered);
    // By what the user reads: with their endings, "King 2.SAV" would come before "King.SAV".
    std::ranges::stable_sort(files, [](const std::string& a, const std::string& b) {
        return host::CompareIgnoringCase(RemoveExtension(GetFileName(a)), RemoveExtension(GetFileName(b))) < 0;
    });
    if (files.empty()) return false;

    panel->SetCaption(title);
    slider->minimum = float(std::min(Count() - kButtons, 0));
    slider->maximum = float(LastFirstShown());
    slider->step = 1;
    slider->SetValue(0);
    PutInPlace(*slider, Count() > kButtons);
    ShowPage(0);
    return true;
}

// Without its ending, unless another file differs in nothing else.
std::string COpenFileDialog::CaptionOf(const std::string& path) const {
    const auto isNamedSo = [title = RemoveExtension(GetFileName(path))](const std::string& other) {
        return host::EqualIgnoringCase(RemoveExtension(GetFileName(other)), title);
    };
    return std::ranges::count_if(files, isNamedSo) > 1 ? GetFileName(path) : RemoveExtension(GetFileName(path));
}

void COpenFileDialog::ShowPage(int first) {
    firstShown = std::clamp(first, 0, LastFirstShown());
    for (int k = 0; k < kButtons; ++k) {
        const bool hasFile = firstShown + k < Count();
        if (hasFile) buttons[k]->SetCaption(CaptionOf(files[firstShown + k]));
        PutInPlace(*buttons[k], hasFile);
    }
    panel->Redraw();
}

bool COpenFileDialog::Choose(uint32_t buttonId) {
    const uint32_t button = buttonId - kFirstButtonId;
    if (button >= kButtons || firstShown + int(button) >= Count()) return false;
    path = files[firstShown + button];
    return true;
}

}  // namespace kelidra
