// Which menu items can be chosen, and which are checked, as the document stands.

#include "classlib/application.h"
#include "tavex/app/commands/document_commands.h"
#include "tavex/app/commands/plugin_commands.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/figure/ik_chains.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

void Enable(int32_t command, bool on) {
    on ? gBartender->Enable(command) : gBartender->Disable(command);
}

// Items that open a menu, and what others than the document's own commands answer.
constexpr struct {
    int32_t command;
    uint8_t needs;
} kOtherItems[] = {
    {cmdSaveAs, DocumentCommand::Still},           {cmdPageSetup, DocumentCommand::Still},
    {cmdImportMenu, DocumentCommand::Still},       {cmdExportMenu, DocumentCommand::Still},
    {cmdRestoreMenu, DocumentCommand::Still},      {cmdFromKeysMenu, DocumentCommand::Still},
    {cmdHeightMenu, DocumentCommand::Figure},      {cmdSymmetryMenu, DocumentCommand::Figure},
    {cmdCameraMenu, DocumentCommand::Nothing},     {cmdDocumentStyleMenu, DocumentCommand::Nothing},
    {cmdFigureStyleMenu, DocumentCommand::Figure}, {cmdActorStyleMenu, DocumentCommand::Actor},
    {cmdDeformerMenu, DocumentCommand::Nothing},   {cmdPaperMenu, DocumentCommand::Nothing},
};

}  // namespace

void TUIDoc::UpdateMenus() {
    if (gDesktop->FrontWindowIsModal()) return;  // nothing may change behind a dialog
    CDocument::UpdateMenus();
    const bool isPlaying = animController->IsPlaying();
    for (int32_t command : {cmdNew, cmdOpen, cmdClose})
        if (isPlaying) gBartender->Disable(command);
    Enable(cmdSave, dirty && !isPlaying);
    Enable(cmdRevert, dirty && file && !isPlaying);

    for (const auto& [command, needs] : kOtherItems)
        Enable(command, DocumentCommand{.number = command, .needs = needs}.HasWhatItNeeds(*this));
    for (const auto& commands : AllDocumentCommands()) {
        for (const DocumentCommand& command : commands) {
            const bool isOffered = command.IsOffered(*this);
            Enable(command.number, isOffered);
            if (command.isChecked) gBartender->Check(command.number, isOffered && command.isChecked(*this, command));
        }
    }
    RebuildChainMenu(WearerOf(currentFigure));
    UpdatePlugInMenus(!isPlaying);
}

void TUIDoc::RebuildChainMenu(figure* object) {
    gBartender->ClearMenu(kChainMenu);
    int16_t count = 0;
    if (object) {
        for (const auto& chain : object->chains) {
            gBartender->AppendItem(kChainMenu, ToolboxText(chain->displayName), -1);
            const int32_t command = MenuItemCommand(kChainMenu, ++count);
            Enable(command, !animController->IsPlaying());
            gBartender->Check(command, chain->IsOn());
        }
    }
    Enable(cmdChainMenu, count > 0);
    gBartender->EnableMenu(kChainMenu, count > 0);
}
