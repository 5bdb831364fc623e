#include "tavex/base/text_lines_and_paths.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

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
    EXPECT_THAT(Lines(""), ElementsAre());

    std::string longLine(10000, 'x');
    longLine.push_back('\n');
    EXPECT_EQ(Lines(longLine).front().size(), 10000u);
}

TEST(Paths, ChangeBetweenColonsAndBackslashes) {
    EXPECT_EQ(MacPathToWindows(":Runtime:Geometries:"), "Runtime\\Geometries");
    EXPECT_EQ(MacPathToWindows("C:\\Figures"), "C:\\Figures");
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

}  // namespace
