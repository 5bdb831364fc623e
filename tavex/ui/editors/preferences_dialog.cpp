#include "tavex/ui/editors/preferences_dialog.h"

#include "classlib/controls.h"
#include "classlib/failure.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/ui/support/dialog_commands.h"

namespace {

enum Choice { kOwnScene = 5, kStandardScene, kPanelsAtTheirPlace = 8, kPanelsAsBefore };

CControl& Control(const CDirector& dialog, Choice item) {
    constexpr int32_t kView = 320;
    CControl* found = dialog.Window()->Find<CControl>(kView * 256 + item);
    if (!found) Failure(resNotFound, 0);
    return *found;
}

}  // namespace

void CTavex3Prefs::Init(CDirectorOwner* chief) {
    CDirector::Init(chief);
    BuildFrom("Tavex3Prefs");
    Control(*this, gPreferences.launchPreferred ? kOwnScene : kStandardScene).SetValue(1);
    Control(*this, gPreferences.uiPrevious ? kPanelsAsBefore : kPanelsAtTheirPlace).SetValue(1);
}

void CTavex3Prefs::DoCommand(int32_t command, intptr_t extra) {
    if (command != cmdUseThisScene) return CDialogDirector::DoCommand(command, extra);
    if (gTavex->document) gTavex->document->SaveToPresetPath(kPreferredScene);
}

void CTavex3Prefs::FinishValues(int32_t command) {
    if (command != cmdOK) return;
    gPreferences.launchPreferred = Control(*this, kOwnScene).GetValue() != 0;
    gPreferences.uiPrevious = Control(*this, kPanelsAsBefore).GetValue() != 0;
}
