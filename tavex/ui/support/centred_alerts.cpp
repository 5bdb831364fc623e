#include "tavex/ui/support/centred_alerts.h"

#include "classlib/application.h"
#include "classlib/dialog.h"
#include "macshim/quickdraw/quickdraw.h"
#include "macshim/resources/resource_manager.h"
#include "macshim/toolboxui/toolboxui.h"
#include "macshim/utilities/system.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/services.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

constexpr int16_t kPlainText = 6, kOneButton = 135;

Boolean SaveChangesKeyFilter(DialogPtr, EventRecord* event, int16_t* item) {
    const auto answer = [&](SaveAnswer by) { return *item = int16_t(by), true; };
    if (event->what != keyDown && event->what != autoKey) return false;
    switch (toupper(event->message & 0xFF)) {
        case 13:
        case 3:
        case 'S': return answer(SaveAnswer::Save);
        case 'D': return answer(SaveAnswer::DontSave);
        case 27: return answer(SaveAnswer::Cancel);
        case '.': return event->modifiers & cmdKey && answer(SaveAnswer::Cancel);
    }
    return false;
}

AlertSign SignOf(AlertKind kind) {
    return kind == AlertKind::Caution  ? AlertSign::Caution
           : kind == AlertKind::Notice ? AlertSign::Note
                                       : AlertSign::Question;
}

// In the middle of drawing, the windows behind an alert have to wait.
bool CanUpdateWindows() {
    return gApplication && !gBatchUpdate && !(gIsViewBeingDrawn && gIsViewBeingDrawn());
}

void UpdateUncovered(WindowPtr window) {
    CWindow* uncovered = WindowObject(window);
    if (uncovered && CanUpdateWindows()) uncovered->Update();
}

class EngineAlerts : public AlertHook {
  public:
    int32_t ShowAlert(AlertKind kind, int32_t alertId, int32_t list, int32_t index) override {
        const std::string text = list ? GetIndexedString(int16_t(list), int16_t(index)) : "";
        return ::ShowAlert(alertId ? int16_t(alertId) : kOneButton, SignOf(kind), text);
    }
    int32_t ShowWarningText(const std::string& text) override {
        return ::ShowAlert(kPlainText, AlertSign::Caution, text);
    }
};

}  // namespace

int16_t ShowAlert(int16_t id, AlertSign sign, const std::string& text) {
    const auto part = [&](size_t number) {
        constexpr size_t kRoom = sizeof(Str255) - 1;
        return ToolboxText(std::string_view(text).substr(std::min(number * kRoom, text.size()), kRoom));
    };
    if (!text.empty()) ParamText(part(0), part(1), part(2), nullptr);
    if (!GetResource('ALRT', id)) {
        SysBeep(1);
        return 2;
    }
    GrafPtr port;
    GetPort(&port);
    InitCursor();
    if (CanUpdateWindows()) gApplication->UpdateWindows();  // what has just been opened shows its contents
    if (gDecorator) gDecorator->PositionDialog('ALRT', id);
    int16_t item = 2;
    switch (sign) {
        case AlertSign::Question: item = Alert(id, AlertFilter); break;
        case AlertSign::Caution: item = CautionAlert(id, AlertFilter); break;
        case AlertSign::Note: item = NoteAlert(id, AlertFilter); break;
        case AlertSign::Stop: item = StopAlert(id, AlertFilter); break;
    }
    SetPort(port);
    ForceNextPrepare();
    return item;
}

bool AskToDelete(const std::string& name, Deleted from) {
    constexpr int16_t kQuestion = 134, kDelete = 1;
    ParamText(ToolboxText(MessageText(int16_t(from), name)), nullptr, nullptr, nullptr);
    return CallAlertHook(AlertKind::Caution, kQuestion) == kDelete;
}

SaveAnswer AskToSave(int16_t alertId, const std::string& name) {
    gApplication->UpdateWindows();
    ParamText(ToolboxText(name), nullptr, nullptr, nullptr);
    gDecorator->PositionDialog('ALRT', alertId);
    InitCursor();
    const int16_t answer = CautionAlert(alertId, SaveChangesKeyFilter);
    ForceNextPrepare();
    return SaveAnswer(answer);
}

int16_t NoteAlertCentered(int16_t id) {
    if (GetResource('ALRT', id)) return ShowAlert(id, AlertSign::Note);
    ShowAlert(kPlainText, AlertSign::Stop, "ALRT not found");
    return 2;
}

int16_t StopAlertCentered(int16_t id) {
    return ShowAlert(id, AlertSign::Stop);
}

void AlertWithCode(int16_t textNumber, OSType code, const std::string& text) {
    std::string message = GetIndexedString(kPlugInErrorTexts, textNumber);
    for (int shift = 24; shift >= 0; shift -= 8)
        if (const size_t place = message.find("%c"); place != std::string::npos)
            message.replace(place, 2, 1, char(code >> shift & 0xFF));
    ShowAlert(kPlainText, AlertSign::Note, message + text);
}

DialogPtr CenteredDialog(int16_t id, void* storage, WindowPtr behind, int percent) {
    const DialogPtr dialog = GetNewDialog(id, storage, behind);
    if (!dialog) return nullptr;
    const Rect screen = (*GetGrayRgn())->rgnBBox, size = dialog->portRect;
    const int top = std::max<int>(screen.top, GetMBarHeight());
    MoveWindow(dialog, int16_t((screen.left + screen.right - (size.right - size.left)) / 2),
               int16_t(top + percent * (screen.bottom - top - (size.bottom - size.top)) / 100), true);
    return dialog;
}

void ConnectEngineAlerts() {
    static EngineAlerts alerts;
    UpdateBehindDialog = UpdateUncovered;
    SetAlertHook(&alerts);
    gServices.showAlert = [](const std::string& text, int32_t kind) {
        return int32_t(ShowAlert(kPlainText, SignOf(AlertKind(kind)), text));
    };
    if (!gServices.cancelled) gServices.cancelled = [] { return IsKeyHeld(kKeyEscape); };
}
