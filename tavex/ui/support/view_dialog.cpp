#include "tavex/ui/support/view_dialog.h"

#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/ui/support/number_fields.h"
#include "tavex/ui/support/pascal_strings.h"

// ---- Items

int32_t ViewItems::Number(int32_t item) const {
    const auto* control = dynamic_cast<const CControl*>(&Item(item));
    return control ? control->GetValue() : Item<CIntegerText>(item).GetNumber();
}

float ViewItems::Real(int32_t item) const {
    return float(NumberIn(Item<CEditText>(item)));
}

std::string ViewItems::Text(int32_t item) const {
    Str255 text;
    Item<CStaticText>(item).GetText(text);
    return WindowsText(text);
}

void ViewItems::SetItem(int32_t item, int32_t number) const {
    auto* control = dynamic_cast<CControl*>(&Item(item));
    control ? control->SetValue(ToShort(number)) : SetItem(item, std::to_string(number));
}

void ViewItems::SetItem(int32_t item, float number) const {
    ShowNumber(Item<CEditText>(item), number);
}

void ViewItems::SetItem(int32_t item, const std::string& text) const {
    Item<CStaticText>(item).SetText(ToolboxText(text));
}

void ViewItems::SetRange(int32_t item, int32_t least, int32_t greatest) const {
    Item<CIntegerText>(item).SetRange(least, greatest);
}

void ViewItems::SetActive(int32_t item, bool on) const {
    on ? Item(item).Activate() : Item(item).Deactivate();
    Item(item).Refresh();
}

void ViewItems::SelectField(int32_t item) const {
    Item(item).BecomeGopher(true);
    Item<CEditText>(item).SelectAll();
}

bool ViewItems::ReportChange(CCollaborator* provider, int32_t reason, void* info) {
    const auto* pane = dynamic_cast<const CView*>(provider);
    if (!pane || !itemWindow || itemWindow->FindItem(pane->id) != pane) return false;
    const int32_t item = pane->id - firstId;
    ItemValue changed;
    if (reason == kTextChanged) {
        const auto* field = dynamic_cast<const CIntegerText*>(pane);
        field ? void(changed.number = field->GetNumber()) : void(changed.text = Text(item));
    } else if (reason == (dynamic_cast<const CPopupPane*>(pane) ? kPopupChosen : kControlChanged) &&
               dynamic_cast<const CControl*>(pane)) {
        changed.value = *static_cast<int16_t*>(info);
    } else {
        return false;
    }
    const Restoring quiet(busy, true);
    ValueChanged(changed, item);
    return true;
}

// ---- Dialogs

void CViewDialogBase::ValueToPane(int32_t item, ValuePlace value) const {
    std::visit([&](const auto* place) { SetItem(item, *place); }, value);
}

void CViewDialogBase::ValueFromPane(int32_t item, ValuePlace value) const {
    if (bool** isOn = std::get_if<bool*>(&value)) **isOn = IsOn(item);
    if (int32_t** number = std::get_if<int32_t*>(&value)) **number = Number(item);
    if (float** real = std::get_if<float*>(&value)) **real = NumberIn(Item<CEditText>(item), **real);
    if (std::string** text = std::get_if<std::string*>(&value)) **text = Text(item);
}

std::vector<int32_t> CViewDialogBase::ButtonCommands() const {
    std::vector<int32_t> commands;
    for (const auto& view : window->Subviews()) {
        const auto* button = dynamic_cast<const CButton*>(view.get());
        if (button && button->Command() && button->Command() != cmdOK && button->Command() != cmdCancel)
            commands.push_back(button->Command());
    }
    return commands;
}

void CViewDialogBase::DoCommand(int32_t command, intptr_t extra) {
    std::ranges::count(ButtonCommands(), command) ? ButtonCommand(command) : CDialogDirector::DoCommand(command, extra);
}

void CViewDialogBase::UpdateMenus() {
    CDialogDirector::UpdateMenus();
    for (const int32_t command : ButtonCommands()) gBartender->Enable(command);
}

void CheckDialogName(const ViewItems& dialog, int32_t item) {
    constexpr size_t kLongestName = 31;
    constexpr int16_t kTooLong = 23;
    if (dialog.Text(item).size() <= kLongestName) return;
    ShowWarningText(MessageText(kTooLong));
    dialog.SetItem(item, dialog.Text(item).substr(0, kLongestName));
}

bool AreFramesInOrder(const ViewItems& dialog, int32_t first, int32_t last) {
    constexpr int16_t kWrongOrder = 24;
    return dialog.Number(first) <= dialog.Number(last) ||
           dialog.Item<CDialogText>(last).Refuse(MessageText(kWrongOrder));
}

std::string NoneText() {
    constexpr int16_t kNone = 4;
    return GetIndexedString(kTitleTexts, kNone);
}

void RegisterDialogClasses() {
    for (const char* name :
         {"CMakeIKKeys", "x_CMakeIKKeys", "CQTimeDoc", "x_CQTimeDoc", "CQuicktimeOptions", "x_CQuicktimeOptions",
          "TUIPrefDLOGDirector", "CCharacterDLOGDialog", "x_CLibNamePopup", "x_CLibPreviewPane", "x_CLibraryBG",
          "x_CLibraryName", "x_CLibraryTable", "x_CVeskPane", "x_CVeskShellWindow"})
        RegisterClass({name});
}
