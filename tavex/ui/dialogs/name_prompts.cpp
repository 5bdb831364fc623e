#include "tavex/ui/dialogs/name_prompts.h"

#include "classlib/application.h"
#include "classlib/popup.h"
#include "classlib/text.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/universe/universe.h"
#include "tavex/ui/dialogs/chooser_dialogs.h"
#include "tavex/ui/support/dialog_commands.h"
#include "tavex/ui/support/pascal_strings.h"
#include "tavex/ui/support/popup_menus.h"

namespace {

constexpr int32_t kView = 224 * 256;
enum Item : int32_t { kPrompt = kView + 3, kName, kChooseButton };
constexpr size_t kLongestName = 31;

}  // namespace

void CSetName::Init(CDirectorOwner* chief, const std::string& prompt, const std::string& proposed) {
    CDirector::Init(chief);
    BuildFrom("SetName");
    if (!prompt.empty()) Window()->Find<CStaticText>(kPrompt)->SetText(ToolboxText(prompt));
    Window()->FindItem(kChooseButton)->Hide();
    field = Window()->Find<CDialogText>(kName);
    field->SetText(ToolboxText(proposed));
    field->SetRequired(true);
}

std::string CSetName::Name() const {
    Str255 text;
    field->GetText(text);
    return WindowsText(text);
}

void CSetName::OfferObjects(CUniverse& ofScene, CActorFilter& among, bool all) {
    scene = &ofScene;
    filter = &among;
    allAtFirst = all;
    Window()->FindItem(kChooseButton)->Show();
}

void CSetName::DoCommand(int32_t command, intptr_t extra) {
    if (command != cmdChooseObjects) return CDialogDirector::DoCommand(command, extra);
    if (!filter) return;
    const HierarchyTree tree = filter->BuildTree(scene);
    CHierarchySelection dialog;
    dialog.Init(this, tree.get(), allAtFirst);
    if (dialog.RunModal() != cmdOK) return;
    scene->MarkAllActors(allAtFirst);
    CMarkSelectedActorsWalker().WalkTree(tree.get());
    scene->SetAllChannelsChanged(true);
    hasChosenObjects = true;
}

// Names in scene files have room for no more.
void CSetName::ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {
    if (reason != kTextChanged || Name().size() <= kLongestName)
        return CDialogDirector::ProviderChanged(provider, reason, info);
    constexpr int16_t kTooLong = 23;
    ShowWarningText(GetIndexedString(kMessageTexts, kTooLong));
    field->SetText(ToolboxText(Name().substr(0, kLongestName)));
}

bool AskForName(CDirectorOwner* supervisor, const std::string& prompt, std::string& name) {
    CSetName dialog;
    dialog.Init(supervisor, prompt, name);
    if (dialog.RunModal() != cmdOK) return false;
    name = dialog.Name();
    return true;
}

bool AskForChoice(CDirectorOwner* supervisor, const std::string& prompt, const std::vector<std::string>& choices,
                  std::string& choice) {
    constexpr int32_t kSelector = 424 * 256, kChoices = kSelector + 1, kText = kSelector + 5;
    CDialogDirector dialog;
    dialog.Init(supervisor);
    dialog.BuildFrom("PopupSelector");
    auto* popup = dialog.Window()->Find<CPopupPane>(kChoices);
    const auto present = std::ranges::find(choices, choice);
    PopupPaneFill(popup, choices, present == choices.end() ? !choices.empty() : int(present - choices.begin()) + 1);
    if (!prompt.empty()) dialog.Window()->Find<CStaticText>(kText)->SetText(ToolboxText(prompt));
    if (dialog.RunModal() != cmdOK || choices.empty()) return false;
    choice = PopupPaneGetText(popup);
    return true;
}

void AskUniqueActorName(actor* object, std::string& candidate) {
    constexpr int32_t kField = 176 * 256 + 2;
    const size_t colon = std::min(candidate.find(':'), candidate.size());  // the number of the figure follows it
    CDialogDirector dialog;
    dialog.Init(gApplication);
    dialog.BuildFrom("UniqueActorName");
    auto* field = dialog.Window()->Find<CDialogText>(kField);
    field->SetText(ToolboxText(candidate.substr(0, colon)));
    field->SetRequired(true);
    if (dialog.RunModal() != cmdOK) return;
    Str255 typed;
    field->GetText(typed);
    object->SetDisplayName(WindowsText(typed));
    candidate = WindowsText(typed) + candidate.substr(colon);
}
