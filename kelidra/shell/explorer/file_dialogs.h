// The panels on which a file is named for saving, or chosen from a list. The explorer opens and closes them.
#pragma once

#include <array>
#include <functional>
#include <string>

#include "kelidra/shell/explorer/file_lists.h"
#include "kelidra/shell/widgets/menus_panels.h"

namespace kelidra {

// The path, or where a file has that name already, in its folder or the other one, a path with the next free number.
std::string FreePath(const std::string& path, const std::string& otherFolder = {});

// What the user may choose from.
struct OfferedFiles {
    std::string folder, filter;
    std::string otherFolder;                              // if any; of two files of one name the first folder's counts
    std::function<bool(const std::string&)> leavesOut{};  // by its name
};

class CSaveFileDialog {
  public:
    static constexpr uint32_t kPanelId = 0xCAE0, kOkId = 0xCAE3, kNameId = 0xCAE4;

    // The panel and its widgets report to the owner, with the panel's id as their event.
    void Build(CMenuGadget& menu, CGadget& owner, std::string_view okText);
    void Setup(std::string_view title, const std::string& proposedPath);
    void BeginTyping();
    bool CompletePath();  // false, with a sound, when there is no name

    CPanel* panel = nullptr;
    std::string path;

  private:
    CWidget* edit = nullptr;
    std::string folder, extension;
};

class COpenFileDialog {
  public:
    static constexpr uint32_t kPanelId = 0x70AD00, kSliderId = 0x70AD01, kFirstButtonId = 0x70AD10;

    void Build(CMenuGadget& menu, CGadget& owner);
    bool Setup(std::string_view title, const OfferedFiles& offered);  // false: no files
    void ShowPage(int first);
    bool Choose(uint32_t buttonId);  // false for what is no button with a file

    CPanel* panel = nullptr;
    std::string path;

  private:
    static constexpr int kButtons = 8;
    static constexpr size_t kMostFiles = 1024;

    void List(const std::string& folder, const OfferedFiles& offered);
    std::string CaptionOf(const std::string& path) const;
    int Count() const { return int(files.size()); }
    int LastFirstShown() const { return std::max(Count() - kButtons, 0); }

    std::vector<std::string> files;  // paths, by name
    std::array<CWidget*, kButtons> buttons{};
    CSliderWidget* slider = nullptr;
    int firstShown = 0;
};

}  // namespace kelidra
