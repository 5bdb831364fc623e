#include "tavex/ui/editors/object_properties.h"

#include "classlib/controls.h"
#include "classlib/failure.h"
#include "classlib/text.h"
#include "macshim/toolbox.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/deform/falloff_zones.h"
#include "tavex/scene/deform/magnet.h"
#include "tavex/scene/deform/wave.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/universe/universe.h"
#include "tavex/ui/dialogs/chooser_dialogs.h"
#include "tavex/ui/editors/spline_editor_window.h"
#include "tavex/ui/modes/mode_palette_panes.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/dialog_commands.h"
#include "tavex/ui/support/file_chooser.h"
#include "tavex/ui/support/pascal_strings.h"

// ---- The name ----

void CNamedObjectDialog::Show(CDirectorOwner* chief, std::string_view view, int32_t nameItem, const std::string& name) {
    CDirector::Init(chief);
    RegisterModePaletteClasses();
    BuildFrom(view);
    nameField = Window()->Find<CEditText>(nameItem);
    if (!nameField) Failure(resNotFound, 0);
    nameField->SetText(ToolboxText(name));
}

std::string CNamedObjectDialog::Name() const {
    Str255 text;
    nameField->GetText(text);
    return WindowsText(text);
}

void CNamedObjectDialog::ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {
    constexpr size_t kLongestName = 31;
    if (provider != nameField || reason != kTextChanged || Name().size() <= kLongestName)
        return CDialogDirector::ProviderChanged(provider, reason, info);
    constexpr int16_t kTooLong = 23;
    ShowWarningText(GetIndexedString(kMessageTexts, kTooLong));
    nameField->SetText(ToolboxText(Name().substr(0, kLongestName)));
}

// ---- Actors ----

namespace {

// A check box or radio control, and what it stands for.
struct Property {
    int32_t item;
    bool (*get)(const actor& object);
    void (*set)(actor& object, bool on);
};

template <ActorFlag flag>
bool Has(const actor& object) {
    return object.HasFlag(flag);
}
template <ActorFlag flag>
void Set(actor& object, bool on) {
    object.SetFlag(flag, on);
}
bool IsVisible(const actor& object) {
    return !object.HasFlag(kActorOff);
}
void SetVisible(actor& object, bool on) {
    object.SetVisible(on);
}
bool IsAnimated(const actor& object) {
    return !object.IsStatic();
}
void SetAnimated(actor& object, bool on) {
    object.SetStatic(!on);
}

template <int32_t type>
bool IsLightType(const actor& object) {
    return static_cast<const light&>(object).lightType == type;
}
template <int32_t type>
void SetLightType(actor& object, bool on) {
    if (on && !IsLightType<type>(object)) static_cast<light&>(object).SetLightType(type);
}
template <int32_t type>
bool IsWaveType(const actor& object) {
    return object.IsKindOf(kWavePropType) && static_cast<const waveDeformerProp&>(object).waveType == type;
}
template <int32_t type>
void SetWaveType(actor& object, bool on) {
    if (on && object.IsKindOf(kWavePropType)) static_cast<waveDeformerProp&>(object).waveType = type;
}
template <bool along>
bool MovesAlongNormals(const actor& object) {
    return object.IsKindOf(kWavePropType) && static_cast<const waveDeformerProp&>(object).alongNormals == along;
}
template <bool along>
void MoveAlongNormals(actor& object, bool on) {
    if (on && object.IsKindOf(kWavePropType)) static_cast<waveDeformerProp&>(object).alongNormals = along;
}

constexpr Property kLightBoxes[] = {
    {6, IsAnimated, SetAnimated},
    {7, [](const actor& object) { return static_cast<const light&>(object).doShadow; },
     [](actor& object, bool on) { static_cast<light&>(object).SetDoShadow(on); }},
    {10, [](const actor& object) { return static_cast<const light&>(object).lightOn; },
     [](actor& object, bool on) { static_cast<light&>(object).lightOn = on; }},
    {11, IsVisible, SetVisible},
    {12, IsLightType<kInfiniteLight>, SetLightType<kInfiniteLight>},
    {13, IsLightType<kSpotLight>, SetLightType<kSpotLight>},
};
constexpr Property kCameraBoxes[] = {{5, IsAnimated, SetAnimated}};
constexpr Property kDeformerBoxes[] = {
    {7, IsVisible, SetVisible},
    {9, IsWaveType<kCircularWave>, SetWaveType<kCircularWave>},
    {10, IsWaveType<kStraightWave>, SetWaveType<kStraightWave>},
    {11, MovesAlongNormals<false>, MoveAlongNormals<false>},
    {12, MovesAlongNormals<true>, MoveAlongNormals<true>},
};
constexpr Property kZoneBoxes[] = {{7, IsVisible, SetVisible}};
constexpr Property kPropBoxes[] = {
    {7, IsVisible, SetVisible},
    {8, [](const actor& object) { return object.showOrigin; },
     [](actor& object, bool on) { object.SetDisplayOrigin(on, true); }},
    {11, Has<kActorCastsShadow>, Set<kActorCastsShadow>},
};
constexpr Property kPartBoxes[] = {
    {7, IsVisible, SetVisible},
    {8, Has<kActorBend>, Set<kActorBend>},
    {10, Has<kActorCastsShadow>, Set<kActorCastsShadow>},
};

}  // namespace

struct PropertyView {
    ObjectTypeCode kind;
    const char* name;
    int32_t number, nameItem;
    std::span<const Property> boxes;
    std::array<int32_t, 3> hidden = {};  // items of what can't be changed here yet
};

// The first that fits.
static constexpr PropertyView kViews[] = {
    {kLightType, "LightOptions", 96, 4, kLightBoxes},
    {kCameraType, "CameraOptions", 112, 3, kCameraBoxes},
    {kAnyDeformerProp, "DeformerProperties", 376, 3, kDeformerBoxes},
    {kAnyZoneProp, "SphereZoneProperties", 384, 3, kZoneBoxes, {10, 11}},
    {kAnyProp, "PropProperties", 208, 3, kPropBoxes},
    {kAnyActor, "ObjectOptions", 152, 3, kPartBoxes},
};

CControl& CObjectOptions::Box(int32_t item) const {
    auto* box = Window()->Find<CControl>(view->number * 256 + item);
    if (!box) Failure(resNotFound, 0);
    return *box;
}

void CObjectOptions::Init(CDirectorOwner* chief, actor& shown) {
    object = &shown;
    view = std::ranges::find_if(kViews, [&](const PropertyView& each) { return shown.IsKindOf(each.kind); });
    Show(chief, view->name, view->number * 256 + view->nameItem, shown.displayName);
    for (const Property& property : view->boxes) Box(property.item).SetValue(property.get(shown));
    for (int32_t item : view->hidden)
        if (item) Window()->FindItem(view->number * 256 + item)->Hide();

    const bool isGround = shown.HasBaseName("GROUND");
    if (isGround) nameField->SetEditable(false);
    if (shown.IsKindOf(kAnyDeformerProp) && !shown.IsKindOf(kWavePropType))
        for (int32_t item : {9, 10, 11, 12}) Box(item).Deactivate();
}

void CObjectOptions::DoCommand(int32_t command, intptr_t extra) {
    switch (command) {
        case cmdSetParent: return supervisor->DoCommand(cmdChangeParent);
        case cmdAddPartTarget:
        case cmdAddPropTarget: return supervisor->DoCommand(cmdLoadMorph);
        case cmdAddDeformedElement: {
            CChooseActor dialog;
            dialog.Init(this, *object->scene, object);
            if (dialog.RunModal() == cmdOK && dialog.ChosenActor())
                static_cast<CDeformerProp*>(object.Get())->TargetChannel(dialog.ChosenActor());
            return;
        }
        case cmdEditFalloff:
            if (auto* document = dynamic_cast<TUIDoc*>(object->scene))
                EditFalloff(*document, static_cast<CZoneProp&>(*object.Get()));
            return DoCommand(cmdOK);
        default: CNamedObjectDialog::DoCommand(command, extra);
    }
}

void CObjectOptions::FinishValues(int32_t command) {
    if (command == cmdCancel || !object) return;
    for (const Property& property : view->boxes) {
        const bool on = Box(property.item).GetValue() != 0;
        if (on != property.get(*object)) property.set(*object, on);
    }
    if (!object->HasBaseName("GROUND") && !Name().empty()) object->SetDisplayName(Name(), true);
    object->SetChangedForDisplay(true);
    object->RotationTrack();
}

// ---- Figures ----

void CFigureOptions::Init(CDirectorOwner* chief, figure& shown) {
    constexpr int32_t kName = 144 * 256 + 3;
    object = &shown;
    Show(chief, "FigureOptions", kName, shown.displayName);
    Window()->Find<CControl>(kName + 4)->SetValue(shown.IsDisplayOn());
}

void CFigureOptions::FinishValues(int32_t command) {
    constexpr int32_t kVisible = 144 * 256 + 7;
    if (command == cmdCancel || !object) return;
    if (!Name().empty()) object->SetName(Name(), true);
    object->SetDisplayOn(Window()->Find<CControl>(kVisible)->GetValue() != 0);
}

// ---- Morph targets out of files ----

namespace {

constexpr int32_t kTargetName = 280 * 256 + 3, kFileName = 280 * 256 + 6;

}  // namespace

void CAddTargetDlog::Init(CDirectorOwner* chief) {
    constexpr int16_t kProposed = 2;
    Show(chief, "AddTargetDlog", kTargetName, GetIndexedString(kPromptTexts, kProposed));
}

void CAddTargetDlog::DoCommand(int32_t command, intptr_t extra) {
    if (command != cmdBrowseForTarget) return CNamedObjectDialog::DoCommand(command, extra);
    CFileChooser chooser({'OBJ '});
    if (!chooser.AskOpenFile()) return;
    path = chooser.ChosenPath();
    Window()->Find<CStaticText>(kFileName)->SetText(ToolboxText(path.substr(path.find_last_of('\\') + 1)));
}

void CAddTargetDlog::FinishValues(int32_t command) {
    constexpr int16_t kNoFile = 43;
    if (command != cmdOK || !gCurrentActor) return;
    if (path.empty()) {
        ShowWarningText(GetIndexedString(kMessageTexts, kNoFile));
        return;
    }
    gCurrentActor->LoadMorphTarget(path.c_str(), Name().c_str(), 0, 0);
}
