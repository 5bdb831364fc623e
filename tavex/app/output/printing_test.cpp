#include "platform/testing/temporary_folder.h"
#include "tavex/app/testing/open_program.h"

using Printing = OpenProgram;

TEST_F(Printing, SeveralFramesAreAskedFor) {
    const host::TemporaryFolder folder;
    document->animController->SetFrameCount(6, false, false);
    document->animController->GoToFrame(4);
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

        const std::string pdf = c.pages ? folder.Read(name) : "", page = "/Type /Page ";
        int pages = 0;
        for (size_t at = pdf.find(page); at != pdf.npos; at = pdf.find(page, at + 1)) ++pages;
        EXPECT_EQ(pages, c.pages) << c.what;
    }
}
