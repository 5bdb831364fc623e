#include "kelidra/engine/scene/scene.h"

#include "kelidra/engine/files/testing/caught_messages.h"
#include "kelidra/engine/scene/part_names.h"
#include "kelidra/outside/toolkit_3ds/database_3ds.h"
#include "platform/testing/temporary_folder.h"

namespace kelidra {
namespace {

using testing::ElementsAre;

struct Scene : testing::Test {
    Scene() {
        Database3ds file;
        file.meshes = {{"tip", {}, {{10, 0, 0}, {14, 0, 0}, {10, 0, 2}}, {}, {{{0, 1, 2}}}}};
        file.nodes = {{kDummyName3ds, "root"},
                      {.name = "tip", .parent = "$$$DUMMY.root", .positions = {{0, {10, 0, 0}}}}};
        std::vector<std::string> errors;
        folder.Write("arm.3ds", WriteDatabase3ds(file, errors));
        scene.dataFolder = folder.Windows() + "\\";
    }

    CaughtMessages messages;
    host::TemporaryFolder folder;
    CScene scene;
};

TEST_F(Scene, SharesMeshesAndFreesThemWithTheLastObject) {
    CSceneObject* first = scene.ObjectAt(scene.ImportObject("arm.3ds", 2, false));
    CSceneObject* second = scene.ObjectAt(scene.ImportObject("ARM.3DS", 5, false));
    const std::weak_ptr<CMesh> mesh = second->mesh;
    EXPECT_EQ(first->mesh, second->mesh);
    EXPECT_EQ(second->FindNode("TIP")->position.x, 20);
    EXPECT_EQ(scene.FindObject("Arm"), first);

    scene.RemoveObject(first);
    EXPECT_EQ(scene.MeshCount(), 1);
    second->Release();
    EXPECT_TRUE(mesh.expired());
    EXPECT_EQ(scene.ObjectCount(), 0);

    EXPECT_EQ(scene.LoadObject("leg.3ds"), nullptr);
    EXPECT_THAT(messages.texts, ElementsAre(testing::EndsWith("error #1\nImport3DS ERROR\nleg.3ds\n")));
    EXPECT_EQ(scene.GetErrorCount(), 1);
}

TEST_F(Scene, NothingPointsAtAnObjectThatHasEnded) {
    CSceneObject* stays = scene.LoadObject("arm.3ds");
    auto goes = stays->Clone();
    goes->name = "pointer";
    scene.AddObject(*goes);
    scene.SetCursorObject("Pointer");
    stays->Root().SetParent(&goes->nodes[1]);
    const ObjectRef reference = goes.get();

    scene.SetCursorObject("hand");
    EXPECT_THAT(messages.texts, ElementsAre("Cursor Not Found\nhand\n"));
    EXPECT_TRUE(scene.GetCursorObject()->hidden);

    goes.reset();
    EXPECT_EQ(reference, nullptr);
    EXPECT_EQ(scene.GetCursorObject(), nullptr);
    EXPECT_THAT(scene.DisplayList(), ElementsAre(stays));
    EXPECT_EQ(stays->Root().parent, &CTransformNode::WorldRoot());
}

TEST_F(Scene, ItsTablesHaveLimits) {
    for (size_t i = 0; i < CScene::kMaxObjects; ++i) ASSERT_TRUE(scene.LoadObject("arm.3ds"));
    EXPECT_EQ(scene.DisplayList().size(), 2047u);
    EXPECT_FALSE(scene.LoadObject("arm.3ds"));
    EXPECT_THAT(messages.texts, ElementsAre("TOO MUCH OBJECTS\narm\n"));
}

TEST_F(Scene, NodesKeepTheirPlaceUnderAnotherParent) {
    CSceneObject *arm = scene.LoadObject("arm.3ds"), *holder = scene.LoadObject("arm.3ds");
    arm->Root().position = {100, 5, 0};
    arm->Root().angles.y = 1024;
    arm->SetUniformScale(2);
    const CBox3 box = arm->GetBounds();
    EXPECT_NEAR(box.minZ, -28, 1e-4);
    EXPECT_NEAR(box.maxZ, -20, 1e-4);
    EXPECT_NEAR(box.maxY, 4, 1e-4);

    holder->Root().position = {1, 2, 3};
    holder->Root().angles = {300, 500, 700};
    holder->UpdateLocalMatrix();
    CTransformNode& tip = arm->nodes[1];
    for (CTransformNode* parent : {&holder->nodes[1], static_cast<CTransformNode*>(nullptr)}) {
        tip.Reparent(parent);
        tip.UpdateWorld();
        EXPECT_LT(tip.world.Transform({4, 0, 0}).Distance({100, 5, -28}), 1e-3);
    }
}

TEST(Camera, LooksAtItsTarget) {
    CCamera camera;
    camera.position = {10, 20, 30};
    camera.target = {-200, 20, -90};
    camera.LookAtTarget();
    CMatrix view;
    camera.BuildViewMatrix(view, 1, 1, 1);
    const CVector seen = view.Transform(camera.target);
    EXPECT_NEAR(seen.x, 0, 0.5);

    camera.SetFocalLength(53.9f);
    EXPECT_EQ(camera.halfFieldOfView, 248);
    EXPECT_NEAR(camera.GetFocalLength(), 53.9, 0.2);
}

TEST(PartNames, AreTranslatedOrLoseTheirHyphens) {
    PartNameMap map;
    InitPartNameMap(map);
    std::string name;
    EXPECT_EQ(TranslatePartName(map, name, "Cuisse-G"), 2);
    EXPECT_EQ(name, "l_hip");
    EXPECT_EQ(TranslatePartName(map, name, "a-b-c"), -1);
    EXPECT_EQ(name, "a_b_c");
}

}  // namespace

}  // namespace kelidra
