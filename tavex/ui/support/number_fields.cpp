#include "tavex/ui/support/number_fields.h"

#include <cmath>

#include "classlib/text.h"
#include "platform/trimmed.h"
#include "tavex/fileformat/locale_numbers.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

std::string TextOf(const CEditText& field) {
    Str255 text;
    field.GetText(text);
    return WindowsText(text);
}

}  // namespace

bool IsNumberText(std::string_view text) {
    text = host::Trimmed(text);
    if (text.empty()) return true;
    if (text.starts_with('-')) text.remove_prefix(1);
    const size_t signs = size_t(std::ranges::count(text, DecimalSign()));
    const size_t digits = size_t(std::ranges::count_if(text, [](char c) { return c >= '0' && c <= '9'; }));
    return digits > 0 && signs <= 1 && digits + signs == text.size();
}

bool HoldsNumber(const CEditText& field) {
    return !host::Trimmed(TextOf(field)).empty() && IsNumberText(TextOf(field));
}

// Who writes 12,5 where a point is wanted is told so.
bool CheckNumber(CDialogText& field) {
    std::string text = TextOf(field);
    if (IsNumberText(text)) return true;
    std::ranges::replace(text, DecimalSign() == ',' ? '.' : ',', DecimalSign());
    return field.Refuse(IsNumberText(text) ? TextOfFault(NumberFault::OtherSign, std::string(1, DecimalSign()))
                                           : TextOfFault(NumberFault::None));
}

bool CheckNumber(CDialogText& field, float least, float greatest) {
    if (!CheckNumber(field)) return false;
    const double number = NumberIn(field);
    if (number >= least && number <= greatest) return true;
    const auto shown = [](float limit) {
        constexpr int16_t kThreeDecimals = 3;
        return FormatLocalNumber(limit, limit == std::round(limit) ? 0 : kThreeDecimals);
    };
    return field.Refuse(TextOfFault(NumberFault::OutOfRange, shown(least), shown(greatest)));
}

double NumberIn(const CEditText& field) {
    return ParseLocalNumber(TextOf(field));
}

float NumberIn(const CEditText& field, float present, int16_t decimals) {
    return TextOf(field) == FormatLocalNumber(present, decimals) ? present : float(NumberIn(field));
}

void ShowNumber(CEditText& field, int number) {
    field.SetText(ToolboxText(std::to_string(number)));
}

void ShowNumber(CEditText& field, float number) {
    constexpr int16_t kThreeDecimals = 3;
    field.SetText(ToolboxText(FormatLocalNumber(number, kThreeDecimals)));
}
