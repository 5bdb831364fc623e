// Which menu items can be chosen, and which are checked, as the document stands.

#include "classlib/application.h"
#include "tavex/app/commands/document_commands.h"
#include "tavex/app/commands/plugin_commands.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/figure/ik_chains.h"
#include "tavex/ui/support/command_numbers.h"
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
    {cmdSaveAs, CommandRow::Still},           {cmdPageSetup, CommandRow::Still},
    {cmdImportMenu, CommandRow::Still},       {cmdExportMenu, CommandRow::Still},
    {cmdRestoreMenu, CommandRow::Still},      {cmdFromKeysMenu, CommandRow::Still},
    {cmdHeightMenu, CommandRow::Figure},      {cmdSymmetryMenu, CommandRow::Figure},
    {cmdCameraMenu, CommandRow::Nothing},     {cmdDocumentStyleMenu, CommandRow::Nothing},
    {cmdFigureStyleMenu, CommandRow::Figure}, {cmdActorStyleMenu, CommandRow::Actor},
    {cmdDeformerMenu, CommandRow::Nothing},   {cmdPaperMenu, CommandRow::Nothing},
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
        Enable(command, CommandRow{.number = command, .needs = needs}.IsOffered(*this));
    for (const auto& commands : AllDocumentCommands()) {
        for (const CommandRow& row : commands) {
            Enable(row.number, row.IsOffered(*this));
            if (row.isChecked) gBartender->Check(row.number, row.IsChecked(*this));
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
