#include "tavex/ui/modes/mode_palette_panes.h"

#include "macshim/quickdraw/quickdraw.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/app/view/tool_mouse_tasks.h"
#include "tavex/fileformat/locale_numbers.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/ui/dialogs/parameter_value_dialog.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/panes/color_picker.h"
#include "tavex/ui/panes/thumb_wheel.h"
#include "tavex/ui/support/command_numbers.h"

namespace {

constexpr Rect kAnywhere = {-10000, -10000, 10000, 10000};
constexpr int16_t kDialCursor = 161;

void TurnDial(CPane& pane, int position, Point where) {
    CChannel* channel = gModes->DialChannel(position);
    if (!channel || !channel->owner) return;
    gModes->SelectDial(position);
    channel->owner->SetCurrentChannel(channel);
    pane.TrackMouse(ParameterTask(), where, kAnywhere);
    gModes->ReleaseDialSelection();
}

}  // namespace

void RegisterModePaletteClasses() {
    AttachFactory<CDialPane>("CDialPane");
    AttachFactory<CParmLabel>("CParmLabel");
    AttachFactory<CParmValue>("CParmValue");
    AttachFactory<CLiteColorPane>("CLiteColorPane");
}

namespace {

struct ChannelUnit {
    int16_t decimals;
    float factor;
    const char* name;
};

ChannelUnit UnitOf(const CChannel& channel) {
    switch (channel.channelId) {
        case kRotateXId:
        case kRotateYId:
        case kRotateZId: return {1, 1, "\xB0"};
        case kScaleXId:
        case kScaleYId:
        case kScaleZId:
        case kScaleId:
        case kTaperXId:
        case kTaperYId:
        case kTaperZId:
        case kKdIntensityId: return {0, 100, " %"};
        case kFocalId: return {0, 1, " mm"};
        case kDepthMapSizeId:
        case kGeomChanId:
        case kHandGraspId:
        case kThumbGraspId:
        case kHandSpreadId: return {0, 1, ""};
        default: return {3, 1, ""};
    }
}

// In the unit in which the palette shows the value.
void AskForSettings(int position) {
    CChannel* channel = gModes->DialChannel(position);
    TUIDoc* document = gTavex ? gTavex->document : nullptr;
    if (!channel || !channel->owner || !document) return;
    const float unit = UnitOf(*channel).factor;
    const ParameterSettings present = {gModes->DialValue(position) * unit, channel->min * unit, channel->max * unit,
                                       channel->GetTrackingScale() * unit, channel->displayName};
    TUIParmValueDLOGDirector dialog;
    dialog.Init(document, present);
    if (dialog.RunModal() != cmdOK) return;

    const ParameterSettings& wanted = dialog.Values();
    document->BeginUndoStep();
    channel->SetMin(wanted.minimum / unit);
    channel->SetMax(wanted.maximum / unit);
    channel->SetTrackingScale(wanted.sensitivity / unit);
    if (!wanted.name.empty()) channel->SetDisplayName(std::string_view(wanted.name).substr(0, 31));
    channel->SetValue(wanted.value / unit);
    channel->owner->RefreshAfterPose();
    document->DoCommand(cmdSceneChanged);
    document->DoCommand(cmdEvaluateRedraw);
    document->DoCommand(cmdShowParameters);
}

}  // namespace

std::string FormatChannelValue(const CChannel& channel, float value) {
    const ChannelUnit unit = UnitOf(channel);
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
    TurnDial(*this, position, where);
}

void CDialPane::AdjustCursor(Point, Region**) {
    gModes && gModes->DialChannel(position) ? ShowToolCursor(kDialCursor) : InitCursor();
}

void CParmLabel::DoClick(Point where, int16_t, uint32_t) {
    TurnDial(*this, position, where);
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
    light* shown = Light();
    if (!shown) return;
    LocalToGlobal(&where);
    TUIDoc* document = gTavex->document;
    const auto setColour = [&](const RGBColor& colour) {
        shown->SetColour(colour, true);
        document->DoCommand(cmdEvaluateRedraw);
    };
    const RGBColor start = shown->ColorChannels(true);
    RGBColor chosen = start;
    if (!PickColor("Light", chosen, where, setColour)) return;
    shown->SetColour(start, true);
    document->BeginUndoStep();
    setColour(chosen);
    document->DoCommand(cmdSceneChanged);
    gModes->RefreshWindow();
}
