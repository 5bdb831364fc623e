// The explorer's four modal dialogs: message, question, save, open.
#include <algorithm>

#include "kelidra/avatar/avatar_maker.h"
#include "kelidra/shell/explorer/explorer_gadget.h"
#include "platform/ui.h"

namespace kelidra {
namespace {

// Added to the id of a message's or a question's panel.
constexpr uint32_t kAnswerWidget = 1, kTextWidget = 2, kSecondLineWidget = 3;

// The second line stands before the answer. An empty one hides behind it.
void SetTextOf(CPanel& panel, std::string_view text) {
    const size_t end = std::min(text.find('\n'), text.size());
    const std::string_view rest = text.substr(std::min(end + 1, text.size()));
    CWidget* second = panel.FindWidget(panel.id + kSecondLineWidget);
    panel.FindWidget(panel.id + kTextWidget)->SetCaption(text.substr(0, end));
    second->SetCaption(rest);
    rest.empty() ? second->Conceal() : second->Reveal();
    panel.SortWidgets([&](const CWidget& widget) {
        if (widget.id == panel.id + kTextWidget) return 0;
        return widget.id == panel.id + kAnswerWidget ? 2 : rest.empty() ? 3 : 1;
    });
}

}  // namespace

void CExplorerGadget::BuildDialogs() {
    const auto addTextDialog = [&](const char* panelName, uint32_t id, WidgetType answerType,
                                   std::string_view caption) {
        CPanel* panel = modalMenu->AddPanel(panelName, id, this, id);
        panel->AddWidget(WidgetType::Dialog, "...", id + kTextWidget, nullptr, kNoEvent);
        panel->AddWidget(WidgetType::Dialog, "...", id + kSecondLineWidget, nullptr, kNoEvent);
        panel->AddWidget(answerType, caption, id + kAnswerWidget, this, id);
    };
    addTextDialog("...", kQuestionPanelId, WidgetType::BiBool, texts.yesNo);
    addTextDialog("WARNING", kMessagePanelId, WidgetType::Button, texts.ok);
    openDialog.Build(*modalMenu, *this);
    saveDialog.Build(*modalMenu, *this, texts.ok);
}

bool CExplorerGadget::ShowMessage(std::string_view title, std::string_view text, CGadget* asking, EventCode ok,
                                  EventCode cancel, const void* data) {
    return OpenTextDialog(kMessagePanelId, title, text, {asking, ok, cancel, cancel, data});
}

bool CExplorerGadget::AskYesNo(std::string_view title, std::string_view question, CGadget* asking, EventCode yes,
                               EventCode no, EventCode cancel, const void* data) {
    return OpenTextDialog(kQuestionPanelId, title, question, {asking, yes, no, cancel, data});
}

// A dialog that is open gives way; cancelled, it may lead back to the one before it.
void CExplorerGadget::AskToQuit() {
    while (answer) CloseDialog(&Answer::cancel);
    const CAvatarMakerGadget* maker = AvatarMaker();
    const bool losesWork = maker && maker->HasUnsavedWork();
    AskYesNo(texts.quit, losesWork ? texts.confirm + "\n" + texts.discard : texts.confirm, this, kEventQuitConfirmed,
             kNoEvent, kNoEvent, nullptr);
}

bool CExplorerGadget::AskSaveFile(std::string_view title, const std::string& path, CGadget* asking, EventCode accept,
                                  EventCode cancel) {
    if (answer) return false;
    saveDialog.Setup(title, path);
    OpenDialog(saveDialog.panel, {asking, accept, cancel, cancel, nullptr, &saveDialog.path});
    saveDialog.BeginTyping();
    return true;
}

bool CExplorerGadget::AskOpenFile(std::string_view title, const OfferedFiles& offered, CGadget* asking,
                                  EventCode accept, EventCode cancel) {
    if (answer) return false;
    if (!openDialog.Setup(title, offered)) return ShowMessage(title, texts.noFile, asking, cancel, cancel, nullptr);
    return OpenDialog(openDialog.panel, {asking, accept, cancel, cancel, nullptr, &openDialog.path});
}

bool CExplorerGadget::OpenTextDialog(uint32_t panelId, std::string_view title, std::string_view text,
                                     const Answer& newAnswer) {
    if (answer) return false;
    CPanel* panel = modalMenu->FindPanel(panelId);
    panel->SetCaption(title);
    SetTextOf(*panel, text);
    panel->Redraw();
    return OpenDialog(panel, newAnswer);
}

bool CExplorerGadget::OpenDialog(CPanel* panel, const Answer& newAnswer) {
    if (answer) return false;
    answer = newAnswer;
    modalMenu->OpenPanel(panel);
    Deactivate();
    manager->PushFocus(this);
    return true;
}

void CExplorerGadget::CloseDialog(EventCode Answer::*kind) {
    const Answer given = *std::exchange(answer, std::nullopt);
    modalMenu->ClosePanel();
    Activate();
    manager->RemoveFocus(this);
    if (given.gadget && given.*kind != kNoEvent) {
        manager->Send(given.gadget, given.*kind, given.path ? given.path->c_str() : given.data);
    }
}

void CExplorerGadget::HandleDialogEvent(EventCode code, const WidgetEvent& report) {
    if (!answer) return;
    if (report.id == code) return CloseDialog(&Answer::cancel);  // the panel itself

    switch (code) {
        case kQuestionPanelId: return CloseDialog(report.on ? &Answer::yes : &Answer::no);
        case kMessagePanelId: return CloseDialog(&Answer::yes);
        case CSaveFileDialog::kPanelId:
            if (saveDialog.CompletePath()) CloseDialog(&Answer::yes);
            return;
        case COpenFileDialog::kPanelId:
            if (report.id == COpenFileDialog::kSliderId) openDialog.ShowPage(TruncateToInt(report.value));
            if (openDialog.Choose(report.id)) CloseDialog(&Answer::yes);
            return;
    }
}

void CExplorerGadget::HandleDialogKey(int key) {
    const CPanel* panel = modalMenu->OpenedPanel();
    // In the list of files there is nothing that Enter could mean.
    if (key == host::VK_ESCAPE || (key == host::VK_RETURN && panel == openDialog.panel)) {
        CloseDialog(&Answer::cancel);
    } else if (key == host::VK_RETURN && (panel != saveDialog.panel || saveDialog.CompletePath())) {
        CloseDialog(&Answer::yes);
    }
}

}  // namespace kelidra
