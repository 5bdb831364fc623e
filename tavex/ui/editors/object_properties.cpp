#include "tavex/ui/editors/object_properties.h"

#include "macshim/toolboxui/toolboxui.h"
#include "platform/files.h"
#include "platform/host_names.h"
#include "platform/paths.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/scene/deform/falloff_zones.h"
#include "tavex/scene/deform/magnet.h"
#include "tavex/scene/deform/wave.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/ui/dialogs/chooser_dialogs.h"
#include "tavex/ui/editors/spline_editor_window.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/dialog_commands.h"
#include "tavex/ui/support/file_chooser.h"
#include "tavex/ui/support/popup_menus.h"

namespace {

bool IsGround(const actor& object) {
    return object.HasBaseName("GROUND");
}

bool IsVisible(const actor& object) {
    return !object.HasFlag(kActorOff);
}

void Rename(actor& object, const std::string& name) {
    if (!IsGround(object) && !name.empty() && name != object.displayName) object.SetDisplayName(name, true);
}

// Buttons send commands for the current element.
bool CanSend(int32_t command, const actor& object) {
    const auto* document = dynamic_cast<const TUIDoc*>(object.scene);
    return document && object.IsCurrentActor() && FindDocumentCommand(command)->IsOffered(*document);
}

void SetAnimated(actor& object, bool on) {
    if (on == object.IsStatic()) object.SetStatic(!on);
    object.RotationTrack();
}

}  // namespace

// ---- Body parts and props ----

void CObjectOptions::DefaultValues(Values& values) {
    values = {object->displayName, IsVisible(*object), !IsGround(*object) && object->HasFlag(kActorBend),
              object->HasFlag(kActorCastsShadow)};
    Item<CEditText>(kName).SetEditable(!IsGround(*object));
    SetActive(kBends, !IsGround(*object));
    SetActive(kAddTarget, CanSend(cmdLoadMorph, *object));
}

void CObjectOptions::StoreValues(const Values& values) {
    constexpr std::string_view kMenuCommands = "\r!(/;<^";  // what they would be in the pop-up of actors
    std::string name = values.name;
    std::ranges::replace_if(
        name, [&](char c) { return kMenuCommands.find(c) != kMenuCommands.npos; }, ' ');
    Rename(*object, name);
    if (!IsGround(*object)) object->SetFlag(kActorBend, values.bends);
    object->SetFlag(kActorCastsShadow, values.castsShadow);
    object->SetVisible(values.visible);
}

void CObjectOptions::ButtonCommand(int32_t) {
    supervisor->DoCommand(cmdLoadMorph);
}

void CPropProperties::DefaultValues(Values& values) {
    values = {object->displayName, IsVisible(*object), !IsGround(*object) && object->showOrigin,
              object->HasFlag(kActorCastsShadow)};
    Item<CEditText>(kName).SetEditable(!IsGround(*object));
    for (const int32_t item : {kVisible, kShowsOrigin, kCastsShadow}) SetActive(item, !IsGround(*object));
    SetActive(kSetParent, CanSend(cmdChangeParent, *object));
    SetActive(kAddTarget, CanSend(cmdLoadMorph, *object));
}

void CPropProperties::StoreValues(const Values& values) {
    object->SetChangedForDisplay(true);
    if (IsGround(*object)) return;
    Rename(*object, values.name);
    if (values.showsOrigin != object->showOrigin) object->SetDisplayOrigin(values.showsOrigin, true);
    object->SetFlag(kActorCastsShadow, values.castsShadow);
    object->SetVisible(values.visible);
}

void CPropProperties::ButtonCommand(int32_t command) {
    supervisor->DoCommand(command == cmdSetParent ? cmdChangeParent : cmdLoadMorph);
}

// ---- Lights, cameras and figures ----

void CLightOptions::DefaultValues(Values& values) {
    const bool isInfinite = object->lightType == kInfiniteLight;
    values = {object->displayName, !object->IsStatic(), object->doShadow, object->lightOn,
              IsVisible(*object),  isInfinite,          !isInfinite};
    SetActive(kSetParent, !isInfinite);
}

void CLightOptions::StoreValues(const Values& values) {
    Rename(*object, values.name);
    SetAnimated(*object, values.animated);
    if (values.castsShadows != object->doShadow) object->SetDoShadow(values.castsShadows);
    object->lightOn = values.isOn;
    if (values.isInfinite != (object->lightType == kInfiniteLight))
        object->SetLightType(values.isInfinite ? kInfiniteLight : kSpotLight);
    object->SetVisible(values.visible);
}

void CLightOptions::ButtonCommand(int32_t) {
    supervisor->DoCommand(cmdChangeParent);
}

void CCameraOptions::DefaultValues(Values& values) {
    values = {object->displayName, !object->IsStatic()};
}

void CCameraOptions::StoreValues(const Values& values) {
    Rename(*object, values.name);
    SetAnimated(*object, values.animated);
}

void CFigureOptions::DefaultValues(Values& values) {
    values = {object->displayName, FigureIsShown(*object)};
}

void CFigureOptions::StoreValues(const Values& values) {
    if (!values.name.empty() && values.name != object->displayName) object->SetName(values.name, true);
    if (values.visible != FigureIsShown(*object)) FigureShow(object, values.visible);
}

// ---- Deformers ----

void CDeformerProperties::DefaultValues(Values& values) {
    const auto* wave = dynamic_cast<const waveDeformerProp*>(object.Get());
    values = {object->displayName, IsVisible(*object)};
    for (const int32_t item : {kRound, kPlane, kAlongAxis, kAlongNormals}) SetActive(item, wave);
    if (!wave) return;
    values.isRound = wave->waveType == kCircularWave, values.isPlane = wave->waveType == kStraightWave;
    values.alongAxis = !wave->alongNormals, values.alongNormals = wave->alongNormals;
}

void CDeformerProperties::StoreValues(const Values& values) {
    Rename(*object, values.name);
    object->SetVisible(values.visible);
    auto* wave = dynamic_cast<waveDeformerProp*>(object.Get());
    if (!wave) return;
    if (values.isRound || values.isPlane) wave->waveType = values.isRound ? kCircularWave : kStraightWave;
    wave->alongNormals = values.alongNormals;
}

void CDeformerProperties::ButtonCommand(int32_t command) {
    if (command == cmdSetParent) return supervisor->DoCommand(cmdChangeParent);
    CChooseActor dialog;
    dialog.Init(this, *object->scene, object, {});
    auto* document = dynamic_cast<TUIDoc*>(object->scene);
    if (!document || dialog.RunModal() != cmdOK || !dialog.ChosenActor()) return;
    document->ForgetUndo();  // another button may have begun a step
    object->TargetChannel(dialog.ChosenActor());
    dialog.ChosenActor()->MarkChanged();
    FinishChange(*document);  // Cancel does not take it back
}

// ---- Zones ----

void CSphereZoneProperties::DefaultValues(Values& values) {
    values = {object->displayName, IsVisible(*object)};
    FillGroups();
    ShowGroups();
}

void CSphereZoneProperties::FillGroups() {
    auto* popup = &Item<CPopupPane>(kGroups);
    PopupPaneClear(popup);
    object->scene->ForEachActor([popup](actor* each) {
        const auto* deformer = dynamic_cast<const CDeformerProp*>(each);
        if (!deformer) return;
        for (const ObjectRef<deformerPropChan>& channel : deformer->targetChannels) {
            const GeomMesh* mesh = channel && channel->owner ? channel->owner->geometry : nullptr;
            for (int slot = 0; mesh && slot < mesh->groupCapacity; ++slot)
                if (mesh->groupNames[slot].text[0]) PopupPaneAddUnique(popup, mesh->groupNames[slot].text);
        }
    });
    for (int item = 1; item <= popup->Menu()->Count(); ++item)
        isChecked.push_back(std::ranges::count(object->zoneGroups, PopupPaneGetItemText(popup, item)) > 0);
    SetActive(kGroups, !isChecked.empty());
}

// The closed pop-up shows the first of them.
void CSphereZoneProperties::ShowGroups() {
    const MenuHandle menu = Item<CPopupPane>(kGroups).Menu()->MenuHandle();
    for (size_t i = 0; i < isChecked.size(); ++i) CheckItem(menu, int16_t(i + 1), isChecked[i]);
    const auto first = std::find(isChecked.begin(), isChecked.end(), true);
    SetItem(kGroups, first == isChecked.end() ? 0 : int32_t(first - isChecked.begin()) + 1);
    SetItem(kIsLimited, first != isChecked.end());
}

void CSphereZoneProperties::ValueChanged(const ItemValue& value, int32_t item) {
    if (item == kGroups) isChecked[size_t(value.value - 1)].flip();
    if (item == kIsLimited && !value.value) isChecked.assign(isChecked.size(), false);
    ShowGroups();
    CPropertiesDialog::ValueChanged(value, item);
}

void CSphereZoneProperties::StoreValues(const Values& values) {
    Rename(*object, values.name);
    object->SetVisible(values.visible);
    if (!IsCancelled()) ApplyGroups();
}

void CSphereZoneProperties::ApplyGroups() {
    std::vector<std::string> groups;
    for (size_t i = 0; i < isChecked.size(); ++i)
        if (isChecked[i]) groups.push_back(PopupPaneGetItemText(&Item<CPopupPane>(kGroups), int(i) + 1));
    isChanged = isChanged || groups != object->zoneGroups;
    object->zoneGroups = std::move(groups);
    object->hasZoneGroups = !object->zoneGroups.empty();
    object->scene->InvalidateAllForDisplay();
}

void CSphereZoneProperties::ButtonCommand(int32_t command) {
    if (command == cmdSetParent) return supervisor->DoCommand(cmdChangeParent);
    auto* document = dynamic_cast<TUIDoc*>(object->scene);
    if (!document || object->onDestroyed) return;  // its curve has a window already
    EditFalloff(*document, *object);
    DoCommand(cmdOK);
}

// ---- Morph targets out of files ----

void CAddTargetDlog::DefaultValues(Values& values) {
    constexpr int16_t kProposed = 2;
    values.name = GetIndexedString(kPromptTexts, kProposed);
    if (gCurrentActor) values.name = FreeChannelName(*gCurrentActor, values.name);
}

void CAddTargetDlog::ButtonCommand(int32_t) {
    CFileChooser chooser({'OBJ '});
    if (!chooser.AskOpenFile("Morph target")) return;
    const std::string& path = chooser.ChosenPath();
    if (!host::FileExists(path.c_str())) return ShowNotOpened(path);
    folder = path.substr(0, path.find_last_of('\\') + 1);
    SetItem(kFile, path.substr(folder.size()));
}

// What Browse has chosen, a name typed over it, or a whole path.
std::string CAddTargetDlog::FilePath() const {
    const std::string typed = host::HostSpelling(Text(kFile));
    if (typed.starts_with('/')) return host::WindowsPath(typed);
    return folder.empty() || typed.empty() ? "" : folder + Text(kFile);
}

// A file that does not fit leaves the dialog open for another one.
bool CAddTargetDlog::Validate() {
    constexpr int16_t kNoFile = 43;
    const std::string path = FilePath();
    if (path.empty()) return Item<CDialogText>(kFile).Refuse(MessageText(kNoFile));
    if (!CViewDialog::Validate()) return false;
    const auto before = gCurrentActor->channels.GetCount();
    gCurrentActor->LoadMorphTarget(path.c_str(), Text(kName).c_str(), 0, 0);  // tells what is wrong
    return gCurrentActor->channels.GetCount() > before;
}
