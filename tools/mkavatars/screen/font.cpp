#include "tools/mkavatars/screen/font.h"

#include "tools/mkavatars/kit/drawing.h"
#include "tools/mkcontent/text.h"

namespace {

constexpr int kCell = 32, kIndent = 2, kBaseline = 25;  // some letters reach out to the left
constexpr int kColumns = 16, kLettersOfSheet = 128;
constexpr int kSheetWidth = kColumns * kCell, kSheetHeight = kLettersOfSheet / kColumns * kCell;

bool IsVisible(int code) {
    return (code > ' ' && code < 0x7F) || code > 0xA0;
}

Picture Sheet(int firstCode) {
    std::string letters;
    for (int cell = 0; cell < kLettersOfSheet; ++cell) {
        if (!IsVisible(firstCode + cell)) continue;
        letters += Format(R"(<svg x="%d" y="%d" width="%d" height="%d"><text x="%d" y="%d">&#%d;</text></svg>)",
                          cell % kColumns * kCell, cell / kColumns * kCell, kCell, kCell, kIndent, kBaseline,
                          firstCode + cell);
    }
    Picture sheet = Draw(R"(<g font-family="Liberation Sans" font-size="28">)" + letters + "</g>",
                         {0, 0, kSheetWidth, kSheetHeight}, kSheetWidth, kSheetHeight);
    for (Texel& texel : sheet.texels) texel = {kWhite * texel.alpha};  // the editor lays them over what is there
    return sheet;
}

}  // namespace

void MakeFont(const DataFolder& data) {
    data.Write("font0.tga", Sheet(0));
    data.Write("font1.tga", Sheet(kLettersOfSheet));
}
