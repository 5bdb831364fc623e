// What lies under the mouse in the view: the actor to choose, the polygons for a group, the material to colour.

#include "classlib/application.h"
#include "macshim/quickdraw/quickdraw.h"
#include "macshim/toolbox.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/view/handle_channels.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/app/view/tool_mouse_tasks.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/render/context/render_context.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/geometry/mesh.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/ui/editors/group_editor.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/panes/color_picker.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

constexpr float kReach = 12;                                 // pixels around an actor that still count
constexpr int kMaterials = 2, kElements = 3;                 // values of CUniverse::drawingState
constexpr intptr_t kShadow = 0x123456, kOutline = 0x654321;  // hits that are no materials

// Draws the scene for its hits alone, the nearest last. The picture stays as it is.
std::vector<TVLHit> HitsIn(CUniverse& scene, const Rect& area, int state) {
    TVLRenderContext* context = scene.drawingBuffer ? scene.drawingBuffer->RenderContext() : nullptr;
    if (!context || !scene.currentCamera) return {};
    const Restoring picking(scene.drawingState, int32_t(state));
    const Restoring wholeMeshes(gFastTracking, false);
    scene.drawingBuffer->BeginDrawing();
    context->ClearHitList();
    context->SetClipRect(area.left, area.top, area.right, area.bottom);
    context->NextFrameDepth();
    scene.currentCamera->RenderView();
    const std::span<const TVLHit> found = context->SortHits(true);
    std::vector<TVLHit> hits(found.begin(), found.end());
    context->ClearHitList();
    context->SetClip(nullptr);
    scene.drawingBuffer->EndDrawing();
    return hits;
}

// A curve is where its line is, not where its middle is.
float PickDistance(actor& object, Point p) {
    if (auto* curve = dynamic_cast<TUICurveProp*>(&object)) return curve->CurveDistance(p);
    const float h = object.screenCentre.x - p.h, v = object.screenCentre.y - p.v;
    return h * h + v * v;
}

bool IsInReach(actor& object, Point p) {
    if (dynamic_cast<TUICurveProp*>(&object)) return PickDistance(object, p) <= kReach * kReach;
    const auto& box = object.screenBox;
    return p.h >= box[0] - kReach && p.h <= box[1] + kReach && p.v >= box[2] - kReach && p.v <= box[3] + kReach;
}

bool IsFloor(const actor& object) {
    return object.HasBaseName("GROUND");
}

// What is only an outline around other things, or lies behind them all, takes the clicks that they leave.
bool YieldsToOthers(const actor& object) {
    return object.IsKindOf(kAnyZoneProp) || IsFloor(object);
}

bool CanBePicked(const actor* object) {
    if (object->HasFlag(kActorHidden) || object->HasFlag(kActorOff)) return false;
    if (object->IsKindOf(kCameraType) || object->HasBaseName("UNIVERSE")) return false;
    return !object->IsKindOf(kLightType) || static_cast<const light*>(object)->lightType != kInfiniteLight;
}

// What is seen at the point, shadows on the floor apart, or else the nearest of those that come close to it. The floor
// has no such reach: beside it there is only background.
actor* FindActorAt(CUniverse& scene, Point point) {
    actor *best = nullptr, *floor = nullptr;
    const Rect pixel = {point.v, point.h, int16_t(point.v + 1), int16_t(point.h + 1)};
    for (const TVLHit& hit : HitsIn(scene, pixel, kMaterials)) {
        auto* object = reinterpret_cast<actor*>(hit.tag);
        if (!object || hit.id == kShadow || !CanBePicked(object)) continue;
        if (IsFloor(*object)) floor = object;
        if (!YieldsToOthers(*object)) best = object;
    }
    if (!best) {
        best = floor;
        const auto test = [&](actor* object) {
            if (!object->geometry || IsFloor(*object) || !CanBePicked(object)) return;
            if (!IsInReach(*object, point)) return;
            const auto rank = [&](actor& each) { return std::pair(YieldsToOthers(each), PickDistance(each, point)); };
            if (!best || rank(*object) < rank(*best)) best = object;
        };
        scene.actors.ForEach(test);
        scene.ForEachShownFigure([&](figure* object) { object->actors.ForEach(test); });
    }
    actor* hand = best && scene.handLockOn ? best->HandAncestor() : nullptr;
    return hand ? hand : best;
}

// In the port's coordinates, until the button is released.
Rect DragRectangle(TUIPane& pane, Point start) {
    pane.Prepare();
    PenNormal();
    PenMode(patXor);
    const auto between = [start](Point p) {
        return Rect{std::min(p.v, start.v), std::min(p.h, start.h), std::max(p.v, start.v), std::max(p.h, start.h)};
    };
    Rect shown = between(start);
    FrameRect(&shown);
    while (StillDown()) {
        Point now;
        GetMouse(&now);
        const Rect next = between(now);
        if (next == shown) continue;
        FrameRect(&shown);
        FrameRect(&next);
        shown = next;
    }
    FrameRect(&shown);
    PenNormal();
    shown.right = std::max<int16_t>(shown.right, shown.left + 1);
    shown.bottom = std::max<int16_t>(shown.bottom, shown.top + 1);
    return shown;
}

// What a click of the colour tool changes: a colour of a material or of the view.
class ColourTarget {
  public:
    ColourTarget(intptr_t hit, bool highlight) : highlight(highlight) {
        if (!hit || hit == kShadow || hit == kOutline) {
            ofView = !hit ? &gBackgroundColor : hit == kShadow ? &gShadowColor : &gForegroundColor;
            viewBefore = *ofView;
        } else {
            material = reinterpret_cast<MaterialRecord*>(hit);
            std::copy_n(Components(), 4, materialBefore);
        }
    }

    bool IsMaterial() const { return material; }

    RGBColor Get() const {
        if (ofView) return *ofView;
        const float* colour = Components();
        const auto channel = [&](int i) { return uint16_t(std::clamp(colour[i] * colour[3], 0.0f, 1.0f) * 65535); };
        return {channel(0), channel(1), channel(2)};
    }

    void Set(const RGBColor& colour) const {
        if (ofView) return void(*ofView = colour);
        float* components = Components();
        components[0] = colour.red / 65535.0f;
        components[1] = colour.green / 65535.0f;
        components[2] = colour.blue / 65535.0f;
        components[3] = 1;
    }

    void Restore() const {
        if (ofView) return void(*ofView = viewBefore);
        std::copy_n(materialBefore, 4, Components());
    }

    // New documents begin with these.
    void KeepInPreferences() const {
        if (ofView == &gBackgroundColor) gPreferences.backgroundColor = gBackgroundColor;
        if (ofView == &gForegroundColor) gPreferences.foregroundColor = gForegroundColor;
    }

    std::string Title() const {
        enum : int16_t { kOfShadow = 1, kOfBackground, kOfForeground, kOfMaterial, kOfHighlight };
        if (material)
            return GetIndexedString(kColourTitleTexts, highlight ? kOfHighlight : kOfMaterial) + " " +
                   DisplayMaterialName(material->name);
        return GetIndexedString(kColourTitleTexts, ofView == &gShadowColor       ? kOfShadow
                                                   : ofView == &gBackgroundColor ? kOfBackground
                                                                                 : kOfForeground);
    }

  private:
    float* Components() const { return highlight ? material->KsColor : material->KdColor; }

    const bool highlight;
    RGBColor* ofView = nullptr;
    MaterialRecord* material = nullptr;
    RGBColor viewBefore;
    float materialBefore[4] = {};
};

}  // namespace

bool TUIDoc::PickActor(Point point, actor** found, bool selectFigure) {
    *found = FindActorAt(*this, point);
    if (*found && selectFigure && (*found)->figure) SetCurrentFigure((*found)->figure, Tools::Stay);
    return *found;
}

bool TUIDoc::PickActorAt(Point point, Tools tools) {
    actor* found = FindActorAt(*this, point);
    if (found) SelectActor(found, tools);
    return found;
}

// ---- Groups of polygons ----

void TUIDoc::BeginGroupPick() {
    actor* object = gCurrentActor;
    if (object && (object->IsKindOf(kCameraType) || object->IsKindOf(kLightType))) object = gLastBodyPart;
    if (object && SelectGroup(object) != -1) DoCommand(cmdRedraw);
}

void TUIDoc::EndGroupPick(bool closeEditor) {
    if (closeEditor && gGroupEditor) gGroupEditor->CloseWindow(gGroupEditor->Window());  // ends the pick itself
    if (!group.picked) return;
    group.picked = false;
    group.owner = nullptr;
    DoCommand(cmdRedraw);
}

bool TUIDoc::GroupPickRect(const EventRecord& event, Point point) {
    const Rect view = drawingBuffer->GetBounds();
    if (!group.owner || !group.owner->geometry || !PtInRect(point, &view)) return false;
    const bool removes = event.modifiers & controlKey;

    Rect area = DragRectangle(*mainView, point);
    SectRect(&area, &view, &area);
    const int elementCount = group.owner->geometry->numbElems;
    actor* other = nullptr;  // the nearest
    bool isHit = false, changed = false;
    for (const TVLHit& hit : HitsIn(*this, area, kElements)) {
        auto* object = reinterpret_cast<actor*>(hit.tag);
        if (object != group.owner) {
            other = object;
        } else if (hit.id >= 0 && hit.id < elementCount && group.bit) {
            isHit = true;
            const uint32_t before = group.owner->geometry->Groups(int(hit.id))[group.word];
            const uint32_t groups = removes ? before & ~group.bit : before | group.bit;
            if (groups == before) continue;
            group.owner->EditGeometry()->Groups(int(hit.id))[group.word] = groups;
            changed = true;
        }
    }
    if (changed) {
        group.owner->SetChangedForDisplay(true);
        DoCommand(cmdSceneChanged);
    }
    if (other && !isHit) SelectActor(other);
    DoCommand(cmdRedraw);
    return true;
}

// ---- Colours ----

// With Command held it is the highlight that gets the colour.
bool TUIDoc::PickMaterialColor(const EventRecord& event, Point point) {
    const Rect view = drawingBuffer->GetBounds();
    if (!PtInRect(point, &view)) return false;
    const bool highlight = (event.modifiers & cmdKey) && !(event.modifiers & shiftKey);

    Rect square = {int16_t(point.v - 1), int16_t(point.h - 1), int16_t(point.v + 2), int16_t(point.h + 2)};
    SectRect(&square, &view, &square);
    const std::vector<TVLHit> hits = HitsIn(*this, square, kMaterials);
    const ColourTarget target(hits.empty() ? 0 : hits.back().id, highlight);
    Point corner = point;
    LocalToGlobal(&corner);

    if (target.IsMaterial()) BeginUndoStep();
    const auto apply = [&](const RGBColor& colour) {
        target.Set(colour);
        InvalidateAllForDisplay();
        DoCommand(cmdEvaluateRedraw);
    };
    RGBColor chosen = target.Get();
    if (!PickColor(target.Title(), chosen, corner, apply)) {
        target.Restore();
        InvalidateAllForDisplay();
        DoCommand(cmdEvaluateRedraw);
        return true;
    }
    apply(chosen);
    target.KeepInPreferences();
    DoCommand(cmdSceneChanged);
    return true;
}
