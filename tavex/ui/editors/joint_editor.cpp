#include "tavex/ui/editors/joint_editor.h"

#include "classlib/popup.h"
#include "classlib/text.h"
#include "classlib/view_loader.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/app/view/handle_channels.h"
#include "tavex/app/view/handle_track_tasks.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/zone_partners.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/figure/switched_limbs.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/object_factory.h"
#include "tavex/scene/props/sphere_handles.h"
#include "tavex/ui/panes/inplace_number_editors.h"
#include "tavex/ui/panes/thumb_wheel.h"
#include "tavex/ui/support/dialog_commands.h"
#include "tavex/ui/support/number_fields.h"
#include "tavex/ui/support/pascal_strings.h"

CJointTweak* gJointEditor = nullptr;

struct CJointTweak::Target {
    ObjectRef<CZoneChannel> channel;
    ZoneHandles* handles;
    std::string name;
};

namespace {

constexpr int32_t kFirstItem = 248 * 256;  // items count from 1
enum Item : int32_t {
    kTargets = 23,
    kBulges = 18,
    kEndPoint = 37,
    kNothingToEdit = 60,
    kSphereZones,
    kShowZones,
};

// What a target shows: its items, and which fields hold which of its settings.
struct Panel {
    std::vector<std::pair<int, int>> items;   // first, last
    std::vector<std::pair<int, int>> fields;  // item, setting
};
const Panel kBend = {{{2, 5}, {8, 9}, {11, 16}, {18, 22}, {51, 59}},
                     {{3, 0}, {4, 1}, {5, 2}, {9, 3}, {12, 4}, {14, 5}, {16, 6}}};
const Panel kTwist = {{{25, 28}}, {{26, 7}, {28, 8}}};
const Panel kScale = {{{29, 36}}, {{30, 0}, {32, 1}, {34, 2}, {36, 3}}};
const Panel kCenter = {{{2, 5}, {41, 50}}, {{3, 0}, {4, 1}, {5, 2}}};
const Panel kCenterAndEnd = {{{2, 5}, {37, 50}}, {{3, 0}, {4, 1}, {5, 2}, {37, 3}, {38, 4}, {39, 5}}};

const Panel& PanelOf(const CZoneChannel& channel) {
    if (channel.IsKindOf(kAnySmoothScaleChannel)) return kScale;
    if (!channel.IsKindOf(kAnyJointChannel)) return channel.IsTerminalPart() ? kCenterAndEnd : kCenter;
    return static_cast<const CJointChannel&>(channel).IsTwist() ? kTwist : kBend;
}

// Wheel and text of each bulge.
constexpr struct {
    int wheel, text;
    float CJointChannel::*amount;
} kBulgeWheels[] = {{54, 58, &CJointChannel::posBulgeLeft},
                    {53, 57, &CJointChannel::posBulgeRight},
                    {52, 56, &CJointChannel::negBulgeLeft},
                    {51, 55, &CJointChannel::negBulgeRight}};

// Spheres that nobody has placed stand at the foot of the scene, where they would end every bend.
void PutSpheresAtJoint(CZoneChannel& channel) {
    const auto placed = [&channel](Matrix4 matrix) {
        const bool isPlaced = matrix[12] != 0 || matrix[13] != 0 || matrix[14] != 0;
        for (int axis = 0; axis < 3 && !isPlaced; ++axis) matrix[12 + axis] = channel.owner->origin[axis];
        return matrix;
    };
    channel.SetSphereMatrices(placed(channel.innerSphere.matrix), placed(channel.outerSphere.matrix), true);
}

constexpr struct {
    const char* name;
    ZoneSphere CZoneChannel::*zone;
    bool CZoneChannel::*isUsed;
} kSpheres[] = {{"innerMatSphere", &CZoneChannel::innerSphere, &CZoneChannel::hasSphereMats},
                {"outerMatSphere", &CZoneChannel::outerSphere, &CZoneChannel::hasSphereMats},
                {"nullMatSphere", &CZoneChannel::nullZoneSphere, &CZoneChannel::hasNullZoneSphere}};

// Of a smooth scaling, which is called after the part and the axis that scale: "lHand_scaleX".
std::string ShownName(const CZoneChannel& channel) {
    const std::string& name = channel.displayName;
    const size_t end = name.rfind("_scale");
    const figure* person = channel.owner->figure;
    const actor* part = person && end != name.npos ? person->PartNamed(name.substr(0, end)) : nullptr;
    return part ? part->displayName + ", Scale " + name.back() : name;
}

void Redraw(actor& object) {
    object.RefreshAfterPose();
    object.scene->Notify(cmdSceneChanged);
    object.scene->Notify(cmdEvaluateRedraw);
}

}  // namespace

CJointTweak::CJointTweak() = default;
CJointTweak::~CJointTweak() = default;

void CJointTweak::Init(CDirectorOwner* newSupervisor) {
    CFloatDirector::Init(newSupervisor);
    RegisterFloatText();
    RegisterThumbWheel();
    SetWindow(LoadView("JointTweak", this));
    popup = window->Find<CStdPopupPane>(kFirstItem + kTargets);
    for (int item = 1; item <= kShowZones; ++item)
        if (CView* view = window->FindItem(kFirstItem + item)) view->AddDependent(this);
    window->Find<CControl>(kFirstItem + kShowZones)->SetValue(1);

    for (int axis = 0; axis < 3; ++axis) {
        constexpr int kFirstWheel = 43, kStep = 3;
        const int wheel = kFirstItem + kFirstWheel + kStep * axis;
        window->Find<CThumbWheel>(wheel)->Connect(
            window->Find<CStaticText>(wheel + 1), 0.1f, [this, axis] { return edited ? edited->orientation[axis] : 0; },
            [this, axis](float angle) {
                if (!edited) return;
                Vector3 turned = edited->orientation;
                turned[axis] = angle;
                edited->SetOrientation(turned.x, turned.y, turned.z, true);
                Redraw(*edited);
            });
    }
    for (const auto& bulge : kBulgeWheels) {
        static constexpr float kPerPixel = 0.00075f, kLargest = 10;
        const auto joint = [this] {
            Target* target = Shown();
            return target ? dynamic_cast<CJointChannel*>(target->channel.Get()) : nullptr;
        };
        window->Find<CThumbWheel>(kFirstItem + bulge.wheel)
            ->Connect(
                window->Find<CStaticText>(kFirstItem + bulge.text), kPerPixel,
                [joint, bulge] { return joint() ? joint()->*bulge.amount : 0; },
                [joint, bulge](float amount) {
                    CJointChannel* channel = joint();
                    if (!channel) return;
                    channel->*bulge.amount = std::clamp(amount, -kLargest, kLargest);
                    channel->RecalcWeights();
                    if (channel->owner->figure)
                        for (actor* part : channel->owner->figure->actors) SyncJointPartnersInActor(part, channel);
                    Redraw(*channel->owner);
                });
    }
}

// ---- What is edited

void CJointTweak::SetActor(actor* object) {
    if (object && object->IsKindOf(kMatSphereType)) return;
    const bool canBeEdited = object && !object->IsKindOf(kCameraType) && !object->IsKindOf(kLightType);
    if (canBeEdited && object == edited) return ShowSettings();
    targets.clear();
    center = nullptr;
    edited = canBeEdited ? object : nullptr;
    if (edited) FindTargets(*edited);

    while (popup->Menu()->Count() > 0) DeleteMenuItem(popup->Menu()->MenuHandle(), 1);
    static const Str255 kBlank = {1, ' '};
    for (const Target& target : targets) {
        AppendMenu(popup->Menu()->MenuHandle(), kBlank);
        SetMenuItemText(popup->Menu()->MenuHandle(), popup->Menu()->Count(), ToolboxText(target.name));
    }
    ShowTarget();
}

// For each axis of rotation the bend, or else the twist; then the scalings.
void CJointTweak::FindTargets(actor& object) {
    constexpr int16_t kCenterText = 1;
    center = std::make_unique<TUICenterChannel>(kJointPreviewWithHandles);
    center->Setup(nullptr, "center", 0, 0, &object, 0);
    targets.push_back(
        {ObjectRef<CZoneChannel>(center.get()), center.get(), GetIndexedString(kJointEditorTexts, kCenterText)});

    const auto add = [this](CZoneChannel* channel, const std::string& name) {
        auto* handles = dynamic_cast<ZoneHandles*>(channel);
        if (handles) targets.push_back({ObjectRef<CZoneChannel>(channel), handles, name});
    };
    const RotationChannels rotations = object.RotationOrder();
    for (const int axis : rotations.order) {
        if (!rotations.channels[axis]) continue;
        CZoneChannel* zones = object.FindJointChannel(kJointXId + axis);
        add(zones ? zones : object.FindJointChannel(kTwistXId + axis), rotations.channels[axis]->displayName);
    }
    for (CChannel* channel : object.channels)
        if (channel->IsKindOf(kAnySmoothScaleChannel))
            add(static_cast<CZoneChannel*>(channel), ShownName(static_cast<CZoneChannel&>(*channel)));
}

void CJointTweak::ShowTarget() {
    const Restoring filling(isFilling, true);
    constexpr int kFirstHidden = 2, kLastHidden = 60;
    constexpr int kAlways[] = {6, 7, 10, kTargets, 24};
    const size_t index = std::min(selectedEntry, targets.empty() ? 0 : targets.size() - 1);
    const Panel nothing = {{{kNothingToEdit, kNothingToEdit}}, {}};
    const Panel& panel = targets.empty() ? nothing : PanelOf(*targets[index].channel);
    for (int item = kFirstHidden; item <= kLastHidden; ++item) {
        CView* view = window->FindItem(kFirstItem + item);
        if (!view || std::ranges::count(kAlways, item)) continue;
        const bool isShown = std::ranges::any_of(
            panel.items, [item](const auto& range) { return item >= range.first && item <= range.second; });
        if (view->IsShown() != isShown) isShown ? view->Show() : view->Hide();
    }
    window->CloseGaps();
    if (window->IsVisible()) gDesktop->KeepOnScreen(window.get());
    ShowMarkers();
    UpdateZoneSpheres();
    popup->SetValue(targets.empty() ? int16_t(0) : int16_t(index + 1));
    popup->Refresh();
    ShowSettings();
}

CJointTweak::Target* CJointTweak::Shown() {
    if (!edited || targets.empty()) return nullptr;
    Target& target = targets[std::min(selectedEntry, targets.size() - 1)];
    return target.channel ? &target : nullptr;
}

// The center's handles are the markers of the part.
void CJointTweak::ShowMarkers() {
    const Target* target = Shown();
    actor* wanted = target && target->channel.Get() == center.get() ? edited.Get() : nullptr;
    if (wanted == marked.Get()) return;
    if (marked) {
        marked->SetDisplayCentre(false);
        marked->SetDisplayEndPoint(false);
    }
    marked = wanted;
    if (marked) {
        marked->SetDisplayCentre(true);
        marked->SetDisplayEndPoint(center->IsTerminalPart());
    }
    gRedrawPending = true;
}

void CJointTweak::ShowSettings() {
    const Target* target = Shown();
    if (!target) return;
    const Restoring filling(isFilling, true);
    const CZoneChannel& channel = *target->channel;
    const HandleSettings settings = target->handles->GetSettings();
    for (const auto& [item, setting] : PanelOf(channel).fields)
        ShowNumber(*window->Find<CEditText>(kFirstItem + item), settings[setting]);
    window->Find<CControl>(kFirstItem + kSphereZones)->SetValue(channel.hasSphereMats);
    if (const auto* joint = dynamic_cast<const CJointChannel*>(&channel))
        window->Find<CControl>(kFirstItem + kBulges)->SetValue(joint->doBulge);
    for (int item = 43; item <= 54; ++item)
        if (auto* wheel = dynamic_cast<CThumbWheel*>(window->FindItem(kFirstItem + item))) wheel->ShowValue();
}

// ---- Spheres

// They belong to the scene, and no file has them.
void CJointTweak::EnsureZoneSpheres() {
    constexpr int16_t kFirstText = 103;
    for (size_t i = 0; i < spheres.size(); ++i) {
        if (spheres[i].handle) continue;
        CMatSphere* made = NewObject<CMatSphere>(kMatSphereType, edited->scene);
        made->Reset();
        made->SetInternalName(kSpheres[i].name);
        made->SetDisplayName(GetIndexedString(kPartNameTexts, int16_t(kFirstText + i)));
        made->BuildGeometry();
        made->CreateTransformChannels();
        made->SetFlag(kActorNeverWritten, true);
        made->SetFlag(kActorCastsShadow, false);
        edited->scene->AddActor(made, false);
        spheres[i].handle = made;
    }
}

// While the target uses them they can be moved and scaled with the tools.
void CJointTweak::UpdateZoneSpheres() {
    CZoneChannel* zones = ShownZones();
    if (zones && (zones->hasSphereMats || zones->hasNullZoneSphere)) EnsureZoneSpheres();
    for (size_t i = 0; i < spheres.size(); ++i) {
        auto& [handle, place] = spheres[i];
        if (!handle) continue;
        const bool isShown = zones && zones->*kSpheres[i].isUsed;
        handle->SetFlag(kActorHidden, !isShown);
        handle->SetTarget(isShown ? zones : nullptr);
        if (!isShown) {
            handle->SetVisible(false);
            handle->SetParent(handle->scene->rootActor);
            continue;
        }
        place = (zones->*kSpheres[i].zone).matrix;
        handle->SetMatrix(&place);
        handle->StoreMatrix();  // as its dials give it back
    }
}

void CJointTweak::UpdateSphereInverses() {
    const Target* target = Shown();
    if (!target) return;
    bool hasMoved = false;
    for (size_t i = 0; i < spheres.size(); ++i) {
        auto& [handle, place] = spheres[i];
        const Matrix4 before = place;
        if (handle) handle->StoreMatrix();
        if (place == before) continue;
        (target->channel.Get()->*kSpheres[i].zone).Set(place);
        hasMoved = true;
    }
    if (!hasMoved) return;
    target->handles->SetSettings(target->handles->GetSettings());  // new weights, on the other side, too
    target->channel->owner->SetChangedForDisplay(true);
}

// ---- Changes

// A field that holds no number leaves its setting alone.
void CJointTweak::Apply(const CCollaborator* typedInto) {
    const Target* target = Shown();
    if (!target) return;
    CZoneChannel& channel = *target->channel;
    HandleSettings settings = target->handles->GetSettings();
    for (const auto& [item, setting] : PanelOf(channel).fields) {
        const auto& field = *window->Find<CEditText>(kFirstItem + item);
        if (HoldsNumber(field)) settings[setting] = NumberIn(field, settings[setting]);
    }
    if (!ApplySwitches(channel)) return ChangeSettings(channel, *target->handles, settings, typedInto);
    target->handles->SetSettings(settings);  // new weights, on the other side, too
    UpdateZoneSpheres();
    Redraw(*channel.owner);
}

// False when they stand as the joint has them.
bool CJointTweak::ApplySwitches(CZoneChannel& channel) {
    const bool hadSpheres =
        std::exchange(channel.hasSphereMats, window->Find<CControl>(kFirstItem + kSphereZones)->GetValue() != 0);
    if (channel.hasSphereMats && !hadSpheres) PutSpheresAtJoint(channel);
    if (CZoneChannel* partner = FindPartner(channel); partner && hadSpheres && !channel.hasSphereMats) {
        partner->hasSphereMats = false;
        partner->RecalcWeights();
    }
    auto* joint = dynamic_cast<CJointChannel*>(&channel);
    const bool didBulge = joint && joint->doBulge;
    if (joint) joint->SetDoBulge(window->Find<CControl>(kFirstItem + kBulges)->GetValue());
    return channel.hasSphereMats != hadSpheres || (joint && joint->doBulge != didBulge);
}

void CJointTweak::ZeroFigureRotations() {
    TUIDoc* document = gTavex->document;
    figure* const person = document ? WearerOf(document->currentFigure) : nullptr;
    if (!person) return;
    document->BeginUndoStep();
    {
        const SwitchedLimbs endsAtHome(*person, {}, EndsOnSomething(*person));
        for (actor* part : person->actors) {
            if (part->typeCode != kBodyPartType) continue;
            for (const int id : {kRotateXId, kRotateYId, kRotateZId})
                if (CChannel* channel = part->FindChannelById(id)) channel->SetValue(0);
        }
        for (const auto& chain : person->chains) chain->PutGoalAtEnd();  // or they stay bent
    }
    document->DoCommand(cmdSceneChanged);
    document->DoCommand(cmdEvaluateRedraw);
}

void CJointTweak::AlignOrientation() {
    if (!edited || !gTavex->document) return;
    gTavex->document->BeginUndoStep();
    edited->OrientToJoint();
    Redraw(*edited);
    ShowSettings();
}

void CJointTweak::DoCommand(int32_t command, intptr_t extra) {
    switch (command) {
        case cmdApplyJoint: Apply(); return ShowSettings();
        case cmdZeroFigure: return ZeroFigureRotations();
        case cmdAlignJoint: return AlignOrientation();
        default: CFloatDirector::DoCommand(command, extra);
    }
}

// What ends the typing in a field must not play the animation or step through it.
void CJointTweak::DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) {
    if (keyCode == kKeyReturn || keyCode == kKeyEnter || keyCode == kKeyEscape) return;
    CFloatDirector::DoKeyDown(character, keyCode, event);
}

void CJointTweak::ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {
    if (isFilling) return;
    const bool isSet = reason == kControlChanged && provider != window->FindItem(kFirstItem + kShowZones);
    if ((isSet || reason == kWheelPressed) && gTavex->document) gTavex->document->BeginUndoStep();
    if (provider == popup && reason == kPopupChosen) {
        selectedEntry = size_t(*static_cast<int16_t*>(info) - 1);
        ShowTarget();
        if (edited) edited->scene->Notify(cmdRedraw);
    } else if (provider == window->FindItem(kFirstItem + kShowZones)) {
        UpdateZoneSpheres();
        if (edited) edited->scene->Notify(cmdRedraw);
    } else if (reason == kControlChanged || reason == kTextChanged) {
        Apply(reason == kTextChanged ? provider : nullptr);
    }
}

void CJointTweak::OpenAt(Point corner) {
    CFloatDirector::OpenAt(corner);
    UpdateZoneSpheres();
}

void CJointTweak::CloseWindow(CWindow* closing) {
    SetActor(nullptr);
    CFloatDirector::CloseWindow(closing);
    if (gTavex->document) gTavex->document->DoCommand(cmdRedraw);
}

// ---- The view

CZoneChannel* CJointTweak::ShownZones() {
    const Target* target = window->IsVisible() ? Shown() : nullptr;
    return target && window->Find<CControl>(kFirstItem + kShowZones)->GetValue() ? target->channel.Get() : nullptr;
}

void CJointTweak::DrawZones() {
    if (CZoneChannel* zones = ShownZones()) zones->DrawHandles();
}

bool CJointTweak::ClickZones(TUIPane* pane, Point where, int16_t modifiers, uint32_t when) {
    CZoneChannel* zones = ShownZones();
    if (!zones || !zones->ClickHandles(pane, where, modifiers, when)) return false;
    ShowSettings();
    return true;
}

bool CJointTweak::CursorZones(Point where) {
    CZoneChannel* zones = ShownZones();
    return zones && zones->HandleCursor(where, nullptr);
}
