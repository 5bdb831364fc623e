#include <filesystem>

#include "macshim/toolboxui/testing/program.h"
#include "platform/testing/temporary_folder.h"

TEST_F(ProgramTest, PagesArePrintedToAFile) {
    const host::TemporaryFolder folder;
    host::SetCurrentDirectoryA(folder.Windows().c_str());
    const auto record = reinterpret_cast<THPrint>(NewHandleClear(120));
    PrOpen();
    PrintDefault(record);
    EXPECT_FALSE(PrValidate(record));
    const Rect upright = (*record)->prInfo.rPage;
    EXPECT_GT(Height(upright), Width(upright));

    host::HostScript("wait dialog \"Paper\"\nkey tab\nkey down\nkey return");
    EXPECT_TRUE(PrStlDialog(record));
    EXPECT_TRUE((*record)->landscape);
    EXPECT_EQ(Width((*record)->prInfo.rPage), Height(upright));

    host::HostScript("wait dialog \"Print\"\nkey return\nwait dialog \"PDF\"\ntext \"pages\"\nkey return");
    EXPECT_TRUE(PrJobDialog(record));
    EXPECT_EQ(host::HostScriptFailure(), "");
    const TPPrPort port = PrOpenDoc(record, nullptr, nullptr);
    ASSERT_NE(port, nullptr);
    for (int page = 0; page < 2; ++page) {
        PrOpenPage(port, nullptr);
        const Rect middle{800, 900, 1200, 1700};
        PaintRect(&middle);
        PrClosePage(port);
    }
    PrCloseDoc(port);
    EXPECT_EQ(PrError(), noErr);
    PrClose();
    const std::string file = folder.Read("pages.pdf");
    EXPECT_TRUE(file.starts_with("%PDF"));
    EXPECT_GT(file.size(), 1000u);
    if (std::getenv("KEEP_PDF")) std::filesystem::copy(folder.Host("pages.pdf"), std::getenv("KEEP_PDF"));

    // A job that was cancelled leaves no file behind.
    const TPPrPort cancelled = PrOpenDoc(record, nullptr, nullptr);
    PrOpenPage(cancelled, nullptr);
    PrSetError(iPrAbort);
    PrCloseDoc(cancelled);
    EXPECT_FALSE(std::filesystem::exists(folder.Host("Untitled.pdf")));
    PrSetError(noErr);
    DisposeHandle(reinterpret_cast<Handle>(record));
    host::SetCurrentDirectoryA("C:\\");
}
