#include "tavex/ui/dialogs/parameter_value_dialog.h"

#include "tavex/fileformat/locale_numbers.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/number_fields.h"

namespace {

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

void TUIParmValueDLOGDirector::Init(CDirectorOwner* chief, const ParameterSettings& present) {
    CDirector::Init(chief);
    BuildWindow({"DLOG137"});
    settings = present;
    Refresh();
}

void TUIParmValueDLOGDirector::Refresh() {
    for (const auto& number : kNumbers)
        SetItem(number.item, FormatLocalNumber(settings.*number.value, number.decimals));
    SetItem(kName, settings.name);
}

bool TUIParmValueDLOGDirector::Validate() {
    ParameterSettings typed = {.name = Text(kName)};
    for (const auto& number : kNumbers) {
        auto& field = Item<CDialogText>(number.item);
        if (!CheckNumber(field)) return false;
        typed.*number.value = NumberIn(field, settings.*number.value, number.decimals);
    }
    if (typed.maximum < typed.minimum) return Item<CDialogText>(kMaximum).Refuse(TextOfFault(NumberFault::LimitsCross));
    settings = typed;
    return true;
}

void TUIParmValueDLOGDirector::DoCommand(int32_t command, intptr_t extra) {
    command == cmdGraph ? EndDialog(cmdGraph, true) : CDLOGDirector::DoCommand(command, extra);
}
