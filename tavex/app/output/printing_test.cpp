#include "platform/testing/pdf.h"
#include "platform/testing/temporary_folder.h"
#include "tavex/app/output/document_rendering.h"
#include "tavex/app/testing/open_program.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/ui/panes/document_window.h"

using Printing = OpenProgram;

TEST_F(Printing, SeveralFramesAreAskedFor) {
    const host::TemporaryFolder folder;
    document->animController->SetFrameCount(6, false, false);
    document->animController->GoToFrame(4);
    SetValue("lShldr", kRotateZId, 80);
    const auto picture = [this] {
        const TVLPixelMap& view = *document->drawingBuffer->LockPixelMap();
        std::vector<uint32_t> pixels;
        for (int y = 0; y < view.height; ++y) std::copy_n(view.At<uint32_t>(0, y), view.width, back_inserter(pixels));
        return pixels;
    };
    const struct {
        std::string what, range, answer;
        int pages;
    } cases[] = {
        {"the frame in view needs no question", "", "", 1},
        {"all", "text \"5\"\nkey tab\ntext \"99\"\n", "press \"Print All\"\n", 2},
        {"only the current frame", "text \"2\"\nkey tab\ntext \"4\"\n", "press \"Current Frame\"\n", 1},
        {"none", "text \"2\"\nkey tab\ntext \"3\"\n", "press \"Cancel\"\n", 0},
    };
    for (const auto& c : cases) {
        const std::string name = std::to_string(&c - cases) + ".pdf";
        host::HostScript(("wait dialog \"Print\"\n" + c.range + "key return\nfile \"" + folder.Host(name) +
                          "\"\nwait\n" + c.answer + "wait\n")
                             .c_str());
        Do(cmdPrint);
        EXPECT_EQ(host::HostScriptFailure(), "") << c.what;

        const std::string pdf = host::ReadablePdf(folder.Read(name)), page = "/Type /Page ";
        int pages = 0;
        for (size_t at = pdf.find(page); at != pdf.npos; at = pdf.find(page, at + 1)) ++pages;
        EXPECT_EQ(pages, c.pages) << c.what;
        EXPECT_EQ(document->animController->CurrentFrame(), 4) << c.what;
        const std::vector<uint32_t> left = picture();
        Do(cmdEvaluateRedraw);
        EXPECT_TRUE(left == picture()) << c.what << ": the view shows the frame that is current now";
    }
}

TEST_F(Printing, TheBandsOfAPageJoinToThePictureOfTheView) {
    constexpr int kWidth = 800, kHeight = 600;
    document->DocumentWindow()->SetViewSize(400, 300);
    const struct {
        const char* what;
        std::vector<int32_t> commands;
    } cases[] = {
        {"as it starts", {}},
        {"a parallel view in lines", {cmdFrontCamera, cmdHiddenLine}},
        {"over a picture", {cmdBackgroundFromView, cmdLeftCamera}},
    };
    for (const auto& c : cases) {
        for (const int32_t command : c.commands) Do(command);
        CGWorldBuffer paper, whole;
        ASSERT_TRUE(paper.Create(kWidth, kHeight, CGWorldBuffer::kScreenDepth));
        ASSERT_TRUE(whole.Create(kWidth, kHeight, CGWorldBuffer::kWithRenderContext));
        paper.BeginDrawing();
        document->PrintPage(1);
        paper.EndDrawing();
        DrawPicture(*document, whole, PictureStyle::AsDisplayed);

        const auto green = [](const CGWorldBuffer& picture, int x, int y) {
            return int(*picture.LockPixelMap()->At<uint32_t>(x, y) >> 8 & 255);
        };
        int differing = 0;
        for (int y = 0; y < kHeight; ++y)
            for (int x = 0; x < kWidth; ++x) differing += std::abs(green(paper, x, y) - green(whole, x, y)) > 24;
        EXPECT_LT(differing, kWidth * kHeight / 500) << c.what;
    }

    // A photo fills the view, and so the paper, whatever that measures.
    Do(cmdSmoothShaded);
    const Restoring behind(gBackgroundColor, RGBColor{0xFFFF, 0, 0});
    CGWorldBuffer paper;
    ASSERT_TRUE(paper.Create(799, 599, CGWorldBuffer::kScreenDepth));
    paper.BeginDrawing();
    document->PrintPage(1);
    paper.EndDrawing();
    int uncovered = 0;
    for (int y = 0; y < 599; ++y)
        for (int x = 0; x < 799; ++x) uncovered += (*paper.LockPixelMap()->At<uint32_t>(x, y) & 0xFFFFFF) == 0xFF0000;
    EXPECT_EQ(uncovered, 0);
}
