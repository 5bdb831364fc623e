#include "tavex/ui/dialogs/help_screen.h"

#include "macshim/toolbox.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/ui/support/dialog_commands.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

// String lists, with a paragraph of at most two lines in each item.
constexpr std::pair<std::string_view, int16_t> kTopics[] = {{"AnimHelp", 3030}, {"ScrollingHelp", 3031}};
constexpr int16_t kParagraphHeight = 42;

}  // namespace

void CHelpPane::TakeTopic(std::string_view name) {
    for (const auto& [topic, list] : kTopics)
        for (int16_t item = 1; topic == name && !GetIndexedString(list, item).empty(); ++item)
            paragraphs.push_back(GetIndexedString(list, item));
}

void CHelpPane::Draw(const Rect& area) {
    EraseRect(&area);
    TextFont(0);
    TextSize(0);
    Rect box = ToRect(GetFrame());
    for (const std::string& paragraph : paragraphs) {
        const ToolboxText shown(paragraph);
        TETextBox(shown.text + 1, shown.text[0], &box, 0);
        box.top += kParagraphHeight;
    }
}

void CHelpScreen::Init(CDirectorOwner* chief) {
    AttachFactory<CHelpPane>("CHelpPane");
    CViewDialog::Init(chief);
    ShowAnimHelp();
}

void CHelpScreen::ButtonCommand(int32_t command) {
    command == cmdAnimHelp ? ShowAnimHelp() : ShowScrollingHelp();
}

void CHelpScreen::ShowTopic(std::string_view name) {
    auto& pane = Item<CHelpPane>(kText);
    pane.Reset();
    pane.TakeTopic(name);
    pane.Refresh();
}
