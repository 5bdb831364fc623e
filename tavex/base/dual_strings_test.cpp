#include "tavex/base/dual_strings.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {

std::vector<std::string> Tokens(CStringScanner scanner, const char* delimiters) {
    std::vector<std::string> tokens;
    for (std::string token; scanner.NextToken(token, delimiters);) tokens.push_back(token);
    return tokens;
}

CStringScanner FromClipboard(std::string_view bytes) {
    CStringScanner scanner;
    EXPECT_TRUE(scanner.SetBytes(bytes.data(), bytes.size()));
    return scanner;
}

TEST(DualStrings, AreValidInBothForms) {
    CDualString text("pose");
    text.Append(" of ");
    text.Append(CDualString("hands"));
    text.Append(static_cast<const char*>(nullptr));
    EXPECT_STREQ(text.CString(), "pose of hands");
    EXPECT_EQ(text.PString()[0], 13);

    text.Append(std::string(400, 'x').c_str());
    EXPECT_EQ(text.Length(), 413);
    EXPECT_EQ(text.PString()[0], 255);
    EXPECT_EQ(text.CString()[413], '\0');

    text.Assign(text.CString() + 8);
    EXPECT_EQ(text.View().substr(0, 6), "handsx") << "a part of the text itself";
    EXPECT_EQ(*text.CharAt(1000), 'x');
    EXPECT_EQ(*CDualString().CharAt(3), '\0');
    EXPECT_EQ(CDualString::Concat("a", "b").View(), "ab");
    EXPECT_FALSE(text.SetBytes(nullptr, 4));
}

TEST(StringScanner, SplitsTextIntoFields) {
    EXPECT_THAT(Tokens(FromClipboard({"a b\0", 4}), " "), ElementsAre("a", "b"));
    EXPECT_THAT(Tokens(FromClipboard("a,,b"), ","), ElementsAre("a", "b"));
    EXPECT_THAT(Tokens(FromClipboard(",a"), ","), ElementsAre("", "a"));
    EXPECT_THAT(Tokens("1\t2\r\n3", "\t\r\n"), ElementsAre("1", "2", "3"));
    EXPECT_THAT(Tokens(std::string(300, 'x').c_str(), " "), ElementsAre(std::string(254, 'x')));
    EXPECT_THAT(Tokens("", " "), ElementsAre());
}

TEST(StringScanner, ReadsNumbers) {
    CStringScanner scanner("12ab\tlHand\t-1.5");
    int32_t whole = 0;
    float value = 0;
    EXPECT_TRUE(scanner.NextInt(whole, "\t"));
    EXPECT_EQ(whole, 12);
    EXPECT_FALSE(scanner.NextInt(whole, "\t"));
    EXPECT_TRUE(scanner.NextFloat(value, "\t"));
    EXPECT_EQ(value, -1.5f);
    EXPECT_FALSE(scanner.NextFloat(value, "\t")) << "at the end";
    scanner.SetPosition(0);
    EXPECT_TRUE(scanner.NextInt(whole, "\t"));
}

}  // namespace
