#include <gtest/gtest.h>

#include "platform/gdi.h"
#include "platform/testing/pdf.h"
#include "platform/testing/temporary_folder.h"

using namespace host;

namespace {

struct Printing : ::testing::Test {
    ~Printing() { DeleteDC(dc); }

    const TemporaryFolder folder;
    HDC dc = CreatePrinterDC({600, 900}, {50, 60, 550, 840});
};

TEST_F(Printing, PagesBecomeAFileWhenTheDocumentEnds) {
    EXPECT_EQ(GetDeviceCaps(dc, HORZRES), 500);
    EXPECT_EQ(GetDeviceCaps(dc, LOGPIXELSY), 300);
    EXPECT_EQ(GetPixel(dc, 1, 1), CLR_INVALID);  // no page yet

    ASSERT_TRUE(StartDoc(dc, folder.Windows("page.pdf").c_str()));
    for (int page = 0; page < 2; ++page) {
        ASSERT_TRUE(StartPage(dc));
        EXPECT_EQ(GetPixel(dc, 5, 5), RGB(255, 255, 255));
        PatBlt(dc, 0, 0, 10, 10, BLACKNESS);
        EXPECT_EQ(GetPixel(dc, 5, 5), RGB(0, 0, 0));
        ASSERT_TRUE(EndPage(dc));
    }
    EXPECT_FALSE(std::filesystem::exists(folder.Host("page.pdf")));
    ASSERT_TRUE(EndDoc(dc));

    const std::string file = ReadablePdf(folder.Read("page.pdf"));
    EXPECT_EQ(file.substr(0, 5), "%PDF-");
    EXPECT_NE(file.find("/Count 2"), std::string::npos);
    EXPECT_NE(file.find("/MediaBox [ 0 0 144 216 ]"), std::string::npos);
}

TEST_F(Printing, NothingIsLeftOfADocumentThatWasAborted) {
    ASSERT_TRUE(StartDoc(dc, folder.Windows("page.pdf").c_str()));
    ASSERT_TRUE(StartPage(dc));
    AbortDoc(dc);
    EXPECT_FALSE(EndPage(dc));
    EXPECT_FALSE(EndDoc(dc));
    EXPECT_TRUE(std::filesystem::is_empty(folder.Host()));
}

TEST_F(Printing, AFolderThatIsNotThereIsAnError) {
    EXPECT_FALSE(StartDoc(dc, "C:\\no such folder\\page.pdf"));
}

}  // namespace
