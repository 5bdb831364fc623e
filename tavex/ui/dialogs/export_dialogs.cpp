#include "tavex/ui/dialogs/export_dialogs.h"

#include "classlib/controls.h"
#include "classlib/text.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/scene/anim_controller.h"

namespace {

constexpr int32_t kRange = 352 * 256, kOptions = 240 * 256;
constexpr int32_t kCurrentFrame = kRange + 2, kFrames = kRange + 3, kFirst = kRange + 5, kLast = kRange + 6;
constexpr int32_t kOnePerPart = kOptions + 3;

void ShowFrame(CIntegerText& field, int frame, int count) {
    field.SetRange(1, count);
    field.SetNumber(frame + 1);
}

}  // namespace

void CExportRange::Init(CDirectorOwner* chief, const CAnimController& time) {
    CDirector::Init(chief);
    BuildFrom("ExportRange");
    first = last = int(time.CurrentFrame());
    ShowFrame(*Window()->Find<CIntegerText>(kFirst), time.loopStart, time.FrameCount());
    ShowFrame(*Window()->Find<CIntegerText>(kLast), time.loopEnd > time.loopStart ? time.loopEnd : time.LastFrame(),
              time.FrameCount());
    Window()->Find<CControl>(kCurrentFrame)->SetValue(1);
}

bool CExportRange::Validate() {
    if (Window()->Find<CControl>(kCurrentFrame)->GetValue()) return true;
    if (!CDialogDirector::Validate()) return false;
    if (Window()->Find<CIntegerText>(kFirst)->GetNumber() <= Window()->Find<CIntegerText>(kLast)->GetNumber())
        return true;
    constexpr int16_t kWrongOrder = 24;
    ShowWarningText(GetIndexedString(kMessageTexts, kWrongOrder));
    return false;
}

void CExportRange::FinishValues(int32_t command) {
    if (command == cmdCancel || !Window()->Find<CControl>(kFrames)->GetValue()) return;
    first = int(Window()->Find<CIntegerText>(kFirst)->GetNumber()) - 1;
    last = int(Window()->Find<CIntegerText>(kLast)->GetNumber()) - 1;
}

void CExportOptions::Init(CDirectorOwner* chief) {
    CDirector::Init(chief);
    BuildFrom("ExportOptions");
}

void CExportOptions::FinishValues(int32_t) {
    onePerPart = Window()->Find<CControl>(kOnePerPart)->GetValue() != 0;
}
