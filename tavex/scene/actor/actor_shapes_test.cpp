// What changes the shape of an actor for good, on the standard figure. The pictures stand in build/pictures.

#include "platform/testing/temporary_folder.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/vlcore/PublicAPI/image.h"
#include "tavex/scene/actor/testing/view_of_figure.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/geometry/image_maps.h"
#include "tavex/scene/services.h"

namespace {

constexpr int kWidth = 300, kHeight = 420;

// The polygons of a mesh, each vertex as change gives it.
template <typename Change>
std::string ObjOf(const GeomMesh& mesh, Change&& change) {
    std::string text;
    char line[100];
    for (const Vector3& vertex : mesh.Vertices()) {
        const Vector3 point = change(vertex);
        text.append(line, std::snprintf(line, sizeof line, "v %.7f %.7f %.7f\n", point.x, point.y, point.z));
    }
    for (const GeomElement& element : mesh.Elements()) {
        text += "f";
        for (const int32_t corner : mesh.Corners(element)) text += " " + std::to_string(corner + 1);
        text += "\n";
    }
    return text;
}

struct Messages : AlertHook {
    Messages() : before(SetAlertHook(this)) {}
    ~Messages() override {
        if (before) SetAlertHook(before);
    }
    int32_t ShowAlert(AlertKind, int32_t, int32_t, int32_t item) override { return items.push_back(item), 0; }
    int32_t ShowWarningText(const std::string& text) override { return texts.push_back(text), 0; }

    AlertHook* before;
    std::vector<int> items;
    std::vector<std::string> texts;
};

}  // namespace

TEST(ActorShapes, TakesAMorphTargetFromAFile) {
    ViewOfFigure view(kWidth, kHeight);
    host::TemporaryFolder folder;
    static Messages messages;
    actor* head = view.test.Part("head");
    const GeomMesh& base = *head->geometry;
    const Vector3 top = {0, head->boundsMax.y, head->geometryCentre.z};
    folder.Write("cone.obj", ObjOf(base, [&](const Vector3& vertex) {
                     const float share = std::max(0.0f, 1 - Length(vertex - top) / 0.06f);
                     return vertex + Vector3{0, 0.1f * share, 0};
                 }));
    folder.Write("hand.obj", ObjOf(*view.test.Part("lHand")->geometry, std::identity{}));

    const int before = head->channels.GetCount();
    head->LoadMorphTarget(folder.Windows("no such.obj").c_str(), "Nothing", 0, 0);
    head->LoadMorphTarget(folder.Windows("hand.obj").c_str(), "Hand", 0, 0);
    EXPECT_THAT(messages.texts, testing::ElementsAre("\"no such.obj\" cannot be opened. The file was not found."));
    EXPECT_THAT(messages.items, testing::ElementsAre(61));
    EXPECT_EQ(head->channels.GetCount(), before);

    head->LoadMorphTarget(folder.Windows("cone.obj").c_str(), "Pointed Head", 0, 0);
    CChannel* dial = head->FindChannelByDisplayName("pointed head");
    ASSERT_TRUE(dial);
    const float height = head->WorldBounds().maximum.y;
    const auto highest = [&] {
        float result = 0;
        for (const Vector3& vertex : view.test.Deformed(head)) result = std::max(result, vertex.y);
        return result;
    };
    TestPicture sheet(kWidth * 2, kHeight);
    for (const int value : {0, 1}) {
        dial->SetValue(float(value));
        view.test.scene.UpdateActor(head);
        EXPECT_NEAR(highest() - height, value * 0.08, 0.001) << "none of its vertices lies in the middle";
        view.Draw(kShaded);
        sheet.Insert(view.picture, value * kWidth, 0);
    }
    sheet.Save("actor_morph");
}

// Another hand, chosen by its dial: it stays on the arm, and the scene file goes on naming the base geometry.
TEST(ActorShapes, ShowsAnotherGeometry) {
    ViewOfFigure view(kWidth, kHeight);
    host::TemporaryFolder folder;
    actor* hand = view.test.Part("lHand");
    hand->SetGeometrySource(kObjFileGeom, 0, {}, 0, 0, "C:\\body.obj");
    const Vector3 wrist = hand->origin;
    GeomMeshPtr cut(CopyGeomMesh(hand->geometry));
    while (cut->numbElems % 2) --cut->numbElems;  // another mesh, not a morph of the first
    folder.Write("mitten.obj", ObjOf(*cut, [&](const Vector3& vertex) {
                                   const Vector3 away = vertex - wrist;
                                   return away.x < 0.01f ? vertex : vertex + Vector3{0, away.y, away.z} * 1.5f;
                               }) + "v 0 0 0\n");
    for (const char* name : {"missing.obj", "mitten.obj"}) {
        auto alternate = std::make_unique<AlternateGeomRecord>();
        alternate->internalName = name;
        alternate->path = folder.Windows(name);
        hand->AddAlternateGeometry(std::move(alternate));
    }
    CChannel* dial = NewObject<CChannel>(kGeomChannel);
    dial->Init("handType", 1, kGeomChanId, hand, 0);
    hand->AddChannel(dial);

    const GeomMesh* base = hand->geometry;
    const int vertices = base->numbVerts;
    const auto choose = [&](float index) {
        dial->SetValue(index);
        view.test.scene.UpdateActor(hand);
        return hand->geometry->numbVerts;
    };
    TestPicture sheet(kWidth * 3, kHeight);
    for (const int step : {0, 1, 2}) {
        const int expected = step == 1 ? vertices + 1 : vertices;
        EXPECT_EQ(choose(step == 1 ? 2 : 0), expected) << step;
        EXPECT_EQ(hand->geometrySourcePath, "C:\\body.obj");
        view.Draw(kShaded);
        sheet.Insert(view.picture, step * kWidth, 0);
        const auto onSeam = std::ranges::count_if(hand->weldMaps[0], [](int32_t other) { return other >= 0; });
        EXPECT_GT(onSeam, 10);
    }
    EXPECT_EQ(choose(1), vertices) << "a missing file leaves the hand as it is";
    choose(2);
    hand->SetGeometry(CopyGeomMesh(view.test.Part("rHand")->geometry));
    const int replaced = hand->geometry->numbVerts;
    EXPECT_EQ(choose(0), replaced) << "the old hand is gone";
    sheet.Save("actor_alternate_geometry");
}

// A sleeve that takes over the joints of the arm bends with it.
TEST(ActorShapes, APropTakesOverTheJointsOfABodyPart) {
    ViewOfFigure view(kWidth, kHeight);
    StandardFigure& test = view.test;
    actor *arm = test.Part("lForeArm"), *sleeve = NewObject<actor>(kPropType, &test.scene);
    sleeve->Reset();
    test.scene.AddActor(sleeve, false);
    sleeve->SetInternalName("sleeve");
    sleeve->CreateStandardChannels();
    GeomMesh* mesh = CopyGeomMesh(arm->geometry);
    std::vector<Vector3> outwards(mesh->numbVerts);
    Vector3* normals = outwards.data();
    std::vector<Vector3> faces(mesh->numbElems);
    GeomElementNormals(mesh, faces.data());
    GeomVertexNormals(mesh, faces.data(), normals);
    for (int i = 0; i < mesh->numbVerts; ++i) mesh->verts[i] = mesh->verts[i] + normals[i] * 0.006f;
    sleeve->SetGeometry(mesh);
    for (MaterialRecord* material = sleeve->materials; material; material = material->next)
        std::copy_n(std::array{0.2f, 0.3f, 0.6f}.begin(), 3, material->KdColor);
    EXPECT_EQ(sleeve->AdoptJointSetup(nullptr), -1);
    EXPECT_EQ(arm->AdoptJointSetup(test.Part("lHand")), -1) << "body parts have their own";

    CChannel* forHand = arm->FindChannelOfKind(kAnyZoneChannel);
    arm->channels.MoveTo(forHand, arm->channels.GetCount());  // files have them in any order

    sleeve->SetParent(arm, {.keepsPlace = true, .takesJoint = true, .joinsFigure = true});
    EXPECT_EQ(sleeve->origin, arm->origin);
    test.scene.UpdateAll();
    TestPicture sheet(kWidth * 2, kHeight);
    for (const int step : {0, 1}) {
        test.Turn("lForeArm", 1, step * -70.0f);
        test.Turn("lHand", 2, step * -40.0f);
        view.Draw(kShaded);
        sheet.Insert(view.picture, step * kWidth, 0);
        const std::vector<Vector3> skin = test.Deformed(arm), cloth = test.Deformed(sleeve);
        float farthest = 0;
        for (size_t i = 0; i < skin.size(); ++i) farthest = std::max(farthest, Length(skin[i] - cloth[i]));
        EXPECT_LT(farthest, 0.012f) << step;
    }
    sheet.Save("actor_adopted_joints");
}

// What the camera sees in its picture lies on the surface in the same place.
TEST(ActorShapes, ProjectsATextureFromTheCamera) {
    ViewOfFigure view(kWidth, kHeight);
    gServices.readImage = [](const std::string&) {
        auto* image = new TVLImage(64, 64, 32, true, VLImageMemory::Plain);
        for (int y = 0; y < 64; ++y)
            for (int x = 0; x < 64; ++x)
                *image->PixelMap().At<uint32_t>(x, y) = (x / 4 + y / 4) % 2 ? 0xFFFFFF : x < 32 ? 0xC03030 : 0x3030C0;
        return image;
    };
    actor* chest = view.test.Part("chest");
    GeomMesh& mesh = *chest->geometry;
    for (int i = 0; i < mesh.numbElems; ++i) GeomAddElementToGroup(&mesh, "shirt", i);
    EXPECT_EQ(chest->ProjectTextureFromCamera(view.eye, "no such group"), -1);
    EXPECT_EQ(chest->ProjectTextureFromCamera(nullptr, "shirt"), -1);

    view.test.Turn("abdomen", 1, 20);
    const int vertices = mesh.numbVerts;
    ASSERT_EQ(chest->ProjectTextureFromCamera(view.eye, "shirt"), 0);
    EXPECT_EQ(chest->geometry->numbVerts, vertices);
    EXPECT_EQ(chest->geometrySourceKind, kGeomCustom);

    view.Draw(kShaded);  // leaves the view matrix
    const std::vector<Vector3> posed = view.test.Deformed(chest);
    const GeomTexture& texture = *chest->geometry->texture;
    for (int i = 0; i < chest->geometry->numbElems; ++i) {
        const std::span<int32_t> corners = chest->geometry->Corners(chest->geometry->elems[i]),
                                 texCorners = chest->geometry->TexCorners(i);
        ASSERT_EQ(corners.size(), texCorners.size());
        for (size_t k = 0; k < corners.size(); ++k) {
            const Vector3 pixel = MatrixTransformPoint(posed[corners[k]], gViewMatrix);
            ASSERT_NEAR(texture.tverts[texCorners[k]].u, pixel.x / kWidth, 0.001);
            ASSERT_NEAR(texture.tverts[texCorners[k]].v, 1 - pixel.y / kHeight, 0.001);
        }
    }

    const int place = gImageMaps.AddTextureMap("squares", "C:\\squares.png");
    for (MaterialRecord* material = view.test.scene.currentFigure->materials; material; material = material->next)
        material->textureIndex = place;
    view.test.scene.displayStyle = kTextureShaded;
    gImageMaps.LoadSceneImages(&view.test.scene, true, false);
    TestPicture sheet(kWidth * 2, kHeight);
    view.Draw(kTextureShaded);
    sheet.Insert(view.picture, 0, 0);
    view.test.Turn("abdomen", 1, -30);
    view.Draw(kTextureShaded);
    sheet.Insert(view.picture, kWidth, 0);
    sheet.Save("actor_projected_texture");

    // Reflections on the skin leave the textures of the other materials in their places.
    MaterialRecord *skin = nullptr, *preset = nullptr;
    ASSERT_TRUE(view.test.scene.currentFigure->FindMaterial("skin", &skin, &preset));
    const auto drawn = [&](int reflected, int othersTexture) {
        for (MaterialRecord* material = view.test.scene.currentFigure->materials; material; material = material->next)
            if (material != skin) material->textureIndex = othersTexture;
        skin->reflectionIndex = reflected;
        view.Draw(kTextureShaded);
        return view.picture.pixels;
    };
    const std::vector<uint32_t> textured = drawn(0, place), plain = drawn(0, 0), reflecting = drawn(place, place);
    EXPECT_NE(textured, plain);
    EXPECT_NE(textured, reflecting);
    for (size_t i = 0; i < textured.size(); ++i)
        ASSERT_TRUE(textured[i] == plain[i] || textured[i] == reflecting[i]) << i % kWidth << " " << i / kWidth;
    gServices.readImage = nullptr;
    gImageMaps.ReleaseImages();
}

TEST(ActorShapes, ReadsTheValuesOfOldFiles) {
    StandardFigure test;
    test.scene.animController->SetFrameCount(3, false, false);
    const Restoring<float> version(gSceneFileVersion, 1.0f);
    actor *hand = test.Part("lHand"), *box = NewObject<actor>(kPropType, &test.scene);
    box->Reset();
    test.scene.AddActor(box, false);
    box->CreateStandardChannels();
    const auto read = [](actor* object, std::string text) {
        std::FILE* file = fmemopen(text.data(), text.size(), "r");
        const int result = object->ReadOldParameters(file);
        char next[16] = "";
        EXPECT_TRUE(result != 0 || (std::fscanf(file, "%15s", next) == 1 && std::string_view(next) == "next"));
        std::fclose(file);
        return result;
    };
    // Each: a value for every frame, then the least and the greatest. What the actor lacks is passed over.
    const char* turns =
        "PARM zrot 90 90 90 -200 200\nPARM unknown 1 2 3 4 5\nPARM yrot 0 0 0 -200 200\n"
        "PARM xrot 90 90 90 -200 200\nPARM dollyX 0.5 0.5 0.5 -9 9\n";
    EXPECT_EQ(read(hand, std::string("5\n") + turns + "next"), 0);
    EXPECT_EQ(read(box, std::string("prop 1 \n5\n") + turns + "next"), 0);
    for (actor* object : {hand, box}) {
        EXPECT_NEAR(object->FindChannelById(kTranslateXId)->GetValue(), 0.5, 1e-6);
        EXPECT_EQ(object->FindChannelById(kRotateXId)->max, 200);
        // Turned about z, then about x, whatever the actor's own order is.
        const Vector3 turned = MatrixTransformDirection({1, 0, 0}, object->localMatrix);
        EXPECT_LT(Length(turned - Vector3{0, 0, 1}), 1e-4f) << turned.x << " " << turned.y << " " << turned.z;
    }
    EXPECT_EQ(read(hand, "2\nPARM xrot 1 2"), -1);
}
