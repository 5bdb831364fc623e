#include "platform/testing/picture.h"

#include <gtest/gtest.h>

using namespace host;
using host::testing::TestCanvas;

TEST(Text, LooksAsItShould) {
    TestCanvas canvas(720, 460);
    SetBkMode(canvas.dc, TRANSPARENT);
    int y = 4;
    for (const char* face : {"Arial", "MSH_Mono", "Times"}) {
        for (const int weight : {FW_NORMAL, FW_BOLD}) {
            for (const int size : {10, 11, 12, 13, 15}) {
                if (size > 12 && face[0] != 'A') continue;
                const HFONT font = CreateFontA(-size, 0, 0, 0, weight, 0, 0, 0, 0, 0, 0, 0, 0, face);
                const HFONT before = SelectObject(canvas.dc, font);
                for (const int smooth : {0, 1}) {
                    SetTextSmoothing(canvas.dc, smooth);
                    const std::string text =
                        std::to_string(size) + " Figure, Main Camera \xC4\xE9\xFC\xDF\xF1 xTran 0.014 World";
                    TextOutA(canvas.dc, 4 + smooth * 360, y, text.c_str(), int(text.size()));
                }
                y += size + 6;
                SelectObject(canvas.dc, before);
                DeleteObject(font);
            }
        }
    }
    canvas.Save("host_text", 2);
}
