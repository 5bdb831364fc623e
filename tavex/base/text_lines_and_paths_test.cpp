#include "tavex/base/text_lines_and_paths.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "macshim/memory/memory_manager.h"
#include "macshim/quickdraw/testing/world.h"
#include "macshim/resources/resource_manager.h"
#include "macshim/testing/pascal_string.h"
#include "macshim/toolboxui/toolboxui.h"
#include "platform/testing/temporary_folder.h"
#include "tavex/base/resource_ids.h"

using testing::ElementsAre;

namespace {

std::vector<std::string> Lines(std::string_view bytes) {
    FILE* file = std::tmpfile();
    std::fwrite(bytes.data(), 1, bytes.size(), file);
    std::rewind(file);
    std::vector<std::string> lines;
    for (std::string line; ReadTextLine(line, file);) lines.push_back(line);
    std::fclose(file);
    return lines;
}

TEST(TextLines, EndAsOnAnySystem) {
    EXPECT_THAT(Lines("a\r\nb\r\n"), ElementsAre("a", "b"));
    EXPECT_THAT(Lines("a\n\rb\n\r"), ElementsAre("a", "b"));
    EXPECT_THAT(Lines("a\r\rb\r"), ElementsAre("a", "", "b"));
    EXPECT_THAT(Lines("a\n\nb"), ElementsAre("a", "", "b")) << "the last one has no break";
    EXPECT_THAT(Lines("a\r\n\r\nb"), ElementsAre("a", "", "b"));
    EXPECT_THAT(Lines("f 1 2 \\\r\n3 4\nf 5"), ElementsAre("f 1 2   3 4", "f 5")) << "joined by a backslash";
    EXPECT_THAT(Lines("f 5 \\"), ElementsAre("f 5  ")) << "with nothing to join";
    EXPECT_THAT(Lines(""), ElementsAre());

    std::string longLine(10000, 'x');
    longLine.push_back('\n');
    EXPECT_EQ(Lines(longLine).front().size(), 10000u);
}

TEST(Paths, ChangeBetweenColonsAndBackslashes) {
    EXPECT_EQ(MacPathToWindows(":Runtime:Geometries:"), "Runtime\\Geometries");
    EXPECT_EQ(MacPathToWindows("C:\\jos\xe9"), "C:\\jos\xe9");
    EXPECT_EQ(MacPathToWindows("\x8e:x"), "\xe9\\x") << "characters too";
    EXPECT_EQ(MacPathToWindows(""), "");
    EXPECT_EQ(WindowsPathToMac("Geometries\\file"), ":Geometries:file");
    EXPECT_EQ(WindowsPathToMac("\\disk\\file"), "disk:file");
    EXPECT_EQ(WindowsPathToMac(":a:b"), ":a:b");
}

TEST(Paths, KnowTheirExtension) {
    EXPECT_EQ(SetPathExtension("C:\\v1.0\\man.pict", "tif"), "C:\\v1.0\\man.tif");
    EXPECT_EQ(SetPathExtension("C:\\v1.0\\man", "tif"), "C:\\v1.0\\man.tif");
    EXPECT_EQ(SetPathExtension("man.tif", ""), "man");
    EXPECT_EQ(BaseNameOfPath("C:\\v1.0\\man.old.tif"), "man.old");
    EXPECT_EQ(BaseNameOfPath("man"), "man");
}

class CompanionFile : public QuickDrawTest {
  protected:
    void Add(std::string_view data, ResType type, int16_t id) {
        Handle handle = nullptr;
        PtrToHand(data.data(), &handle, static_cast<Size>(data.size()));
        AddResource(handle, type, id, PString(""));
    }
};

TEST_F(CompanionFile, HoldsTextsAndPlacesOfAlerts) {
    const host::TemporaryFolder folder;
    SetResLoad(true);
    const int16_t before = CurResFile();
    EXPECT_EQ(OpenCompanionResourceFile(folder.Windows("body.bak")), -1);
    EXPECT_EQ(CurResFile(), before);
    CreateResFile(PString(folder.Windows("body.rsr")));
    int16_t file = OpenCompanionResourceFile(folder.Windows("body.bak"));
    ASSERT_NE(file, -1);

    Add({"\2\0\2\x8e!\00312x", 9}, 'STR#', 1024);
    CloseResFile(file);
    file = OpenCompanionResourceFile(folder.Windows("body.obj"));
    EXPECT_EQ(GetIndexedString(kPartNameTexts, 1), "\xe9!");
    EXPECT_EQ(GetIndexedNumber(1024, 2), 12);
    EXPECT_EQ(GetIndexedString(kPartNameTexts, 3), "");

    const Rect place = {0, 0, 100, 200};
    Add({reinterpret_cast<const char*>(&place), sizeof place}, 'ALRT', 6);
    CenterAlertRect(6);
    const Rect moved = *reinterpret_cast<Rect*>(*GetResource('ALRT', 6));
    EXPECT_EQ(moved.left, 220) << "in the middle of 640";
    const int free = (*GetMainDevice())->gdRect.bottom - GetMBarHeight() - 100;
    EXPECT_NEAR(moved.top, GetMBarHeight() + free / 3, 1) << "a third down";
    EXPECT_EQ(moved.bottom - moved.top, 100);
    EXPECT_EQ(CenterDialogRect(7), 7) << "not there";
    CloseResFile(file);
}

}  // namespace
