#include "tavex/ui/editors/preferences_dialog.h"

#include "platform/files.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/ui/support/dialog_commands.h"
#include "tavex/ui/support/pascal_strings.h"

void CTavex3Prefs::DefaultValues(Values& values) {
    const bool isStored = host::FileExists(PresetScenePath(kPreferredScene).c_str());
    SetActive(kOwnScene, isStored);
    const bool ownScene = isStored && gPreferences.launchPreferred, asBefore = gPreferences.uiPrevious;
    values = {ownScene, !ownScene, !asBefore, asBefore};
}

void CTavex3Prefs::StoreValues(const Values& values) {
    gPreferences.launchPreferred = values.ownScene;
    gPreferences.uiPrevious = values.panelsAsBefore;
}

void CTavex3Prefs::ButtonCommand(int32_t command) {
    if (command == cmdUseThisScene) SavePreferredState();
}

void CTavex3Prefs::SavePreferredState() {
    if (!gTavex->document || !gTavex->document->SaveToPresetPath(kPreferredScene)) return;
    SetActive(kOwnScene, true);
    SetItem(kOwnScene, true);
    Item<CButton>(kUseThisScene).SetTitle(ToolboxText("Saved"));
    SetActive(kUseThisScene, false);
}
