#include "kelidra/engine/mesh/import_3ds.h"

#include <zlib.h>

#include "kelidra/avatar/motion/gestures.h"
#include "kelidra/engine/files/testing/caught_messages.h"
#include "kelidra/engine/testing/soft_device.h"
#include "kelidra/outside/toolkit_3ds/database_3ds.h"

namespace kelidra {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

ObjectNode3ds Node(const std::string& name, const std::string& instance, const std::string& parent, Point3ds place) {
    return {.name = name,
            .instance = instance,
            .parent = parent,
            .positions = {{0, place}},
            .scales = {{0, {1, 1, 1}}},
            .rotations = {{}}};
}

// A dummy with two triangles below it that share a corner.
Database3ds Arms() {
    Database3ds file;
    file.materials = {{.name = "red", .ambient = {1, 0, 0}, .twoSided = true}};
    file.meshes = {{"left",
                    {},
                    {{1.03f, 2, 3}, {5, 2, 3}, {5, 2, 9}, {1, 2.01f, 3}},
                    {{0, 0}, {1, 0}, {1, 1}, {0, 0.25f}},
                    {{{3, 1, 2}}},
                    {{"red", {0}}}},
                   {"right", {}, {{1, 2, 3}, {-5, 2, 3}, {-5, 2, 9}}, {}, {{{0, 1, 2}}}},
                   {"Dummy-box", {}, {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {}, {{{0, 1, 2}}}}};
    file.nodes = {Node(kDummyName3ds, "root", "", {0, 0, 10}), Node("left", "", "$$$DUMMY.root", {1, 0, 0}),
                  Node("right", "", "$$$DUMMY.root", {-1, 0, 0}), Node("Dummy-box", "", "left", {0, 4, 0})};
    file.cameras = {{"camera", {0, -100, 0}, {100, 0, 0}, 90, 60}};
    return file;
}

struct Import3ds : testing::Test {
    std::string Store(const Database3ds& file) {
        std::vector<std::string> errors;
        folder.Write("model.3ds", WriteDatabase3ds(file, errors));
        EXPECT_THAT(errors, ElementsAre());
        return path;
    }

    SoftDevice device{64, 40};
    CaughtMessages messages;
    host::TemporaryFolder folder;
    std::string path = folder.Windows("model.3ds");
};

TEST_F(Import3ds, TurnsSnapsWeldsAndLinks) {
    const MeshPtr mesh = ImportMesh3DS(Store(Arms()));
    ASSERT_TRUE(mesh);
    ASSERT_EQ(mesh->parts.size(), 4u);
    EXPECT_EQ(mesh->parts[0].name, "root");
    EXPECT_EQ(mesh->parts[0].firstChild, 1);
    EXPECT_EQ(mesh->parts[1].nextSibling, 2);
    EXPECT_EQ(mesh->parts[3].position, (CVector{1, 10, 4}));
    EXPECT_EQ(mesh->parts[3].faceCount, 0);
    EXPECT_EQ(mesh->vertices.size(), 6u);

    const MeshFace& face = mesh->faces[0];
    EXPECT_EQ(face.vertices[0], 0);
    EXPECT_EQ(mesh->vertices[0], (CVector{1, 3, 2}));
    EXPECT_EQ(face.uv[0].v, 0.75f);
    EXPECT_TRUE(gMaterialTable.At(face.material)->Has(kMaterialTwoSided));
    EXPECT_THAT(messages.texts, ElementsAre());
}

TEST_F(Import3ds, AVertexOfTwoSiblingsGoesToTheirParent) {
    const MeshPtr mesh = ImportSceneMesh3DS(Store(Arms()), true);
    EXPECT_THAT(mesh->VerticesOf(mesh->parts[0]), ElementsAre(CVector{1, -7, 2}));
    EXPECT_EQ(mesh->faces[0].vertices[0], mesh->faces[1].vertices[0]);
    EXPECT_EQ(mesh->parts[3].position, (CVector{0, 0, 4}));

    mesh->SetScale(2);
    EXPECT_EQ(mesh->GetBounds().minX, -10);
    MakeAbsolute(*mesh);
    EXPECT_EQ(mesh->vertices[mesh->faces[1].vertices[2]], (CVector{-10, 18, 4}));
}

TEST_F(Import3ds, WarnsOfTheThirtyThirdMaterial) {
    Database3ds file = Arms();
    for (int count = 2; count <= 33; ++count) {
        EXPECT_THAT(messages.texts, ElementsAre());
        file.materials.push_back({"colour" + std::to_string(count)});
        file.meshes[1].groups.push_back({file.materials.back().name, {0}});
        EXPECT_TRUE(ImportMesh3DS(Store(file)));
    }
    EXPECT_THAT(messages.texts, ElementsAre(HasSubstr("Too Much 3DS Materials")));
}

TEST_F(Import3ds, ReadsCamerasAndMotion) {
    Database3ds file = Arms();
    file.nodes[2].rotations = {{}, {5, kPi / 2, {0, 0, 2}}, {10, kPi / 2, {0, 0, 1}}};
    file.nodes[2].positions.push_back({7, {-1, 0, 3}});
    file.keyframes.length = 12;
    const MeshPtr skeleton = ImportSceneMesh3DS(Store(file), false);
    skeleton->SetScale(2);

    const auto animation = ImportAnimation3DS(path, skeleton.get());
    ASSERT_EQ(animation->tracks.size(), 1u);
    const CAnimTrack& track = animation->tracks[0];
    EXPECT_EQ(track.member, 2);
    EXPECT_EQ(track.positions.at(0).value, (CVector{-2, 6, 0}));
    EXPECT_NEAR(track.rotations.at(1).value.y, 1, 1e-5) << "two quarter turns add up";
    EXPECT_EQ(animation->start, 1);
    EXPECT_EQ(animation->end, 12);

    std::array<CCamera, 2> cameras;
    ASSERT_EQ(ImportCameras3DS(path, cameras), 1);
    EXPECT_EQ(cameras[0].halfFieldOfView, 341);
    EXPECT_NEAR(cameras[0].angles.y, -512, 0.01);
    EXPECT_EQ(cameras[0].angles.z, -512);
}

TEST_F(Import3ds, DamageGivesAMessageWithThePathOrAMeshThatCanBeDrawn) {
    EXPECT_FALSE(ImportMesh3DS(path));
    EXPECT_THAT(messages.texts, ElementsAre(path + "\nImport 3DS :error #1\n"));

    Store(Arms());
    const std::string whole = folder.Read("model.3ds");
    for (size_t at = 0; at < whole.size(); ++at) {
        for (const int damage : {-1, 0x00, 0xFF}) {
            std::string bytes = whole;
            damage < 0 ? bytes.resize(at) : void(bytes[at] = static_cast<char>(damage));
            folder.Write("model.3ds", bytes);
            messages.texts.clear();
            if (const auto object = CSceneObject::Create(ImportSceneMesh3DS(path, true))) {
                EXPECT_GE(damage, 0);
                device.scene.AddObject(*object);
                device.view.RenderFrame();
            } else {
                ASSERT_THAT(messages.texts, ElementsAre(HasSubstr(path))) << at;
            }
        }
    }
}

// One part with one triangle of the material "cached", which had the slot 7.
std::string CacheFile(bool compressed) {
    constexpr uint32_t kAddress = 0x400000, kPart = 124, kVertices = 244, kSlots = 292, kFace = 296, kSize = 348;
    const auto put = [](std::string& bytes, size_t at, auto... values) {
        ((std::memcpy(&bytes[at], &values, sizeof values), at += sizeof values), ...);
    };
    std::string block(kSize, 0);
    put(block, 72, 1, 3, 0, 1, 0, 1, kAddress + kVertices, 0, kAddress + kPart, kAddress + kSlots, kAddress + kFace,
        1.0f, kSize);
    put(block, kPart + 4, 'h', 'a', 't');
    put(block, kPart + 20, 0.0f, 0.0f, 50.0f);
    put(block, kPart + 68, 3, 0, 1, kAddress + kVertices, 0, kAddress + kFace);
    put(block, kVertices, 0.0f, 0.0f, 50.0f, 0, 9.0f, 0.0f, 50.0f, 1, 0.0f, 9.0f, 50.0f, 2, 7);
    put(block, kFace + 4, uint16_t{7}, uint16_t{0x200}, uint16_t{2}, 0, uint16_t{1}, 0, uint16_t{0}, uint16_t{0}, 0,
        0.5f);

    std::string file(compressed ? 28 : 20, 0), materials(148, 0);
    put(file, 0, 0xEFF1CACE, 'A', '1', uint16_t{0}, uint32_t{compressed}, kAddress, kSize);
    if (compressed) {
        std::string packed(compressBound(kSize), 0);
        uLongf size = packed.size();
        compress(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(block.data()), kSize);
        block = packed.substr(0, size);
        put(file, 20, kSize, static_cast<uint32_t>(size));
    }
    put(materials, 0, 1, 'c', 'a', 'c', 'h', 'e', 'd');
    put(materials, 4 + 64 + 8, 0.25f);
    put(materials, 4 + 140, 7);
    return file + block + materials;
}

TEST_F(Import3ds, PrefersACacheThatIsWhole) {
    Store(Arms());
    for (const bool compressed : {false, true}) {
        const std::string whole = CacheFile(compressed);
        folder.Write("model.QKO", whole);
        const MeshPtr mesh = ImportSceneMesh3DS(path, true);
        ASSERT_EQ(mesh->parts.at(0).name, "hat");
        EXPECT_THAT(mesh->faces[0].vertices, ElementsAre(2, 1, 0));
        EXPECT_EQ(mesh->faces[0].uv[0].u, 0.5f);
        EXPECT_EQ(mesh->vertices[1], (CVector{9, 0, 0}));
        EXPECT_EQ(mesh->faces[0].material, gMaterialTable.Find("cached"));
        EXPECT_EQ(gMaterialTable.At(mesh->materials[0])->values.ambient.red, 0.25f);

        for (size_t at = 0; at < whole.size(); ++at) {
            folder.Write("model.QKO", whole.substr(0, at));
            ASSERT_EQ(ImportMesh3DS(path)->parts[0].name, "root");
            folder.Write("model.QKO", std::string(whole).replace(at, 1, "\xF0"));
            const auto object = CSceneObject::Create(ImportSceneMesh3DS(path, true));
            device.scene.AddObject(*object);
            device.view.RenderFrame();
        }
    }
}

}  // namespace

}  // namespace kelidra
