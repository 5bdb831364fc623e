#include "tavex/app/shell/program_icon.h"

#include "platform/ui/stroke_icon.h"
#include "platform/ui/theme.h"

// A lay figure in the middle of a leap.
host::HICON ProgramIcon() {
    constexpr host::COLORREF kWhite = 0xFFFFFF;
    static host::IconImage icon =
        host::MakeStrokeIcon(host::look::kAccentFill, {{kWhite, 21, {{71, 25}, {71, 25}}},
                                                       {kWhite, 15, {{66, 47}, {63, 58}, {62, 70}}},
                                                       {kWhite, 8, {{68, 45}, {88, 51}, {103, 33}}},
                                                       {kWhite, 8, {{64, 45}, {43, 43}, {29, 59}}},
                                                       {kWhite, 10, {{64, 72}, {87, 82}, {84, 107}}},
                                                       {kWhite, 10, {{60, 72}, {49, 93}, {26, 103}}}});
    return &icon;
}
