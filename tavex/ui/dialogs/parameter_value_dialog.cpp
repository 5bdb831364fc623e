#include "tavex/ui/dialogs/parameter_value_dialog.h"

#include "classlib/text.h"
#include "tavex/fileformat/locale_numbers.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/number_fields.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

constexpr int16_t kDialog = 137, kNotANumber = 145, kLimitsCross = 146;
constexpr int32_t kName = 10;
constexpr int16_t kThreeDecimals = 3, kFiveDecimals = 5;

constexpr struct {
    int32_t item;
    float ParameterSettings::*value;
    int16_t decimals;
} kNumbers[] = {{3, &ParameterSettings::value, kThreeDecimals},
                {12, &ParameterSettings::sensitivity, kFiveDecimals},
                {5, &ParameterSettings::minimum, kThreeDecimals},
                {7, &ParameterSettings::maximum, kThreeDecimals}};
constexpr int32_t kMaximum = 7;

}  // namespace

CEditText* TUIParmValueDLOGDirector::Field(int32_t item) const {
    return Window()->Find<CEditText>(item);
}

void TUIParmValueDLOGDirector::Init(CDirectorOwner* chief, const ParameterSettings& present) {
    CDirector::Init(chief);
    Build(kDialog);
    settings = present;
    for (const auto& number : kNumbers)
        Field(number.item)->SetText(ToolboxText(FormatLocalNumber(settings.*number.value, number.decimals)));
    Field(kName)->SetText(ToolboxText(settings.name));
}

// Says why and leads back to the field.
bool TUIParmValueDLOGDirector::Refuse(int16_t message, CEditText* field) {
    CDLOGDirector note;
    note.Init(this);
    note.Build(message);
    note.RunModal(message == kNotANumber ? cmdCancel : cmdOK);
    field->BecomeGopher(true);
    field->SelectAll();
    return false;
}

bool TUIParmValueDLOGDirector::Validate() {
    ParameterSettings typed = settings;
    for (const auto& number : kNumbers) {
        CEditText* field = Field(number.item);
        if (!HoldsNumber(*field)) return Refuse(kNotANumber, field);
        typed.*number.value = float(NumberIn(*field));
    }
    if (typed.maximum < typed.minimum) return Refuse(kLimitsCross, Field(kMaximum));
    Str255 name;
    Field(kName)->GetText(name);
    typed.name = WindowsText(name);
    settings = typed;
    return true;
}

void TUIParmValueDLOGDirector::DoCommand(int32_t command, intptr_t extra) {
    command == cmdGraph ? EndDialog(cmdGraph, true) : CDLOGDirector::DoCommand(command, extra);
}
