// The figure that the tables make: a closed, even skin whose parts hang together, alike on both sides.
#include <gtest/gtest.h>

#include <fstream>
#include <map>
#include <set>
#include <sstream>

#include "platform/testing/temporary_folder.h"
#include "tools/mkcontent/body_field.h"
#include "tools/mkcontent/body_model.h"
#include "tools/mkcontent/garments.h"
#include "tools/mkcontent/prop_items.h"
#include "tools/mkcontent/skeleton.h"

namespace {

const char kTable[] = "content/figure.par";

TEST(Body, FieldHasTheShapeOfTheTable) {
    const BodyField field(BodyTable(kTable, {}));
    const struct {
        const char* what;
        Vec place;
        double distance;
    } cases[] = {{"before the belly", {0, 112, 15}, 6.000},    {"before the chest", {8, 140, 16}, 6.506},
                 {"beside the hip", {20, 100, 0}, 3.422},      {"before the thigh", {9.5, 70, 12}, 3.508},
                 {"above the upper arm", {30, 154, 0}, 1.359}, {"on the back of the hand", {76, 150, 0}, 0.157},
                 {"before the throat", {0, 158, 9}, 2.973},    {"behind the buttock", {7, 92, -16}, 5.677}};
    for (const auto& c : cases) EXPECT_NEAR(field(c.place), c.distance, 0.002) << c.what;
}

TEST(Body, SkinIsClosedAndTheSameOnBothSides) {
    for (const std::vector<std::string>& variants :
         {std::vector<std::string>{}, {"woman", "clothed", "casualwoman", "shoes"}, {"heavy"}}) {
        SCOPED_TRACE(variants.empty() ? "man" : variants[0]);
        const BodyTable table(kTable, variants);
        const BodyModel model = MakeBody(table);
        const BodyMesh& mesh = model.mesh;
        EXPECT_EQ(mesh.parts.size(), 53u);

        const BodyField field(table);
        std::map<std::pair<int, int>, int> edges;
        std::set<std::array<long, 3>> places;
        int folded = 0, foldedBelowJaw = 0, lipsAtEyes = 0;
        for (const BodyMesh::Face& face : mesh.faces) {
            const size_t count = face.corners.size();
            const std::string& part = mesh.parts[size_t(face.part)];
            Vec normal, middle;
            for (size_t i = 0; i < count; ++i) {
                const int a = face.corners[i].point, b = face.corners[(i + 1) % count].point;
                ++edges[{std::min(a, b), std::max(a, b)}];
                normal += Cross(model.plainPoints[size_t(a)], model.plainPoints[size_t(b)]);
                middle += model.plainPoints[size_t(a)] / double(count);
            }
            const std::string& material = mesh.materials[size_t(face.material)];
            const bool isHead = part == "head", isSkin = material == "skin";
            lipsAtEyes += material == "lips" && middle.y > table["eye.y"] - 2;
            if (!isSkin || middle.x < 0 || (isHead && middle.y > 164)) continue;  // the face has folds of its own
            if (Dot(Normalized(normal), Normalized(field.Gradient(middle))) < 0.1) ++(isHead ? foldedBelowJaw : folded);
        }
        EXPECT_LT(folded, 20) << "they lie between fingers and toes";
        EXPECT_EQ(foldedBelowJaw, 0);
        EXPECT_EQ(lipsAtEyes, 0) << "lipstick would colour the lids";

        int open = 0;
        for (const auto& [edge, uses] : edges) {
            EXPECT_LE(uses, 2);
            const Vec& p = model.plainPoints[size_t(edge.first)];
            const bool mayBeOpen = p.y > 160 && p.z > 5;  // sockets of the eyes, eyebrows, teeth
            open += uses == 1 && !mayBeOpen;
        }
        EXPECT_EQ(open, 0);

        const auto rounded = [](const Vec& p) {
            return std::array{std::lround(p.x * 1e5), std::lround(p.y * 1e5), std::lround(p.z * 1e5)};
        };
        for (const Vec& p : mesh.points) places.insert(rounded(p));
        for (const Vec& p : mesh.points)
            EXPECT_TRUE(places.contains(rounded(Mirrored(p)))) << p.x << " " << p.y << " " << p.z;
    }
}

TEST(Body, PartsShareTheirRingsAndFacesMoveOnlyTheHead) {
    const BodyTable table(kTable, {});
    const BodyModel model = MakeBody(table);
    std::map<std::string, std::set<int>> points;
    for (const BodyMesh::Face& face : model.mesh.faces)
        for (const BodyMesh::Corner& corner : face.corners)
            points[model.mesh.parts[size_t(face.part)]].insert(corner.point);

    const Skeleton skeleton(table);
    for (const std::string& part : skeleton.Parts()) {
        const std::string parent = skeleton.ParentOf(part);
        if (parent.empty() || skeleton.Joint(part).isRigid) continue;
        const auto shared =
            std::count_if(points[part].begin(), points[part].end(), [&](int p) { return points[parent].contains(p); });
        EXPECT_GE(shared, 10) << part << " on " << parent;
    }
    for (const char* dial : {"Blink Left", "Worry Right", "LBrowUp", "RBrowDown", "Mouth O", "Mouth F", "Tongue"})
        EXPECT_EQ(std::ranges::count(model.morphs, dial, &FaceMorph::name), 1) << dial;
    for (const FaceMorph& morph : model.morphs) {
        EXPECT_GT(morph.deltas.size(), 10u) << morph.name;
        for (const auto& [point, move] : morph.deltas) EXPECT_TRUE(points["head"].contains(point)) << morph.name;
    }
}

TEST(Body, APatternLiesOnClothesAsItIs) {
    const std::pair<std::vector<std::string>, std::string> cases[] = {
        {{"woman", "clothed", "casualwoman", "womangarment", "pullover"}, "shirt"},
        {{"woman", "clothed", "casualwoman", "womangarment", "noshirt"}, "pants"},
        {{"woman", "clothed", "skirt"}, "skirt"}};
    for (const auto& [variants, material] : cases) {
        SCOPED_TRACE(material);
        const BodyTable table(kTable, variants);
        const BodyMesh mesh = table.Has("skirt") ? SewSkirt(table) : TakeOff(MakeBody(table).mesh, {material});
        std::vector<double> scales;
        size_t mirrored = 0;
        for (const BodyMesh::Face& face : mesh.faces) {
            double area = 0;
            for (size_t i = 0; i < face.corners.size(); ++i) {
                const BodyMesh::Corner &a = face.corners[i], &b = face.corners[(i + 1) % face.corners.size()];
                const auto& [u, v] = mesh.textures[size_t(a.texture)];
                const auto& [nextU, nextV] = mesh.textures[size_t(b.texture)];
                const Vec way = mesh.points[size_t(a.point)] - mesh.points[size_t(b.point)];
                EXPECT_TRUE(u >= 0 && u <= 1 && v >= 0 && v <= 1) << u << " " << v;
                scales.push_back(std::hypot(u - nextU, v - nextV) / std::sqrt(Dot(way, way)));
                area += u * nextV - nextU * v;
            }
            mirrored += area < 0;
        }
        if (material != "skirt") {  // the inside of a skirt has the picture of its outside
            EXPECT_LT(mirrored, mesh.faces.size() / 100) << "where it is torn, it lies folded";
        }
        std::ranges::sort(scales);
        const double middle = scales[scales.size() / 2];
        EXPECT_GT(middle, 1 / 150.0) << "most of the picture is used";
        EXPECT_GT(scales[scales.size() / 4], 0.7 * middle);
        EXPECT_LT(scales[scales.size() * 3 / 4], 1.4 * middle);
    }
}

TEST(Body, LongHairCoversTheEars) {
    const BodyTable table(kTable, {});
    std::vector<Vec> hair;
    for (const PropShape& shape : MakeHairShapes(kTable)) {
        if (shape.path != "heads/longhair.obj") continue;
        std::istringstream lines(shape.obj);
        for (std::string line; std::getline(lines, line);) {
            Vec p;
            if (std::sscanf(line.c_str(), "v %lf %lf %lf", &p.x, &p.y, &p.z) == 3) hair.push_back(p / table["scale"]);
        }
    }
    int rim = 0;
    const BodyModel model = MakeBody(table);
    for (const Vec& p : model.mesh.points) {
        if (std::abs(p.x) < 7.6 || p.y < 167 || p.y > 177) continue;
        ++rim;
        EXPECT_TRUE(std::any_of(hair.begin(), hair.end(),
                                [&](const Vec& q) {
                                    return p.x * q.x > 0 && std::abs(q.x) > std::abs(p.x) &&
                                           std::hypot(q.y - p.y, q.z - p.z) < 1.5;
                                }))
            << p.x << " " << p.y << " " << p.z;
    }
    EXPECT_GT(rim, 50);
}

TEST(Body, TablesWithMistakesNameTheLine) {
    const host::TemporaryFolder folder;
    const std::string path = folder.Host("wrong.par");
    for (const auto& [text, problem] : {std::pair{"val a 1\nlist b 1 two\n", ":2: no number: two"},
                                        {"s 1 2 3\n", ":1: a station without a loft"},
                                        {"blob x\n", ":1: unknown keyword blob"}}) {
        folder.Write("wrong.par", text);
        try {
            BodyTable(path, {});
            ADD_FAILURE() << text;
        } catch (const std::runtime_error& error) {
            EXPECT_EQ(error.what(), path + problem);
        }
    }
}

}  // namespace
