#include "tavex/ui/support/interface_font.h"

#include "macshim/quickdraw/quickdraw.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"

namespace {

struct Font {
    int16_t family = 3, size = 9;
};

Font ReadFont() {
    constexpr struct {
        const char* name;
        int16_t family;
    } kFamilies[] = {{"applFont", 1}, {"systemFont", 0}, {"geneva", 3}, {"monaco", 4},
                     {"times", 20},   {"helvetica", 21}, {"symbol", 23}};
    constexpr int16_t kFamily = 1, kSize = 2;
    Font font;
    const std::string name = GetIndexedString(kInterfaceFontTexts, kFamily),
                      size = GetIndexedString(kInterfaceFontTexts, kSize);
    for (const auto& family : kFamilies)
        if (name == family.name) font.family = family.family;
    if (!size.empty()) font.size = int16_t(std::atoi(size.c_str()));
    return font;
}

}  // namespace

void UseInterfaceFont() {
    static const Font font = ReadFont();
    TextFont(font.family);
    TextSize(font.size);
}
