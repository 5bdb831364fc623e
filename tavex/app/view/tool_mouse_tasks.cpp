#include "tavex/app/view/tool_mouse_tasks.h"

#include <optional>

#include "classlib/application.h"
#include "macshim/quickdraw/cursors.h"
#include "macshim/toolbox.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/view/figure_ring.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/channels/given_values.h"
#include "tavex/scene/dragging/pointer_drag.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/universe/universe.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/support/command_numbers.h"

DragAxes gTranslateAxes = {true, true, false}, gRotateAxes;
ToolSensitivities gToolSensitivities;

void ResetTranslateAxes() {
    gTranslateAxes = {true, true, false};
}
void ResetRotateAxes() {
    gRotateAxes = {};
}

void ShowToolCursor(int16_t id) {
    if (Cursor** cursor = GetCursor(id)) SetCursor(*cursor);
}

namespace {

// The view's camera, what lies under the mouse at one depth, and the way towards the viewer.
class DragPlane {
  public:
    bool Begin(CUniverse& scene, const Vector3& held) {
        constexpr float kNearest = 0.05f;  // what is beside the eye can still be brought before it
        view = scene.currentCamera;
        if (!view) return false;
        depth = std::max(view->Depth(held), kNearest);
        return true;
    }
    bool Begin(actor& part, PointerDrag& drag) {
        view = part.scene->currentCamera;
        if (view) drag.Begin(part, TowardsViewer(), Eye());
        return view && Begin(*part.scene, drag.Start());
    }
    Vector3 At(Point p) const { return view->Unproject(p.h, p.v, depth); }
    Vector3 Way(Point from, Point to) const { return At(to) - At(from); }
    std::optional<Vector3> Eye() const {
        return view->FocalFactor() == 0 ? std::nullopt : std::optional(view->EyePoint());
    }
    Vector3 TowardsViewer() const { return MatrixTransformDirection({0, 0, 1}, view->WorldMatrix()); }
    float PixelSize() const { return view->pixelSize; }

    ObjectRef<camera> view;

  private:
    float depth = 1;
};

Point Constrained(Point current, Point previous) {
    const int h = std::abs(current.h - previous.h), v = std::abs(current.v - previous.v);
    return h >= v ? Point{previous.v, current.h} : Point{current.v, previous.h};
}

// Move in and out in place of the picture's plane: tool 16, and the other tool with Command.
bool DragsInDepth() {
    const auto* document = dynamic_cast<const TUIDoc*>(gCurrentScene);
    if (document && document->mainView && document->mainView->warpDrag) return false;  // a pad has its own axes
    return (gCurrentTool == kTranslateInOutTool) != IsKeyHeld(kKeyCommand) &&
           (gCurrentTool == kTranslateInOutTool || gCurrentTool == kTranslateTool);
}

// The frame of every drag: its first step makes it undoable and gives the actor its keys, and the view follows each
// step. A press without motion changes nothing.
class ToolTask : public CMouseTask {
  public:
    void BeginTracking(Point start) override {
        moved = false;
        target = held ? held.Get() : gCurrentActor.Get();
        held = nullptr;
        isDragging = target && target->scene && Begin(start);
        if (!isDragging) {
            target = nullptr;
            return;
        }
        wasDragging = gAnimationPlaying;
        gAnimationPlaying = DrawsFast();
        target->scene->onlyViewMoves = IsCamera();
    }

    void KeepTracking(Point& current, Point previous, Point start) override {
        if (!target || current == previous) return;
        if (!moved) {
            if (auto* document = dynamic_cast<TUIDoc*>(target->scene)) document->BeginUndoStep();
            target->KeyThroughController();
            target->scene->Notify(cmdSceneChanged);
        }
        Drag(current, previous, start);
        moved = true;
        if (!target) return;
        target->RefreshAfterPose();
        target->scene->SolveChains();
        target->scene->Notify(cmdRedraw);
        if (gModes) gModes->RefreshDialValues();
    }

    void EndTracking(Point, Point, Point) override {
        if (!isDragging) return;
        isDragging = false;
        gAnimationPlaying = wasDragging;
        if (target) target->scene->onlyViewMoves = false;
        if (target && moved) Finish();
        target = nullptr;
    }

    ObjectRef<actor> held;  // by the next drag, in place of the current actor

  protected:
    virtual bool Begin(Point start) = 0;  // false: the target has nothing to drag
    virtual void Drag(Point current, Point previous, Point start) = 0;
    virtual bool DrawsFast() const { return true; }
    virtual void Finish() {
        target->RefreshAfterPose();
        const bool standsAlone =
            target->IsKindOf(kCameraType) || target->IsKindOf(kLightType) || target->IsKindOf(kAnyProp);
        target->scene->Notify(standsAlone ? cmdObjectMoved : cmdBodyPartMoved);
        target->scene->Notify(cmdRedraw);
    }

    bool IsCamera() const { return target->IsKindOf(kCameraType); }
    Vector3 Joint() const { return MatrixTransformPoint(target->GetOrigin(), target->displayMatrix); }

    ObjectRef<actor> target;
    bool moved = false;

  private:
    bool isDragging = false;
    bool wasDragging = false;  // some other drag, or an animation plays
};

// Adds to a channel, if there is one.
void Add(CChannel* channel, float change) {
    if (channel && change != 0) GiveValue(*channel, GivenValue(*channel) + change);
}

// The tools share it: a drag goes on where the last one ended.
PointerDrag& PartDrag() {
    static PointerDrag drag;
    return drag;
}

class TUITranslateMouseTask : public ToolTask {
  protected:
    bool Begin(Point) override {
        constexpr const char* kDollyNames[] = {"dollyX", "dollyY", "dollyZ"};
        CUniverse& scene = *target->scene;
        if (!scene.currentCamera) return false;
        movesView = target == static_cast<actor*>(scene.currentCamera);
        for (int axis = 0; axis < 3; ++axis) {
            channels[axis] = movesView && target->parent ? target->FindChannelByName(kDollyNames[axis]) : nullptr;
            if (!channels[axis]) channels[axis] = target->FindChannelById(kTranslateXId + axis);
        }
        if (!channels[0] && !channels[1] && !channels[2]) return false;
        if (target->figure) target->figure->InitBalance(*target);
        takesLimb = target->typeCode == kBodyPartType && target->IsFreeMoving();
        if (takesLimb) return plane.Begin(*target, drag);
        return plane.Begin(scene, movesView ? MiddleOfView(scene) : Joint());
    }

    void Drag(Point current, Point previous, Point) override {
        if (IsKeyHeld(kKeyShift)) current = Constrained(current, previous);
        const bool inDepth = DragsInDepth();
        const DragAxes axes = inDepth ? DragAxes{false, false, true} : gTranslateAxes;
        ShowToolCursor(inDepth ? kInOutCursor : kMoveCursor);

        Vector3 way = {};
        if (axes.x || axes.y) {
            const Point to = {axes.y ? current.v : previous.v, axes.x ? current.h : previous.h};
            way = plane.Way(previous, to);
        }
        if (axes.z) {
            const int pixels = axes.y ? current.h - previous.h : current.v - previous.v;
            const float depth = float(pixels) * gToolSensitivities.translate * plane.PixelSize();
            way += plane.TowardsViewer() * depth;
            if (movesView) EaseCamera(-depth);
        }
        if (movesView) way = -way;  // the scene follows the mouse, so its camera goes the other way

        if (takesLimb) {
            drag.Follow(way, axes.z ? Vector3{} : plane.TowardsViewer(), plane.Eye());
        } else {
            Matrix4 fromWorld;
            if (const auto* view = dynamic_cast<const camera*>(target.Get()))
                fromWorld = view->parentFrame;
            else
                MatrixInvert(target->ParentFrame(), fromWorld);
            way = target->TranslationFor(MatrixTransformDirection(way, fromWorld));
            for (int axis = 0; axis < 3; ++axis) Add(channels[axis], way[axis]);
        }
        if (target->figure) {
            target->RefreshAfterPose();
            target->figure->Balance(*target);
        }
    }

  private:
    // It grows as it backs away. By the same measure both ways, so that a drag there and back about undoes it.
    void EaseCamera(float back) const {
        constexpr float kEase = 0.1f, kLeast = 0.05f;
        CChannel* scale = target->FindChannelById(kScaleId);
        if (!scale || back == 0) return;
        const float change = std::copysign(kEase * std::sqrt(std::abs(back)), back);
        static_cast<camera*>(target.Get())->Zoom(std::max(scale->GetValue() + change, kLeast));
    }

    // What the camera is moved against: the figure that it shows.
    static Vector3 MiddleOfView(const CUniverse& scene) {
        const figure* const shown = WearerOf(scene.currentFigure);
        const actor* middle = shown ? shown->PartNamed("chest") : nullptr;
        return middle ? MatrixTransformPoint(middle->GetOrigin(), middle->displayMatrix) : Vector3{0, 0.375f, 0};
    }

    ObjectRef<CChannel> channels[3];
    DragPlane plane;
    bool movesView = false;
    PointerDrag& drag = PartDrag();
    bool takesLimb = false;  // the target is where an IK chain leads
};

class TUIRotateMouseTask : public ToolTask {
  protected:
    bool Begin(Point) override {
        if (IsCamera() && !target->RotationOrder().AreComplete()) return false;
        return plane.Begin(*target->scene, Joint());
    }

    void Drag(Point current, Point previous, Point) override {
        if (IsCamera()) {
            DragCamera(current, previous);
        } else if (target->HasBaseName("BODY") || target->IsKindOf(kLightType)) {
            DragAsBall(current, previous);
        } else {
            const Vector3 way = plane.Way(previous, current) * gToolSensitivities.rotate;
            const int largest = std::max(std::abs(current.h - previous.h), std::abs(current.v - previous.v));
            target->Bend(way.x, way.y, way.z, 0.5f * float(largest));
        }
    }

  private:
    void DragCamera(Point current, Point previous) {
        const DragAxes& axes = gRotateAxes;
        if (axes.x && axes.y && axes.z) {
            static_cast<camera*>(target.Get())
                ->Trackball({float(previous.h), float(previous.v), 0}, {float(current.h), float(current.v), 0});
            return;
        }
        if (IsKeyHeld(kKeyShift)) current = Constrained(current, previous);
        const RotationChannels turns = target->RotationOrder();
        const float scale = turns.channels[0]->GetTrackingScale();
        const float across = float(current.h - previous.h) * scale, down = float(current.v - previous.v) * scale;
        if (axes.x) Add(turns.channels[0], -across);
        if (axes.y) Add(turns.channels[1], -down);
        if (axes.z) Add(turns.channels[2], axes.x || axes.y ? down : -0.5f * down);
    }

    // As if it hung in a ball of glass.
    void DragAsBall(Point current, Point previous) {
        ViewRect view;
        target->scene->GetViewRect(&view);
        Matrix4 turn;
        MatrixTrackballRotation({float(previous.h), float(previous.v), 0}, {float(current.h), float(current.v), 0},
                                float(view.Width()), float(view.Height()), turn);
        turn = AffineProduct(AffineProduct(plane.view->InverseWorldMatrix(), turn), plane.view->WorldMatrix());
        auto* lamp = target->IsKindOf(kLightType) ? static_cast<light*>(target.Get()) : nullptr;
        if (lamp && lamp->lightType == kInfiniteLight) {
            lamp->SetDirection(MatrixTransformDirection(lamp->GetDirection(false), turn), false);
        } else {
            target->TurnInWorld(turn, false);
        }
    }

    DragPlane plane;
};

constexpr float kScalePerPixel = 0.0025f, kLeastScale = 0.0025f, kScaleBelowLeast = 0.001f;

class TUIScaleMouseTask : public ToolTask {
  protected:
    bool Begin(Point start) override {
        for (int i = 0; i < 4; ++i) {
            constexpr int kIds[] = {kScaleXId, kScaleYId, kScaleZId, kScaleId};
            channels[i] = target->FindChannelById(kIds[i]);
            if (channels[i]) startValues[i] = GivenValue(*channels[i]);
        }
        FindAxesOnScreen(start);
        return channels[3] || (channels[0] && channels[1] && channels[2]);
    }

    void Drag(Point current, Point, Point start) override {
        const float perPixel = gToolSensitivities.scale * 10 * kScalePerPixel;
        if (channels[3] && (IsCamera() || IsKeyHeld(kKeyShift) || !channels[0])) {
            const float value = std::max(startValues[3] + float(current.h - start.h) * perPixel, kLeastScale);
            IsCamera() ? static_cast<camera*>(target.Get())->Zoom(value) : GiveValue(*channels[3], value);
            return;
        }
        for (int axis = 0; axis < 3; ++axis) {
            if (!channels[axis]) continue;
            const float value = startValues[axis] + Outwards(axes[axis], current) * perPixel;
            GiveValue(*channels[axis], value < kLeastScale ? kScaleBelowLeast : value);
        }
    }

  private:
    struct ScreenAxis {
        Vector3 way = {};  // hardly any when it points at the viewer
        float taken = 0;   // where along it the part is held, in pixels from the middle
        float aboutMiddle = 0;
    };

    // Away from the middle of the part makes it larger, towards it and beyond smaller. Who holds the middle can only
    // pull away from it.
    float Outwards(const ScreenAxis& axis, Point pointer) const {
        const float place = Dot(axis.way, FromMiddle(pointer)), taken = std::abs(axis.taken);
        return (taken < axis.aboutMiddle ? std::abs(place) : std::copysign(1.0f, axis.taken) * place) - taken;
    }
    Vector3 FromMiddle(Point pointer) const { return Vector3{float(pointer.h), float(pointer.v), 0} - middle; }

    static Vector3 OnScreen(const Vector3& point) {
        const Vector3 pixel = MatrixTransformPoint(point, gViewMatrix);
        return {pixel.x, pixel.y, 0};
    }

    // A whole figure has no shape of its own: its middle is that of its ring.
    void FindAxesOnScreen(Point start) {
        constexpr float kAboutMiddle = 0.25f;  // of the way to the end
        const bool hasShape = target->geometry;
        const Vector3 centre = hasShape ? MatrixTransformPoint(target->geometryCentre, target->displayMatrix) : Joint();
        const bool isFigure = target->figure && target == target->figure->root;
        const std::optional<FigureRing> ring = isFigure ? FindFigureRing(target->figure) : std::nullopt;
        middle = ring ? Vector3{ring->x, ring->y, 0} : OnScreen(centre);

        float longest = 0;
        for (int axis = 0; axis < 3; ++axis) {
            Vector3 half = {};
            half[axis] = hasShape ? (target->boundsMax[axis] - target->boundsMin[axis]) / 2 : 0.1f;
            const Vector3 toEnd = MatrixTransformDirection(half, target->displayMatrix);
            const Vector3 pixels = OnScreen(centre + toEnd) - OnScreen(centre);
            const Vector3 way = pixels * (1 / Length(toEnd));
            axes[axis] = {way, Dot(way, FromMiddle(start)), hasShape ? kAboutMiddle * Dot(way, pixels) : 0};
            longest = std::max(longest, Length(way));
        }
        for (ScreenAxis& axis : axes)
            if (longest > 0) axis = {axis.way * (1 / longest), axis.taken / longest, axis.aboutMiddle / longest};
    }

    ObjectRef<CChannel> channels[4];
    float startValues[4] = {};
    ScreenAxis axes[3];
    Vector3 middle = {};  // on the screen
};

class TUITaperMouseTask : public ToolTask {
  protected:
    bool Begin(Point) override {
        channel = IsCamera() ? target->FindChannelById(kFocalId) : target->FindChannelByName("taper");
        if (!channel) channel = target->FindChannelById(kTaperXId + target->RotationOrder().order[0]);
        if (channel) startValue = GivenValue(*channel);
        return channel;
    }
    void Drag(Point current, Point previous, Point start) override {
        if (IsCamera()) {
            Add(channel, float(current.h - previous.h) * gToolSensitivities.taper);
        } else {
            GiveValue(*channel, startValue + float(current.h - start.h) * gToolSensitivities.taper);
        }
    }

  private:
    ObjectRef<CChannel> channel;
    float startValue = 0;
};

class TUITwistMouseTask : public ToolTask {
  protected:
    bool Begin(Point) override {
        channel = target->RotationOrder().channels[IsCamera() ? AxisOfSight() : target->RotationOrder().order[0]];
        if (channel) startValue = GivenValue(*channel);
        return channel;
    }
    void Drag(Point current, Point, Point start) override {
        GiveValue(*channel, startValue + float(current.h - start.h) * gToolSensitivities.twist);
    }

  private:
    // Which of the camera's rotations turns about its line of sight depends on their order.
    int AxisOfSight() const {
        const Vector3 sight = Normalized(MatrixTransformDirection({0, 0, 1}, target->GetWorldMatrix()));
        const std::array<Vector3, 3> axes = target->RotationAxes();
        const auto isFarther = [&](const Vector3& a, const Vector3& b) {
            return std::abs(Dot(a, sight)) < std::abs(Dot(b, sight));
        };
        return int(std::max_element(axes.begin(), axes.end(), isFarther) - axes.begin());
    }

    ObjectRef<CChannel> channel;
    float startValue = 0;
};

// The end of the part stays under the mouse, also when it comes back from where the part can't reach.
class TUIDynamicsMouseTask : public ToolTask {
  protected:
    bool Begin(Point) override {
        if (!plane.Begin(*target, drag)) return false;
        if (target->figure) target->figure->InitBalance(*target);
        return true;
    }

    void Drag(Point current, Point previous, Point) override {
        const bool inDepth = DragsInDepth();
        ShowToolCursor(inDepth ? kInOutCursor : kMoveCursor);
        Vector3 way = inDepth ? plane.TowardsViewer() * (float(current.v - previous.v) * plane.PixelSize())
                              : plane.Way(previous, current);
        drag.Follow(way * gToolSensitivities.dynamics, inDepth ? Vector3{} : plane.TowardsViewer(), plane.Eye());
        if (target->figure) target->figure->Balance(*target);
    }

    void Finish() override {
        target->scene->Notify(cmdEndPointDragged);
        target->scene->Notify(cmdBodyPartMoved);
    }

  private:
    DragPlane plane;
    PointerDrag& drag = PartDrag();
};

class TUIParmMouseTask : public ToolTask {
  protected:
    bool Begin(Point) override {
        channel = gModes ? gModes->CurrentDialChannel() : nullptr;
        if (!channel || !channel->owner) return false;
        target = channel->owner;
        startValue = GivenValue(*channel);
        channel->BeginTracking();
        return true;
    }
    void Drag(Point current, Point previous, Point start) override {
        if (!channel) return;  // some go when they have done their work
        const float scale = channel->GetTrackingScale();
        if (target->IsKindOf(kMatSphereType)) {
            Add(channel, float(current.h - previous.h) * scale);
        } else {
            GiveValue(*channel, startValue + float(current.h - start.h) * scale);
        }
    }
    // A morph can only be judged on the real shape.
    bool DrawsFast() const override {
        return channel->typeCode != kGeomChannel && channel->typeCode != kTargetGeomChannel;
    }
    void EndTracking(Point last, Point previous, Point start) override {
        if (target && channel) channel->EndTracking();
        ToolTask::EndTracking(last, previous, start);
        if (gModes) gModes->RefreshDialValues();
    }

  private:
    ObjectRef<CChannel> channel;
    float startValue = 0;
};

template <typename Task>
CMouseTask* Only() {
    static Task task;
    return &task;
}

}  // namespace

CMouseTask* TranslateTask() {
    return Only<TUITranslateMouseTask>();
}
CMouseTask* RotateTask() {
    return Only<TUIRotateMouseTask>();
}
CMouseTask* ScaleTask() {
    return Only<TUIScaleMouseTask>();
}
CMouseTask* TaperTask() {
    return Only<TUITaperMouseTask>();
}
CMouseTask* TwistTask() {
    return Only<TUITwistMouseTask>();
}
CMouseTask* DynamicsTask() {
    return Only<TUIDynamicsMouseTask>();
}
CMouseTask* ParameterTask() {
    return Only<TUIParmMouseTask>();
}

CMouseTask* Holding(actor& object, CMouseTask* task) {
    if (auto* tool = dynamic_cast<ToolTask*>(task)) tool->held = &object;
    return task;
}

CMouseTask* TaskOfTool(int tool) {
    switch (tool) {
        case kTranslateTool:
        case kTranslateInOutTool: return TranslateTask();
        case kRotateTool: return RotateTask();
        case kTwistTool: return TwistTask();
        case kScaleTool: return ScaleTask();
        case kTaperTool:
        case kFocalTool: return TaperTask();
        case kDynamicsTool: return DynamicsTask();
        default: return nullptr;
    }
}
