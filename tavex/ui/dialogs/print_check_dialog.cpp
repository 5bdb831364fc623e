#include "tavex/ui/dialogs/print_check_dialog.h"

#include "classlib/text.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

constexpr int32_t kFrameCount = 232 * 256 + 3;

}  // namespace

void CCPrintVerify::Init(CDirectorOwner* chief, int frames) {
    CDirector::Init(chief);
    BuildFrom("CPrintVerify");
    Window()->Find<CStaticText>(kFrameCount)->SetText(ToolboxText(std::to_string(frames)));
}

void CCPrintVerify::DoCommand(int32_t command, intptr_t extra) {
    if (command == kCurrentFrame) return EndDialog(command, false);
    CDialogDirector::DoCommand(command, extra);
}
