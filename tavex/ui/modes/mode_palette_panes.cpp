#include "tavex/ui/modes/mode_palette_panes.h"

#include "macshim/quickdraw/quickdraw.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/commands/document_commands.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/app/view/tool_mouse_tasks.h"
#include "tavex/fileformat/locale_numbers.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/channels/given_values.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/ui/dialogs/parameter_value_dialog.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/panes/color_picker.h"
#include "tavex/ui/panes/inplace_number_editors.h"
#include "tavex/ui/panes/thumb_wheel.h"
#include "tavex/ui/support/command_numbers.h"

namespace {

constexpr Rect kAnywhere = {-10000, -10000, 10000, 10000};
constexpr int16_t kDialCursor = 161;

void TurnDialAt(CPane& pane, int position, Point where) {
    if (CChannel* channel = gModes->DialChannel(position)) TurnDial(pane, *channel, where);
}

void AskForSettings(int position) {
    if (CChannel* channel = gModes->DialChannel(position)) AskForDialSettings(*channel);
}

}  // namespace

void RegisterModePaletteClasses() {
    AttachFactory<CDialPane>("CDialPane");
    AttachFactory<CParmLabel>("CParmLabel");
    AttachFactory<CParmValue>("CParmValue");
    AttachFactory<CLiteColorPane>("CLiteColorPane");
}

namespace {

// By DialUnit.
constexpr struct {
    int16_t decimals;
    float factor;
    const char* name;
} kUnits[] = {{3, 1, ""}, {1, 1, "\xB0"}, {0, 100, " %"}, {0, 1, " mm"}, {0, 1, ""}};

float FactorOf(const CChannel& channel) {
    return kUnits[size_t(UnitOfDial(channel))].factor;
}

// So that the graph shows it, also when a sleeve is chosen and the arm turns.
void MakeCurrent(CChannel& channel) {
    channel.owner->SetCurrentChannel(&channel);
    actor* const shown = gModes->DialActor();
    const auto isSetThere = [&](CChannel* own) { return ChannelToSet(own) == &channel; };
    if (CChannel* own = shown ? shown->channels.Find(isSetThere) : nullptr) shown->SetCurrentChannel(own);
}

// The dials of a hand only turn the fingers while they are dragged.
void SetAsByDrag(CChannel& channel, float value) {
    if (!channel.IsRelative()) return GiveValue(channel, value);
    channel.BeginTracking();
    GiveValue(channel, value);
    channel.owner->RefreshAfterPose();
    channel.EndTracking();
}

void FinishDialChange(TUIDoc& document, CChannel& channel) {
    channel.owner->RefreshAfterPose();
    FinishChange(document);
    document.DoCommand(cmdShowParameters);
}

}  // namespace

DialUnit UnitOfDial(const CChannel& channel) {
    switch (channel.channelId) {
        case kRotateXId:
        case kRotateYId:
        case kRotateZId: return DialUnit::Degrees;
        case kScaleXId:
        case kScaleYId:
        case kScaleZId:
        case kScaleId:
        case kTaperXId:
        case kTaperYId:
        case kTaperZId:
        case kKdIntensityId: return DialUnit::Percent;
        case kFocalId: return DialUnit::Millimetres;
        case kDepthMapSizeId:
        case kGeomChanId:
        case kHandGraspId:
        case kThumbGraspId:
        case kHandSpreadId: return DialUnit::Whole;
        default: return DialUnit::Plain;
    }
}

bool TurnDial(CPane& pane, CChannel& channel, Point where) {
    if (!channel.owner || !gModes->SelectDialChannel(&channel)) return false;
    MakeCurrent(channel);
    pane.TrackMouse(ParameterTask(), where, kAnywhere);
    gModes->ReleaseDialSelection();
    pane.Prepare();
    Point last;
    GetMouse(&last);
    return last != where;
}

// In the unit in which the dial shows the value.
void AskForDialSettings(CChannel& channel) {
    TUIDoc* document = gTavex ? gTavex->document : nullptr;
    if (!channel.owner || !document) return;
    const float unit = FactorOf(channel);
    const ParameterSettings present = {GivenValue(channel) * unit, channel.min * unit, channel.max * unit,
                                       channel.GetTrackingScale() * unit, channel.displayName};
    TUIParmValueDLOGDirector dialog;
    dialog.Init(document, present);
    gModes->SelectDialChannel(&channel);  // so that its dial is marked meanwhile
    const int32_t answer = dialog.RunModal();
    gModes->ReleaseDialSelection();
    if (answer != cmdOK && answer != cmdGraph) return;

    const ParameterSettings& wanted = dialog.GetValues();
    document->BeginUndoStep();
    if (wanted.minimum != present.minimum) channel.SetMin(wanted.minimum / unit);
    if (wanted.maximum != present.maximum) channel.SetMax(wanted.maximum / unit);
    channel.ClampKeys();
    if (wanted.sensitivity != present.sensitivity) channel.SetTrackingScale(wanted.sensitivity / unit);
    if (!wanted.name.empty()) channel.SetDisplayName(std::string_view(wanted.name).substr(0, 31));
    if (wanted.value != present.value) SetAsByDrag(channel, wanted.value / unit);
    MakeCurrent(channel);
    FinishDialChange(*document, channel);
    if (answer == cmdGraph) gTavex->DoCommand(cmdGraph);
}

// The same value, typed again, holds the parameter at this frame.
void TypeDialValue(CChannel& channel, const Rect& placeOnScreen) {
    constexpr float kGreatest = 2000000;
    const float unit = FactorOf(channel);
    float typed = GivenValue(channel) * unit;
    if (!channel.owner || !EditInPlace(placeOnScreen, typed, -kGreatest, kGreatest)) return;
    gTavex->document->BeginUndoStep();
    SetAsByDrag(channel, typed / unit);
    FinishDialChange(*gTavex->document, channel);
}

std::string FormatDialValue(DialUnit kind, float value) {
    const auto& unit = kUnits[size_t(kind)];
    const float shown = value * unit.factor;
    const bool isZero = std::abs(shown) * std::pow(10.0f, float(unit.decimals)) < 0.5f;  // never -0.0
    return FormatLocalNumber(isZero ? 0 : shown, unit.decimals) + unit.name;
}

void CDialPane::Draw(const Rect&) {
    const CChannel* channel = gModes ? gModes->DialChannel(position) : nullptr;
    if (!channel) return;
    NoteNameOfPane(*this, gModes->DialName(position));
    // As far as the mouse has to move for the value.
    const float perPixel = channel->GetTrackingScale() != 0 ? channel->GetTrackingScale() : 1;
    DrawGroove(ToRect(GetFrame()), gModes->DialValue(position) / perPixel, gModes->CurrentDialChannel() == channel);
}

void CDialPane::DoClick(Point where, int16_t, uint32_t) {
    if (gClicks > 1) return AskForSettings(position);
    TurnDialAt(*this, position, where);
}

void CDialPane::AdjustCursor(Point, Region**) {
    gModes && gModes->DialChannel(position) ? ShowToolCursor(kDialCursor) : InitCursor();
}

void CParmLabel::DoClick(Point where, int16_t, uint32_t) {
    TurnDialAt(*this, position, where);
}

void CParmValue::DoClick(Point, int16_t, uint32_t) {
    AskForSettings(position);
}

light* CLiteColorPane::Light() const {
    TUIDoc* document = gTavex ? gTavex->document : nullptr;
    if (!document) return nullptr;
    actor* object = number ? document->FindActor("LIGHT" + std::to_string(number)) : gCurrentActor.Get();
    return object && object->IsKindOf(kLightType) ? static_cast<light*>(object) : nullptr;
}

void CLiteColorPane::Draw(const Rect&) {
    light* shown = Light();
    if (!shown) return;
    const RGBColor colour = shown->ColorChannels(true), black = {};
    const Rect frame = ToRect(GetFrame());
    RGBForeColor(&colour);
    PaintRect(&frame);
    RGBForeColor(&black);
    FrameRect(&frame);
}

void CLiteColorPane::DoClick(Point where, int16_t, uint32_t) {
    LocalToGlobal(&where);
    if (light* shown = Light()) AskForLightColour(*shown, where);
}

void AskForLightColour(light& source, Point beside) {
    TUIDoc* document = gTavex->document;
    const auto setColour = [&](const RGBColor& colour) {
        source.SetColour(colour, true);
        document->DoCommand(cmdEvaluateRedraw);
    };
    RGBColor chosen = source.ColorChannels(true);
    document->BeginUndoStep();
    if (!PickColor("Light", chosen, beside, setColour)) return document->TakeBackUndoStep();
    setColour(chosen);
    document->DoCommand(cmdSceneChanged);
    gModes->RefreshWindow();
}
