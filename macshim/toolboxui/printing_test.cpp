#include <filesystem>

#include "macshim/quickdraw/options.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/toolboxui/testing/program.h"
#include "platform/standins/printer.h"
#include "platform/testing/pdf.h"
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

    host::HostScript(
        "wait dialog \"Copies\"\nkey tab\nkey tab\ntext \"2\"\nkey return\nwait dialog \"PDF\"\ntext \"pages\"\nkey "
        "return");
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
    const std::string file = host::ReadablePdf(folder.Read("pages.pdf"));
    EXPECT_TRUE(file.starts_with("%PDF"));
    EXPECT_THAT(file, testing::HasSubstr("/Count 4")) << "two copies of two pages";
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

namespace {

// A page that is open on a printer of another kind.
struct OtherPrinters : ProgramTest {
    void Open() {
        host::SetCurrentDirectoryA(folder.Windows().c_str());
        record = reinterpret_cast<THPrint>(NewHandleClear(120));
        PrintDefault(record);
        port = PrOpenDoc(record, nullptr, nullptr);
        ASSERT_NE(port, nullptr);
    }
    ~OtherPrinters() override {
        PrCloseDoc(port);
        DisposeHandle(reinterpret_cast<Handle>(record));
        SetLibraryOptions(kOptionPostScriptComments | kOptionBandedPrinting, 0);
        host::UnplugStandInPrinter();
        host::SetCurrentDirectoryA("C:\\");
    }

    std::string Comment(int16_t kind, std::string_view data = {}) {
        printer.received.clear();
        Handle handle = nullptr;
        PtrToHand(data.data(), &handle, Size(data.size()));
        PicComment(kind, int16_t(data.size()), handle);
        DisposeHandle(handle);
        return printer.received;
    }

    const host::TemporaryFolder folder;
    host::StandInPrinter& printer = host::PlugStandInPrinter();
    THPrint record = nullptr;
    TPPrPort port = nullptr;
};
using testing::HasSubstr;
using namespace std::string_view_literals;

}  // namespace

TEST_F(OtherPrinters, GetThePostScriptOfPictures) {
    Open();
    PrOpenPage(port, nullptr);
    EXPECT_EQ(Comment(190), "") << "not unless the program wants it";
    SetLibraryOptions(kOptionPostScriptComments, kOptionPostScriptComments);
    EXPECT_THAT(Comment(190), HasSubstr("gsave 30 dict begin\r\n/_curtrans systemdict"));
    EXPECT_THAT(printer.received, HasSubstr("currentfont [4.16667"));
    EXPECT_EQ(Comment(192, "0 0 moveto"), "0 0 moveto");
    EXPECT_EQ(Comment(191), "\r\nend grestore\r\n");

    const uint16_t& flips = RecordOf(port)->mapping.flips;
    EXPECT_EQ(Comment(200, "\0\0\0\0"sv), "");
    EXPECT_EQ(flips, 0x8000);
    EXPECT_THAT(Comment(200, "\1\0\x5A\0"sv), HasSubstr("translate -1 1 scale"));
    EXPECT_EQ(flips, 0x4800);
    EXPECT_THAT(Comment(201), HasSubstr("grestore"));
    EXPECT_EQ(flips, 0);
}

TEST_F(OtherPrinters, WithoutPostScriptGetNone) {
    printer.takesPostScript = false;
    Open();
    PrOpenPage(port, nullptr);
    SetLibraryOptions(kOptionPostScriptComments, kOptionPostScriptComments);
    EXPECT_EQ(Comment(190) + Comment(192, "showpage") + Comment(200, "\1\0\0\0"sv), "");
    EXPECT_EQ(RecordOf(port)->mapping.flips, 1) << "the library mirrors by itself";
}

TEST_F(OtherPrinters, TakePagesInBandsAndOvalsOfAnyKind) {
    printer.bands = {{0, 0, 2000, 100}, {0, 100, 2000, 200}};
    printer.scaling = 2;
    Open();
    const auto drawInBands = [this] {
        std::vector<Rect> bands;
        for (Rect band; MSH_PrOpenPageBand(port, &band);) {
            bands.push_back(band);
            const Rect oval = {50, 50, 150, 150}, dot = {10, 300, 11, 301};
            PaintOval(&oval), PaintRect(&dot);
        }
        return bands;
    };
    const auto isBlack = [](int x, int y) { return host::GetPixel(printingState.dc, x, y) == 0; };
    std::vector<Rect> bands = drawInBands();
    ASSERT_EQ(bands.size(), 1u) << "whole, unless the program wants bands";
    EXPECT_EQ(Width(bands[0]), Width(port->portRect));

    SetLibraryOptions(kOptionBandedPrinting, kOptionBandedPrinting);
    bands = drawInBands();
    ASSERT_EQ(bands.size(), 2u);
    EXPECT_EQ(bands[1].top, 100);
    EXPECT_TRUE(isBlack(100, 60) && isBlack(100, 140)) << "each half in its band";
    EXPECT_FALSE(isBlack(52, 52));
    EXPECT_TRUE(isBlack(303, 13) && !isBlack(304, 13)) << "the smallest square of this printer";

    // Pens and clip boxes are made of such squares, too.
    PrOpenPage(port, nullptr);
    const Rect frame = {400, 400, 440, 440}, clip = {501, 501, 517, 518}, beyond = {480, 480, 560, 560};
    PenNormal(), FrameRect(&frame);
    EXPECT_TRUE(isBlack(403, 420) && !isBlack(404, 420));
    ClipRect(&clip), PaintRect(&beyond), ClipRect(&port->portRect);
    EXPECT_TRUE(isBlack(500, 500) && isBlack(519, 519) && !isBlack(499, 510) && !isBlack(520, 510));
    EXPECT_EQ(PrError(), noErr);
}

TEST_F(OtherPrinters, WithOneInkMixColoursFromDots) {
    printer.takesPostScript = false;
    host::PlugStandInPrinter(2).takesPostScript = false;
    Open();
    PrOpenPage(port, nullptr);
    const auto blackShare = [](uint16_t red, uint16_t green, uint16_t blue) {
        const RGBColor colour = {red, green, blue};
        RGBForeColor(&colour);
        const Rect tile = {16, 16, 24, 24};
        PaintRect(&tile);
        int black = 0;
        for (int i = 0; i < 64; ++i) {
            const host::COLORREF pixel = host::GetPixel(printingState.dc, 16 + i % 8, 16 + i / 8);
            EXPECT_TRUE(pixel == 0 || pixel == host::RGB(255, 255, 255));
            black += pixel == 0;
        }
        return black;
    };
    EXPECT_EQ(blackShare(0, 0, 0), 64);
    EXPECT_EQ(blackShare(0x8000, 0x8000, 0x8000), 24);
    EXPECT_EQ(blackShare(0xFFFF, 0xFFFF, 0xFFFF), 0);
    EXPECT_GT(blackShare(0, 0, 0xFFFF), blackShare(0, 0xFFFF, 0)) << "blue is darker than green";

    // Text, thin lines and images, too: nothing on the page has a colour.
    const RGBColor red = {0xDDDD, 0, 0};
    RGBForeColor(&red);
    TextSize(40), MoveTo(100, 100), DrawText("Seven", 0, 5);
    MoveTo(100, 120), LineTo(180, 160);
    const Rect frame = {170, 100, 180, 121};
    FrameRect(&frame), MoveTo(100, 190), LineTo(120, 190);
    for (int x = 100; x <= 120; ++x) {
        EXPECT_TRUE(host::GetPixel(printingState.dc, x, 170) == 0 && host::GetPixel(printingState.dc, x, 190) == 0);
    }
    uint32_t ramp[16];
    for (uint32_t i = 0; i < 16; ++i) ramp[i] = i * 0x110A05;
    PixMap image;
    SetPixelFormat(image, 32);
    image.baseAddr = reinterpret_cast<Ptr>(ramp), image.rowBytes = int16_t(64 | 0x8000), image.bounds = {0, 0, 1, 16};
    const Rect shown = {200, 100, 240, 260};
    for (const int16_t mode : {srcCopy, blend}) {
        CopyBits(&image, &port->portBits, &image.bounds, &shown, mode, nullptr);
        int black[2] = {};
        for (int y = 60; y < 240; ++y) {
            for (int x = 100; x < 260; ++x) {
                const host::COLORREF pixel = host::GetPixel(printingState.dc, x, y);
                ASSERT_TRUE(pixel == 0 || pixel == host::RGB(255, 255, 255)) << x << ", " << y;
                if (y >= 200) black[x >= 180] += pixel == 0;
            }
        }
        EXPECT_GT(black[0], 2 * black[1]) << "the dark end has more dots";
        EXPECT_GT(black[1], 200);
    }
}
