#include "tavex/app/view/handle_track_tasks.h"

#include "classlib/application.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/object_factory.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/scene_listener.h"

namespace {

constexpr Rect kAnywhere = {-10000, -10000, 10000, 10000};

// The frame of these drags: the view follows in a hurry, and the document gets the task when something was moved.
class HandleTask : public CMouseTask {
  public:
    void BeginTracking(Point) override {
        wasDragging = gAnimationPlaying;
        gAnimationPlaying = true;
    }
    void KeepTracking(Point& current, Point previous, Point) override {
        if (current != previous && Drag(current, previous)) moved = true;
    }
    void EndTracking(Point, Point, Point) override { gAnimationPlaying = wasDragging; }

    bool moved = false;

  protected:
    virtual bool Drag(Point& current, Point previous) = 0;  // false: nothing has changed

  private:
    bool wasDragging = false;
};

void Redraw(actor& object) {
    object.RefreshAfterPose();
    object.scene->Notify(cmdRedraw);
}

void Track(TUIPane& pane, std::unique_ptr<HandleTask> task, actor& object, Point where) {
    CUniverse& scene = *object.scene;
    pane.TrackMouse(task.get(), where, kAnywhere);
    if (!task->moved) return;
    scene.Notify(cmdSceneChanged);
    if (auto* document = dynamic_cast<TUIDoc*>(&scene)) document->NotifyTask(task.release());
    scene.Notify(cmdRedraw);
}

// ---- Zones ----

class ZoneHandleTask : public HandleTask {
  public:
    ZoneHandleTask(CZoneChannel& channel, ZoneHandles& handles, int handle)
        : channel(&channel), handles(&handles), handle(handle), settings(handles.GetSettings()) {
        actor& part = *channel.owner;
        if (dynamic_cast<TUICenterChannel*>(&channel)) centred = &part;
        if (const camera* eye = part.scene->currentCamera)
            depth = const_cast<camera*>(eye)->Depth(MatrixTransformPoint(part.origin, part.displayMatrix));
    }

    bool IsTypedInto(const CCollaborator* other, const CZoneChannel& of) const {
        return other && typedInto == other && channel.Get() == &of && !undone;
    }

    void Undo() override {
        if (channel) return Exchange(*handles, *channel->owner);
        if (!centred) return;
        TUICenterChannel center(kJointPreviewWithHandles);  // the joint editor has moved on with its own
        center.Setup(nullptr, "center", 0, 0, centred.Get(), 0);
        Exchange(center, *centred);
    }

    const CCollaborator* typedInto = nullptr;

  private:
    void Exchange(ZoneHandles& changed, actor& object) {
        const HandleSettings present = changed.GetSettings();
        changed.SetSettings(settings);
        settings = present;
        Redraw(object);
    }

    bool Drag(Point& current, Point previous) override {
        camera* eye = channel ? channel->owner->scene->currentCamera.Get() : nullptr;
        if (!eye) return false;
        handles->MoveHandle(handle, eye->Unproject(previous.h, previous.v, depth),
                            eye->Unproject(current.h, current.v, depth));
        Redraw(*channel->owner);
        return true;
    }

    ObjectRef<CZoneChannel> channel;
    ObjectRef<actor> centred;  // whose beginning and end it changes, if it does
    ZoneHandles* handles;      // of the channel
    int handle;
    HandleSettings settings;
    float depth = 1;
};

// ---- Curves ----

class TUICurveCtlTrackTask : public HandleTask {
  public:
    TUICurveCtlTrackTask(TUICurveProp& curve, int index, std::vector<Vector3d> before)
        : curve(&curve), index(index), points(std::move(before)) {
        moved = points.size() != curve.ControlPoints().size();
    }

    void Undo() override {
        if (!curve) return;
        std::vector<Vector3d> present = curve->ControlPoints();
        curve->SetControlPoints(std::move(points));
        points = std::move(present);
    }

  private:
    // Over the ground: the point keeps its height. Where the mouse leaves the ground it stays.
    bool Drag(Point& current, Point previous) override {
        camera* eye = curve ? curve->scene->currentCamera.Get() : nullptr;
        Vector3 from, to;
        if (!eye || !eye->PickGroundPoint(previous.h, previous.v, &from)) return false;
        if (!eye->PickGroundPoint(current.h, current.v, &to)) {
            current = previous;
            return false;
        }
        const Vector3 motion = MatrixTransformDirection(to - from, curve->inverseDisplayMatrix);
        std::vector<Vector3d> changed = curve->ControlPoints();
        changed[index].x += motion.x;
        changed[index].z += motion.z;
        curve->SetControlPoints(std::move(changed));
        return true;
    }

    ObjectRef<TUICurveProp> curve;
    int index;
    std::vector<Vector3d> points;
};

}  // namespace

int ZoneHandleAt(const ZoneHandles& handles, Point where) {
    constexpr float kReach = 4;
    const std::vector<Vector3> places = handles.HandlePlaces();
    for (size_t i = 0; i < places.size(); ++i) {
        const Vector3 pixel = MatrixTransformPoint(places[i], gViewMatrix);
        if (std::abs(pixel.x - where.h) <= kReach && std::abs(pixel.y - where.v) <= kReach) return int(i);
    }
    return -1;
}

void DragZoneHandle(TUIPane& pane, CZoneChannel& channel, ZoneHandles& handles, int handle, Point where) {
    Track(pane, std::make_unique<ZoneHandleTask>(channel, handles, handle), *channel.owner, where);
}

void ChangeSettings(CZoneChannel& channel, ZoneHandles& handles, const HandleSettings& settings,
                    const CCollaborator* field) {
    auto* const last = dynamic_cast<ZoneHandleTask*>(gApplication->LastTask());
    const bool isTypedOn = last && last->IsTypedInto(field, channel);
    auto task = std::make_unique<ZoneHandleTask>(channel, handles, 0);
    task->typedInto = field;
    const HandleSettings before = handles.GetSettings();
    handles.SetSettings(settings);
    if (handles.GetSettings() == before) return;
    CUniverse& scene = *channel.owner->scene;
    scene.Notify(cmdSceneChanged);
    auto* document = dynamic_cast<TUIDoc*>(&scene);
    if (document) document->NotifyTask(isTypedOn ? last : task.release());
    Redraw(*channel.owner);
}

void DragControlPoint(TUIPane& pane, TUICurveProp& curve, int index, Point where, std::vector<Vector3d> before) {
    Track(pane, std::make_unique<TUICurveCtlTrackTask>(curve, index, std::move(before)), curve, where);
}

void KeepForUndo(TUICurveProp& curve, std::vector<Vector3d> before) {
    curve.scene->Notify(cmdSceneChanged);
    if (auto* document = dynamic_cast<TUIDoc*>(curve.scene))
        document->NotifyTask(new TUICurveCtlTrackTask(curve, 0, std::move(before)));
}
