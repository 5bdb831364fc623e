#include "tavex/app/view/tool_mouse_tasks.h"

#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/testing/small_figure.h"

namespace {

class ToolTasks : public testing::Test {
  protected:
    ToolTasks() {
        CUniverse& scene = person.scene;
        eye = NewObject<camera>(kCameraType, &scene);
        eye->Init(2, 2);
        eye->CreateTransformChannels();
        scene.AddActor(eye, false);
        eye->FindChannelById(kTranslateYId)->SetValue(0.5f);
        scene.mainCamera = scene.currentCamera = eye;
        person.body->displayOn = false;  // nothing has to be drawn here
        scene.SetViewRect(0, 0, 400, 400);
        scene.UpdateAll();
        eye->RenderView();
    }

    Point OnScreen(const actor& part, const Vector3& point) const {
        const Vector3 pixel =
            MatrixTransformPoint(MatrixTransformPoint(point, part.displayMatrix), person.scene.viewMatrix);
        return {int16_t(std::lrint(pixel.y)), int16_t(std::lrint(pixel.x))};
    }

    void Drag(CMouseTask* task, actor* target, int h, int v, int steps = 10) {
        const Point joint = OnScreen(*target, target->GetOrigin());
        DragFrom({joint.v, int16_t(joint.h + 20)}, task, target, h, v, steps);
    }
    void DragFrom(Point start, CMouseTask* task, actor* target, int h, int v, int steps = 10) {
        Point previous = start;
        Holding(*target, task)->BeginTracking(start);
        for (int i = 1; i <= steps; ++i) {
            Point now = {int16_t(start.v + v * i / steps), int16_t(start.h + h * i / steps)};
            task->KeepTracking(now, previous, start);
            eye->RenderView();
            previous = now;
        }
        task->EndTracking(previous, previous, start);
    }

    static float Value(actor* object, int id) { return object->FindChannelById(id)->GetValue(); }

    SmallFigure person;
    camera* eye = nullptr;
};

TEST_F(ToolTasks, ChangeTheChannelsThatTheyAreFor) {
    const struct {
        const char* what;
        CMouseTask* task;
        const char* part;
        int h, v, channel;
        float from, to;
    } cases[] = {
        {"the hip follows the mouse to the right", TranslateTask(), "hip", 40, 0, kTranslateXId, 0.05f, 0.2f},
        {"and down", TranslateTask(), "hip", 0, 40, kTranslateYId, -0.2f, -0.05f},
        {"one degree of twist for each pixel", TwistTask(), "lForeArm", 30, 0, kRotateXId, 29.9f, 30.1f},
        {"upwards bends the left arm upwards", RotateTask(), "lShldr", 0, -40, kRotateZId, 10, 120},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        actor* part = person.Part(c.part);
        Drag(c.task, part, c.h, c.v);
        EXPECT_GE(Value(part, c.channel), c.from);
        EXPECT_LE(Value(part, c.channel), c.to);
        part->ResetTransformChannels(true);
        person.scene.UpdateAll();
    }
}

TEST_F(ToolTasks, KeepWhatIsMovedUnderTheMouseAtAnyZoom) {
    actor* part = person.Part("hip");
    for (const float zoom : {3.0f, 1.0f, 0.3f}) {
        eye->Zoom(zoom);
        person.scene.UpdateAll();
        eye->RenderView();
        const Point before = OnScreen(*part, part->GetOrigin());
        Drag(TranslateTask(), part, 40, 0);
        person.scene.UpdateAll();
        EXPECT_NEAR(OnScreen(*part, part->GetOrigin()).h - before.h, 40, 3) << zoom;
        part->ResetTransformChannels(true);
    }
}

TEST_F(ToolTasks, KeepTheEndOfALimbUnderTheMouseThroughAnyLens) {
    actor* hand = person.Part("lHand");
    eye->FindChannelById(kRotateYId)->SetValue(90);  // the arm points towards it
    for (const float millimetres : {eye->FindChannelById(kFocalId)->GetValue(), 0.0f}) {
        eye->FindChannelById(kFocalId)->SetValue(millimetres);
        person.scene.UpdateAll();
        eye->RenderView();
        const Point start = OnScreen(*hand, hand->endPoint);
        DragFrom(start, DynamicsTask(), hand, 80, -40);
        person.scene.UpdateAll();
        const Point end = OnScreen(*hand, hand->endPoint);
        EXPECT_NEAR(end.h - start.h, 80, 2) << millimetres;
        EXPECT_NEAR(end.v - start.v, -40, 2) << millimetres;
        for (const char* part : {"lHand", "lForeArm", "lShldr", "chest", "abdomen"})
            person.Part(part)->ResetTransformChannels(true);
    }
}

TEST_F(ToolTasks, ScaleByTheWayFromTheMiddleOfThePart) {
    const struct {
        float place;  // where it is taken, from -1 at its joint to 1 at its end
        int h;
        bool grows;
    } cases[] = {{0.8f, 20, true},   {0.8f, -60, false}, {-0.8f, -20, true},
                 {-0.8f, 60, false}, {0.1f, 20, true},   {0.1f, -20, true}};
    actor* part = person.Part("lForeArm");
    for (const auto& c : cases) {
        const Vector3 taken = (part->origin + part->endPoint + (part->endPoint - part->origin) * c.place) * 0.5f;
        DragFrom(OnScreen(*part, taken), ScaleTask(), part, c.h, 0);
        EXPECT_EQ(Value(part, kScaleXId) > 1.05f, c.grows) << c.place << " " << c.h;
        EXPECT_EQ(Value(part, kScaleXId) < 0.95f, !c.grows) << c.place << " " << c.h;
        part->ResetTransformChannels(true);
        person.scene.UpdateAll();
    }
}

TEST_F(ToolTasks, KeepScalesAboveNothing) {
    actor* part = person.Part("lForeArm");
    Drag(ScaleTask(), part, 3000, 0);
    EXPECT_FLOAT_EQ(Value(part, kScaleXId), 0.001f);
    Drag(ScaleTask(), eye, -3000, 0);
    EXPECT_FLOAT_EQ(Value(eye, kScaleId), 0.0025f);
}

TEST_F(ToolTasks, APressWithoutMotionChangesNothing) {
    actor* part = person.Part("lShldr");
    CChannel* channel = part->FindChannelById(kRotateXId);
    const int keys = channel->track->KeyCount();
    person.scene.animController->SetCurrentFrame(5, false, false);
    for (CMouseTask* task : {TranslateTask(), RotateTask(), TwistTask(), ScaleTask(), TaperTask()})
        Drag(task, part, 0, 0, 3);
    EXPECT_EQ(channel->track->KeyCount(), keys);
    Drag(TwistTask(), part, 10, 0);
    EXPECT_GT(channel->track->KeyCount(), keys) << "a drag makes keys";
    EXPECT_FALSE(gAnimationPlaying) << "nobody goes on drawing in a hurry";
}

TEST_F(ToolTasks, MoveTheCameraSoThatTheSceneFollowsTheMouse) {
    const Vector3 chest = {0, 0.7f, 0};
    person.Part("lFoot")->FindChannelById(kRotateZId)->SetValue(60);
    for (actor* followed : {person.Part("lFoot"), static_cast<actor*>(nullptr)}) {
        eye->Follow(followed);
        person.scene.UpdateAll();
        eye->RenderView();
        const Vector3 before = MatrixTransformPoint(chest, person.scene.viewMatrix);
        Drag(TranslateTask(), eye, 50, 0);
        const Vector3 after = MatrixTransformPoint(chest, person.scene.viewMatrix);
        EXPECT_NEAR(after.x - before.x, 50, 10);
        EXPECT_NEAR(after.y, before.y, 1) << (followed ? "with a turned foot" : "");
    }

    const float focal = Value(eye, kFocalId);
    Drag(TaperTask(), eye, 50, 0);
    EXPECT_NEAR(Value(eye, kFocalId), focal + 2, 0.01f) << "longer lens";

    const Restoring inDepth(gCurrentTool, int32_t(kTranslateInOutTool));
    Drag(TranslateTask(), eye, 0, -20);
    EXPECT_GT(Value(eye, kScaleId), 1.02f) << "it grows as it backs away";
    Drag(TranslateTask(), eye, 0, 20);
    EXPECT_NEAR(Value(eye, kScaleId), 1, 0.1f);
}

TEST_F(ToolTasks, MoveTheCameraByWhoWearsTheChosenClothes) {
    figure* const wearer = person.body;
    wearer->root->FindChannelById(kTranslateZId)->SetValue(-3);  // far behind the middle of the scene
    const auto move = [&] {
        person.scene.UpdateAll();
        eye->RenderView();
        const float before = Value(eye, kTranslateXId);
        Drag(TranslateTask(), eye, 50, 0);
        return Value(eye, kTranslateXId) - before;
    };
    const float way = move();
    person.AddFigure();
    for (std::string* name : {&person.Part("chest")->displayName, &person.Part("chest")->internalName}) *name = "belt";
    person.body->ConformTo(wearer);
    EXPECT_NEAR(move(), way, 0.01f * std::abs(way));
}

TEST_F(ToolTasks, TwistTheCameraAboutItsLineOfSight) {
    for (const AxisOrder order : {AxisOrder{2, 0, 1}, {1, 0, 2}}) {
        eye->SetRotationOrder(order);
        for (const float turn : {0.0f, 90.0f}) {
            for (const int id : {kRotateXId, kRotateYId, kRotateZId})
                eye->FindChannelById(id)->SetValue(id == kRotateYId ? turn : 0);
            eye->UpdateTransforms();
            const auto sight = [&] { return MatrixTransformDirection({0, 0, 1}, eye->WorldMatrix()); };
            const auto up = [&] { return MatrixTransformDirection({0, 1, 0}, eye->WorldMatrix()); };
            const Vector3 before = sight();
            Drag(TwistTask(), eye, 30, 0);
            EXPECT_LT(Length(sight() - before), 0.001f) << order[0] << turn;
            EXPECT_NEAR(up().y, std::cos(DegreesToRadians(30)), 0.001f) << order[0] << turn;
        }
    }
}

TEST_F(ToolTasks, SurviveTheDeathOfTheirActor) {
    actor* prop = person.NewActor("box", person.root, kPropType);
    person.scene.SelectActor(prop);
    CMouseTask* task = TranslateTask();
    task->BeginTracking({200, 200});
    delete prop;
    Point now = {210, 210};
    task->KeepTracking(now, {200, 200}, {200, 200});
    task->EndTracking(now, now, {200, 200});
    EXPECT_FALSE(gAnimationPlaying);
}

}  // namespace
