#include "tavex/ui/dialogs/name_prompts.h"

#include "tavex/scene/actor/actor.h"
#include "tavex/scene/universe/universe.h"
#include "tavex/ui/dialogs/chooser_dialogs.h"
#include "tavex/ui/support/popup_menus.h"

void CSetName::Init(CDirectorOwner* chief, const Chooser& objects) {
    chooser = objects;
    CViewDialog::Init(chief);
    SetShown(kChooseButton, chooser.filter);
}

void CSetName::SetPrompt(const std::string& prompt) {
    if (!prompt.empty()) SetItem(kPrompt, prompt);
}

void CSetName::ButtonCommand(int32_t) {
    if (!chooser.filter) return;
    const HierarchyTree tree = chooser.filter->BuildTree(chooser.scene);
    CHierarchySelection dialog;
    dialog.Init(this, tree.get(), chooser.allAtFirst);
    if (dialog.RunModal() != cmdOK) return;
    chooser.scene->MarkAllActors(chooser.allAtFirst);
    CMarkSelectedActorsWalker().WalkTree(tree.get());
    chooser.scene->SetAllChannelsChanged(true);
    CCountSelectedWalker chosen;
    chosen.WalkTree(tree.get());
    hasChosenObjects = chosen.count > 0;
}

void CPopupSelector::SetPrompt(const std::string& prompt) {
    if (!prompt.empty()) SetItem(kPrompt, prompt);
}

bool AskForName(CDirectorOwner* supervisor, const std::string& prompt, std::string& name) {
    CSetName dialog;
    dialog.Init(supervisor, {});
    dialog.SetPrompt(prompt);
    dialog.SetDefaultName(name);
    if (dialog.RunModal() != cmdOK) return false;
    name = dialog.GetName();
    return true;
}

bool AskForChoice(CDirectorOwner* supervisor, const std::string& prompt, const std::vector<std::string>& choices,
                  std::string& choice) {
    CPopupSelector dialog;
    dialog.Init(supervisor);
    dialog.SetPrompt(prompt);
    PopupPaneFill(dialog.Popup(), choices, !choices.empty());
    PopupPaneSelectText(dialog.Popup(), choice);
    if (dialog.RunModal() != cmdOK || choices.empty()) return false;
    choice = PopupPaneGetText(dialog.Popup());
    return true;
}

void AskUniqueActorName(actor* object, std::string& candidate) {
    const size_t colon = std::min(candidate.find(':'), candidate.size());  // the number of the figure follows it
    CUniqueActorName dialog;
    dialog.Init(gApplication);
    dialog.SetDefaultName(candidate.substr(0, colon));
    if (dialog.RunModal() != cmdOK) return;
    object->SetDisplayName(dialog.GetName());
    candidate = dialog.GetName() + candidate.substr(colon);
}
