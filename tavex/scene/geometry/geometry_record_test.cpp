#include "tavex/scene/geometry/geometry_record.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

#include "tavex/scene/geometry/testing/test_meshes.h"

using testing::HasSubstr;

namespace {

std::vector<GeometryRecord> TwoRecords() {
    std::vector<GeometryRecord> records;
    records.push_back(
        {"lHand", MeshFromObj("v 0 0 0\nv 1 0 0\nv 1 1 0\nvt 0 0\nvt 1 0\nvt 1 1\ng a\nusemtl skin\nf 1/1 2/2 3/3\n"
                              "usemtl nail\nl 1 2\n")});
    std::string groups;
    for (int i = 0; i < 40; ++i) groups += "g part" + std::to_string(i) + "\nf 1 2 3\n";
    records.push_back({"a name beyond sixteen", MeshFromObj("v 0 0 0\nv 1 0 0\nv 1 1 0\n" + groups)});
    return records;
}

void Put(std::vector<uint8_t>& data, std::initializer_list<int32_t> words) {
    for (int32_t word : words) data.insert(data.end(), (uint8_t*)&word, (uint8_t*)(&word + 1));
}

}  // namespace

TEST(GeometryRecord, ReadsWhatItWrote) {
    const std::vector<GeometryRecord> written = TwoRecords();
    const std::vector<uint8_t> data = WriteGeometryRecords(written);
    const std::vector<GeometryRecord> read = ReadGeometryRecords(data, {0, 1, 0});
    ASSERT_EQ(read.size(), 2u);
    EXPECT_EQ(read[0].name, "lHand");
    EXPECT_EQ(read[1].name, "a name beyond si");
    const GeomMesh& hand = *read[0].mesh;
    EXPECT_EQ(hand.verts[2], (Vector3{1, 2, 0}));
    EXPECT_EQ(hand.elems[1].kind, kLineElement);
    EXPECT_STREQ(hand.materials[hand.elems[1].material].name, "nail");
    EXPECT_EQ(hand.TexCorners(0)[2], 2);
    EXPECT_TRUE(read[1].mesh->IsInGroup(39, 39));
    EXPECT_STREQ(read[1].mesh->materials[0].name, "Preview");

    // The byte order turns and turns back.
    std::vector<uint8_t> swapped = data;
    ASSERT_TRUE(SwapGeometryRecords(swapped, false));
    EXPECT_THAT(std::span(swapped).first(8), testing::ElementsAre(0xFF, 0xFF, 0xFF, 0xFE, 0, 0, 0, 4));
    ASSERT_TRUE(SwapGeometryRecords(swapped, true));
    EXPECT_EQ(swapped, data);
}

TEST(GeometryRecord, ReadsOlderForms) {
    const float one = 1;
    const auto bits = std::bit_cast<int32_t>(one);
    auto addMesh = [&](std::vector<uint8_t>& data) {
        data.resize(data.size() + 32, 'x');
        Put(data,
            {3, 0, 0, 0, bits, 0, 0, bits, bits, 0, 3, 0, 1, 2, 1, 0, 3});  // vertices, indices, the element's range
    };
    std::vector<uint8_t> version2, version3;
    Put(version2, {1});
    addMesh(version2);
    version2.insert(version2.end(), {2, 99});  // kind, one unused byte
    Put(version2, {0, 5, 7, 7, 7, 0});
    Put(version3, {-1, 3});
    addMesh(version3);
    Put(version3, {0, 5});
    version3.insert(version3.end(), {2, 1});
    Put(version3, {0, 2});
    for (const char* name : {"one", "two"}) {
        version3.resize(version3.size() + 40);
        std::copy_n(name, 3, version3.end() - 40);
    }

    struct {
        std::vector<uint8_t>& data;
        const char* material;
    } cases[] = {{version2, "Preview"}, {version3, "two"}};
    for (auto& c : cases) {
        for (bool swap : {false, true}) {
            ASSERT_TRUE(!swap || (SwapGeometryRecords(c.data, false) && SwapGeometryRecords(c.data, true)));
            const auto read = ReadGeometryRecords(c.data, {});
            ASSERT_EQ(read.size(), 1u) << c.material;
            const GeomMesh& mesh = *read[0].mesh;
            EXPECT_EQ(mesh.elems[0].count, 3);
            EXPECT_EQ(mesh.elems[0].kind, kFaceElement);
            EXPECT_EQ(mesh.Groups(0)[0], 5u);
            EXPECT_STREQ(mesh.materials[mesh.elems[0].material].name, c.material);
        }
    }
}

// Whatever the data is: a problem, or meshes that can be walked safely.
TEST(GeometryRecord, SurvivesDamagedData) {
    const std::vector<uint8_t> good = WriteGeometryRecords(TwoRecords());
    std::string problem;
    EXPECT_TRUE(ReadGeometryRecords(std::span(good).first(good.size() - 3), {}, &problem).empty());
    EXPECT_THAT(problem, HasSubstr("mesh 2 of 2"));

    std::mt19937 random(2);
    for (int run = 0; run < 20000; ++run) {
        std::vector<uint8_t> data = good;
        for (int changes = 1 + int(random() % 4); changes > 0; --changes) {
            const size_t at = random() % std::min<size_t>(data.size(), 600);
            const uint32_t values[] = {0, 1, 0x7FFFFFFF, 0xFFFFFFFF, 0x80000000, uint32_t(random())};
            std::memcpy(&data[std::min(at, data.size() - 4)], &values[random() % 6], 4);
        }
        if (random() % 3 == 0) data.resize(random() % data.size());
        for (const GeometryRecord& record : ReadGeometryRecords(data, {})) {
            const GeomMesh& mesh = *record.mesh;
            for (int i = 0; i < mesh.numbElems; ++i) {
                ASSERT_FALSE(mesh.Corners(mesh.elems[i]).empty());
                for (int corner : mesh.Corners(mesh.elems[i])) ASSERT_TRUE(corner >= 0 && corner < mesh.numbVerts);
                for (int corner : mesh.TexCorners(i)) ASSERT_TRUE(corner >= 0 && corner < mesh.texture->numbTVerts);
                ASSERT_LT(mesh.elems[i].material, mesh.numbMaterials);
            }
        }
        SwapGeometryRecords(data, random() % 2);
    }
}
