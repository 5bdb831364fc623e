#include "tavex/app/view/main_view_pane.h"

#include "classlib/application.h"
#include "macshim/quickdraw/quickdraw.h"
#include "macshim/toolbox.h"
#include "macshim/toolboxui/toolboxui.h"
#include "platform/ui.h"
#include "platform/ui/script.h"
#include "platform/ui/theme.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/app/view/figure_ring.h"
#include "tavex/app/view/handle_channels.h"
#include "tavex/app/view/tool_mouse_tasks.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/figure/body_parts.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/ui/editors/joint_editor.h"
#include "tavex/ui/manager/manager.h"
#include "tavex/ui/manager/tools_controls.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/mouse_follower.h"

ObjectRef<actor> gClickStartActor;

namespace {

constexpr Rect kAnywhere = {-10000, -10000, 10000, 10000};

void NameForScripts(TUIPane& view) {
    const host::HWND window = MSH_GethWnd(view.Window()->MacWindow());
    host::HostForgetText(window, "View");
    host::HostNoteText(window, "View", {0, 0, view.Width(), view.Height()});
}

CToolOverlay* Overlay() {
    return gInterfaceManager ? gInterfaceManager->Overlay() : nullptr;
}

actor* BodyOf(const CUniverse& scene) {
    return scene.currentFigure ? scene.currentFigure->root.Get() : nullptr;
}

// Limbs are pulled by their end, so that the parts above them follow; what stands free is moved itself.
CMouseTask* TaskFor(const actor& object) {
    const bool moves = gCurrentTool == kTranslateTool || gCurrentTool == kTranslateInOutTool;
    const bool isLimb = object.typeCode == kBodyPartType && object.figure && object.parent &&
                        !object.parent->HasBaseName("BODY") && !object.IsFreeMoving() && &object != object.figure->root;
    return moves && isLimb ? DynamicsTask() : gCurrentToolTask;
}

bool IsHairOnHead(const actor& object) {
    return IsHair(object) && object.parent && object.parent->HasBaseName("head");
}

TUICurveProp* CurrentCurve() {
    return dynamic_cast<TUICurveProp*>(gCurrentActor.Get());
}

int16_t CursorOfTool() {
    const bool command = IsKeyHeld(kKeyCommand);
    if (gCurrentMode == kLockMode) return kLockCursor;
    switch (gCurrentTool) {
        case kTranslateTool: return command ? kInOutCursor : kMoveCursor;
        case kTranslateInOutTool: return command ? kMoveCursor : kInOutCursor;
        case kRotateTool: return kRotateCursor;
        case kScaleTool: return kScaleCursor;
        case kTaperTool: return gCurrentMode == kCameraMode ? kFocalCursor : kTaperCursor;
        case kFocalTool: return kFocalCursor;
        case kTwistTool: return kTwistCursor;
        case kLockTool: return kLockCursor;
        case kColourTool: return kColourCursor;
        case kGroupTool: return IsKeyHeld(kKeyControl) ? kGroupRemoveCursor : kGroupAddCursor;
        default: return kMoveCursor;
    }
}

}  // namespace

bool HasPerspective(const CUniverse& scene) {
    return scene.currentCamera && std::abs(scene.currentCamera->FocalFactor()) > 1e-6f;
}

void TUIPane::Init(CView* newEnclosure, CBureaucrat* newSupervisor, int32_t newWidth, int32_t newHeight, int32_t hPlace,
                   int32_t vPlace, int16_t hSize, int16_t vSize) {
    CPanorama::Init(newEnclosure, newSupervisor, newWidth, newHeight, hPlace, vPlace, hSize, vSize);
    SetWantsClicks(true);
    SetCanBeGopher(false);  // each click makes it the gopher
    SetViewSize(width, height);
}

// Of a view that is larger than its window the upper middle comes first, where heads are.
void TUIPane::SetViewSize(int32_t wantedWidth, int32_t wantedHeight) {
    constexpr int32_t kLargest = 2048;  // but for screens that are larger
    SetBounds(
        {0, 0, std::max(height, std::min(wantedHeight, kLargest)), std::max(width, std::min(wantedWidth, kLargest))});
    ScrollTo({0, (ViewWidth() - width) / 2}, true);
}

void TUIPane::ResizeFrame(const LongRect& delta) {
    const LongRect kept = ViewWidth() > width || ViewHeight() > height ? bounds : LongRect{};
    CPanorama::ResizeFrame(delta);
    SetBounds({0, 0, std::max(height, kept.bottom), std::max(width, kept.right)});
}

Rect TUIPane::PlaceOf(const CGWorldBuffer& picture) const {
    const double scale =
        std::min({1.0, double(ViewWidth()) / picture.Width(), double(ViewHeight()) / picture.Height()});
    const int across = int(std::lround(picture.Width() * scale)), down = int(std::lround(picture.Height() * scale));
    const int left = (ViewWidth() - across) / 2, top = (ViewHeight() - down) / 2;
    return {int16_t(top), int16_t(left), int16_t(top + down), int16_t(left + across)};
}

void TUIScrollPane::ShowBars(bool on) {
    for (CScrollBar* bar : {horizontal, vertical}) on ? bar->Show() : bar->Hide();
    InstallPanorama(Panorama());
}

TUIDoc* TUIPane::Document() const {
    return dynamic_cast<TUIDoc*>(supervisor);
}

bool TUIPane::IsNearPoint(Point previous, Point now) const {
    constexpr int kNear = 5;
    return std::abs(previous.h - now.h) < kNear && std::abs(previous.v - now.v) < kNear;
}

// ---- Drawing ----

void TUIPane::Draw(const Rect& area) {
    TUIDoc* document = Document();
    if (!document || gOpeningDocument) return;
    NameForScripts(*this);
    CGWorldBuffer* picture = document->drawingBuffer;
    const bool fills = picture->Width() == ViewWidth() && picture->Height() == ViewHeight();
    if ((fills && hasPicture) || (document->renderShown && !document->antialiasedShown)) {
        const RGBColor black = {}, white = {0xFFFF, 0xFFFF, 0xFFFF};
        PenNormal();
        RGBForeColor(&black);
        RGBBackColor(&white);
        fills ? picture->CopyToPort(area, area) : picture->CopyToPort(picture->GetBounds(), PlaceOf(*picture));
        if (!document->renderShown) DrawHandles();
        PaintOverlay();
    } else {
        hasPicture = true;
        document->DoCommand(cmdRedraw);
    }
}

void TUIPane::DrawHandles() {
    if (gJointEditor) gJointEditor->DrawZones();
    if (const TUICurveProp* curve = CurrentCurve()) curve->DrawHandles();
}

bool TUIPane::IsHighlightRedraw() {
    if (!highlightRedraw) hoverActor = nullptr;
    return highlightRedraw;
}

void TUIPane::DrawHover() {
    actor* object = hoverActor;
    if (!gPreferences.hiliteBodyPart || !object || object == gCurrentActor || gAnimationPlaying || gCustomRendered ||
        !object->geometry)
        return;
    {
        const Restoring overlay(gOverlayDraw, true);
        object->SetChangedForDisplay(true);
        object->Draw(gViewMatrix);
    }
    object->SetChangedForDisplay(true);
}

void TUIPane::DrawFigureRing() {
    constexpr uint32_t kHovered = 0xE6E6E6, kChosen = host::look::Pixel(host::look::kAccentLine);
    const TUIDoc& document = *Document();
    const actor* body = BodyOf(document);
    if (!gInterfaceManager || !body || (hoverActor != body && gCurrentActor != body)) return;
    const TVLPixelMap* picture = document.drawingBuffer->LockPixelMap();
    const std::optional<FigureRing> ring = FindFigureRing(document.currentFigure);
    if (ring && picture) ring->Draw(*picture, hoverActor == body ? kHovered : kChosen);
}

void TUIPane::PaintOverlay() {
    if (Overlay()) Overlay()->Paint();
}

void TUIPane::ShowHover(actor* object) {
    if (object == hoverActor) return;
    hoverActor = object;
    if (Document()->renderShown) return;  // a finished picture has no outlines, and would be gone
    const Restoring hover(highlightRedraw, true);
    Document()->DoCommand(cmdRedraw);
}

void TUIPane::EndHover() {
    hoverPlace = {-1, -1};
    ShowHover(nullptr);
}

void TUIPane::EndHoverOutside(const InterfaceEvent& pointer) {
    const Rect frame = ToRect(GetFrame());
    const bool isReached = pointer.window == Document()->Window() && !gDesktop->FrontWindowIsModal();
    if (isReached && PtInRect(ToPoint(WindowToFrame(pointer.where)), &frame)) return;
    if (Overlay()) Overlay()->TrackHover(nullptr);
    EndHover();
}

// Shows what a click there does. True: it takes the part under the pointer.
bool TUIPane::ShowCursorAt(Point where) {
    if (Overlay() && Overlay()->TrackHover(&where)) return InitCursor(), false;
    if (gJointEditor && gJointEditor->CursorZones(where)) return false;
    if (const TUICurveProp* curve = CurrentCurve(); curve && curve->HandleCursor(where)) return false;
    if (IsKeyHeld(kKeyOption)) {
        if (HasPerspective(*Document())) ShowToolCursor(kOrbitCursor);
        return false;
    }
    if (IsKeyHeld(kKeySpace)) return ShowToolCursor(kMoveCursor), false;
    ShowToolCursor(CursorOfTool());

    const bool keepsActor = IsKeyHeld(kKeyShift) && gCurrentTool != kScaleTool;
    return gCurrentTool != kColourTool && gCurrentTool != kGroupTool &&
           (gCurrentMode == kActorMode || gInterfaceManager) && !keepsActor;
}

void TUIPane::AdjustCursor(Point where, Region**) {
    TUIDoc* document = Document();
    if (!document || document->animController->IsPlaying()) return;
    const bool takesPart = ShowCursorAt(where);
    if (document->viewRenderBusy || document->renderShown || gDesktop->FrontWindowIsModal()) return;
    if (!takesPart) return EndHover();
    if (where == hoverPlace) return;
    hoverPlace = where;
    ShowHover(PickActor(where, gInterfaceManager));
}

// ---- Clicks ----

actor* TUIPane::PickActor(Point where, bool allowRing) {
    TUIDoc* document = Document();
    actor* found = nullptr;
    if (document->PickActor(where, &found, false) && !found->HasBaseName("GROUND"))
        return found == BodyOf(*document) && !allowRing ? nullptr : found;
    const std::optional<FigureRing> ring = allowRing ? FindFigureRing(document->currentFigure) : std::nullopt;
    return ring && ring->IsAt(where) ? BodyOf(*document) : found;
}

void TUIPane::TrackMouse(CMouseTask* task, Point start, const Rect& pin) {
    if (!warpDrag) return CPanorama::TrackMouse(task, start, pin);
    const Point middle = {ToShort(Height() / 2), ToShort(Width() / 2)};
    const Rect window = Window()->GetBounds();
    Rect inside = (*GetGrayRgn())->rgnBBox;
    InsetRect(&inside, 2, 2);
    OffsetRect(&inside, ToShort(-window.left), ToShort(-window.top));

    bool cameBack = false;
    Point previous = start;
    MouseFollower follower([&](Point now) {
        const bool isAtEdge = !PtInRect(now, &inside);
        // Not every desktop lets a program move the pointer: then it is still at the edge, and has not moved that far.
        Point reached = ToPoint(ToLong(middle) + ToLong(now) - ToLong(std::exchange(previous, isAtEdge ? start : now)));
        if (!std::exchange(cameBack, isAtEdge) || !isAtEdge) task->KeepTracking(reached, middle, middle);
        if (isAtEdge) host::SetCursorPos(start.h + window.left, start.v + window.top);
    });
    task->BeginTracking(middle);
    CPanorama::TrackMouse(&follower, start, pin);
    task->EndTracking(middle, middle, middle);
}

void TUIPane::TrackCurrentCamera(CMouseTask* task, Point start) {
    TUIDoc* document = Document();
    if (!document->currentCamera) return;
    document->DoCommand(cmdBeginCameraDrag);
    TrackMouse(Holding(*document->currentCamera, task), start, kAnywhere);
    document->DoCommand(cmdEndCameraDrag);
    document->DoCommand(cmdRedraw);
}

void TUIPane::ToggleDynamicsLock(Point where) {
    TUIDoc* document = Document();
    actor* clicked = nullptr;
    gClicks = 1;
    if (!document->PickActor(where, &clicked, true)) return;
    actor* const part = PartUnder(clicked);
    const actor* chief = part->parent;
    const bool isDriven = part->linkOfChain && part->linkOfChain->IsOn();
    const bool holdsFigure = part->figure && chief && chief == part->figure->root && chief != part->inkyParent;
    const bool isFixed = isDriven || holdsFigure, wasLocked = part->dynamicsLock;
    if (isFixed) SysBeep(3);
    document->BeginUndoStep();
    if (clicked != part) clicked->dynamicsLock = false;  // older versions have locked the sleeve, not the arm
    part->dynamicsLock = isFixed ? !isDriven : !wasLocked;
    if (part->dynamicsLock != wasLocked) document->DoCommand(cmdSceneChanged);
    document->DoCommand(cmdRedraw);
}

// Whatever the mode was: it becomes that of the object. A prop is kept when it is dragged from the figure's ring.
void TUIPane::FollowClickedObject(Point where) {
    TUIDoc* document = Document();
    actor* const found = PickActor(where, true);
    const bool isBody = found == BodyOf(*document), keepsProp = gCurrentActor && gCurrentActor->IsKindOf(kAnyProp);
    if (!found || (isBody && keepsProp)) return;
    isBody ? document->SelectActor(found) : void(document->PickActorAt(where, Tools::Follow));
}

void TUIPane::DragWithTool(Point where, bool changeMode) {
    TUIDoc* document = Document();
    if (changeMode && gInterfaceManager && gInterfaceManager->Settings().overlayShown) {
        FollowClickedObject(where);
    } else if (changeMode && gCurrentMode == kBodyMode) {
        const actor* const hit = PickActor(where, true);
        const figure* const person = hit && hit->figure ? hit->figure : document->currentFigure.Get();
        if (person && person->root) document->SelectActor(person->root, Tools::Stay);
    } else if (changeMode && gCurrentMode == kActorMode) {
        document->PickActorAt(where, Tools::Stay);
    }
    if (!gCurrentActor) return;

    if (IsHairOnHead(*gCurrentActor) && gCurrentTool != kScaleTool && gCurrentTool != kTaperTool)
        document->SelectActor(gCurrentActor->parent, Tools::Stay);

    actor& held = *ForWhom(*document, Whom::Wearer).Element();
    if (CMouseTask* task = TaskFor(held)) TrackMouse(Holding(held, task), where, kAnywhere);

    if (gCurrentActor != gClickStartActor) document->DoCommand(cmdRedraw);
}

// A drag that begins on a tool takes the whole figure along; a click leads back to its parts.
void TUIPane::DragFromOverlay(Point where, bool changeMode) {
    ShowToolCursor(CursorOfTool());
    const bool drags = BecomesDrag(where);
    if (changeMode) gModes->SetMode(drags ? kBodyMode : kActorMode);
    if (drags && (!changeMode || gCurrentMode == kBodyMode)) DragWithTool(where, false);
}

bool TUIPane::ClickHandles(Point where, int16_t modifiers, uint32_t when) {
    if (gJointEditor) {
        const Restoring editing(Document()->jointEditClick, true);
        if (gJointEditor->ClickZones(this, where, modifiers, when)) return true;
    }
    TUICurveProp* curve = CurrentCurve();
    return curve && curve->ClickHandles(this, where);
}

void TUIPane::DoClick(Point where, int16_t modifiers, uint32_t when) {
    TUIDoc* document = Document();
    if (!document) return;
    hoverActor = nullptr;
    gClickStartActor = gCurrentActor;
    BecomeGopher(true);

    using enum CToolOverlay::Click;
    const CToolOverlay::Click onOverlay = Overlay() ? Overlay()->DoClick(where, modifiers) : Beside;
    if (onOverlay == Beside && ClickHandles(where, modifiers, when)) return;
    if (onOverlay == ToolChosen) DragFromOverlay(where, !(modifiers & shiftKey));
    if (onOverlay != Beside) return;
    if (IsKeyHeld(kKeyOption)) {
        if (HasPerspective(*document)) TrackCurrentCamera(RotateTask(), where);
        return;
    }
    if (IsKeyHeld(kKeySpace)) {
        ResetTranslateAxes();
        return TrackCurrentCamera(TranslateTask(), where);
    }
    if (gClicks >= 2 && !BecomesDrag(where)) {
        gClicks = 0;
        return document->DoCommand(cmdProperties);
    }
    if (gCurrentTool == kColourTool || gCurrentTool == kGroupTool) {
        EventRecord event;
        event.modifiers = uint16_t(modifiers);
        event.when = when;
        gCurrentTool == kColourTool ? document->PickMaterialColor(event, where) : document->GroupPickRect(event, where);
        return;
    }
    if (gCurrentMode == kLockMode || gCurrentTool == kLockTool) return ToggleDynamicsLock(where);
    DragWithTool(where, !(modifiers & shiftKey) || gCurrentTool == kScaleTool);
}
