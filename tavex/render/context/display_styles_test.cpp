// The looks that the views offer, put together from display modes and edges as actors draw them.
#include "tavex/render/context/mesh_edges.h"
#include "tavex/render/context/testing/render_fixture.h"
#include "tavex/render/pixel_colors.h"
#include "tavex/render/spans/span_drawer.h"
#include "tavex/scene/geometry/mesh_measures.h"
#include "tavex/scene/geometry/testing/test_meshes.h"

namespace {

enum Look {
    kSilhouette,
    kOutline,
    kWireframe,
    kHiddenLine,
    kFlat,
    kFlatLined,
    kSmooth,
    kSmoothLined,
    kTextured,
    kCartoon,
    kSketch,
    kSeeThrough,
    kScreenDoor,
    kDepthCue,
    kLookCount
};

struct EdgedMesh {
    explicit EdgedMesh(TestMesh source) : mesh(std::move(source)) {
        // Edges are found by vertex, so that the points of seams and corners count as one.
        std::map<std::tuple<int, int, int>, int> seen;
        for (const Vector3& p : mesh.points) {
            const auto key =
                std::tuple(int(std::lrint(p.x * 1e4f)), int(std::lrint(p.y * 1e4f)), int(std::lrint(p.z * 1e4f)));
            welded.push_back(seen.emplace(key, int(welded.size())).first->second);
        }
        edges.Init(int(mesh.points.size()));
        for (int i = 0; i < int(mesh.triangles.size()); ++i) {
            const auto& t = mesh.triangles[i];
            for (int k = 0; k < 3; ++k) edges.AddFaceEdge(welded[t[k]], welded[t[(k + 1) % 3]], i, 0);
        }
        edges.Finish();
    }

    TestMesh mesh;
    std::vector<int> welded;
    TVLEdgeTable edges;
};

void DrawEdges(RenderFixture& fixture, EdgedMesh& object, const Vector3& color, int style, bool outlineOnly) {
    const auto facesViewer = [&](int face) {
        if (face < 0) return false;
        const auto& t = object.mesh.triangles[face];
        const Vector3* points = fixture.context.ScreenPoints();
        const Vector3 &a = points[t[0]], &b = points[t[1]], &c = points[t[2]];
        return (b.x - a.x) * (c.y - b.y) - (b.y - a.y) * (c.x - b.x) < 0;
    };
    fixture.context.SetCarriesLines(false);
    object.edges.context = &fixture.context;
    object.edges.color = color;
    object.edges.style = style;
    object.edges.thickness = style ? Vector3{2, 2, 1} : Vector3{1, 1, 1};
    for (const auto& edge : object.edges.edges) {
        if (outlineOnly && facesViewer(edge.face0) == facesViewer(edge.face1)) continue;
        object.edges.DrawEdge(edge.vertex0, edge.vertex1);
    }
}

void DrawObject(RenderFixture& fixture, EdgedMesh& object, Look look, const Vector3& color) {
    TVLRenderContext& context = fixture.context;
    const Vector3 background{0.3f, 0.3f, 0.3f}, ink{0.05f, 0.05f, 0.1f};
    context.SetCarriesLines(look == kHiddenLine || look == kFlatLined || look == kSmoothLined || look == kSketch);
    const auto fill = [&](int mode, const Vector3& fillColor) {
        context.SetDisplayMode(mode);
        fixture.DrawMesh(object.mesh, fillColor);
    };
    switch (look) {
        case kSilhouette: fill(kModeFlat, color); break;
        case kOutline: DrawEdges(fixture, object, color, 0, true); break;
        case kWireframe: DrawEdges(fixture, object, color, 0, false); break;
        case kHiddenLine: fill(kModeFlat, background), DrawEdges(fixture, object, color, 0, false); break;
        case kFlat:
        case kFlatLined: {
            TVLPrimitiveDrawer* drawer = context.ActiveDrawerForMode(kModeFlat);
            context.SetDisplayMode(kModeFlat);
            for (const auto& t : object.mesh.triangles) {
                const auto& p = object.mesh.points;
                const Vector3 normal = Normalized(Cross(p[t[1]] - p[t[0]], p[t[2]] - p[t[0]]));
                drawer->faceNormalCursor = &normal;
                drawer->DrawPolygon(t.data(), 3, &color);
            }
            drawer->faceNormalCursor = nullptr;
            if (look == kFlatLined) DrawEdges(fixture, object, ink, 0, false);
            break;
        }
        case kSmooth:
        case kDepthCue: fill(kModeSmooth, color); break;
        case kSmoothLined: fill(kModeSmooth, color), DrawEdges(fixture, object, ink, 0, false); break;
        case kTextured: fill(kModeLitTexture, {1, 1, 1}); break;
        case kCartoon: fill(kModeCartoon, color); break;
        case kSketch: fill(kModeCartoon, color), DrawEdges(fixture, object, ink, 4, true); break;
        case kSeeThrough: context.SetOpacity(0.5f), fill(kModeSmooth, color); break;
        case kScreenDoor: context.SetSpanOptions(30), context.SetOpacity(0.5f), fill(kModeSmooth, color); break;
        case kLookCount: break;
    }
}

// All looks side by side, drawn by draw(fixture, look).
template <typename Draw>
TestPicture SheetOfLooks(int width, int height, int columns, Draw&& draw) {
    TestPicture texture(128, 128), sheet(width * columns, height * ((kLookCount + columns - 1) / columns));
    for (int y = 0; y < 128; ++y) {
        for (int x = 0; x < 128; ++x) texture.At(x, y) = (x / 16 + y / 16) % 2 ? 0xE8D0A0 : 0x8090C0;
    }
    const TVLPixelMap map = texture.Map();
    for (int look = 0; look < kLookCount; ++look) {
        RenderFixture fixture(width, height);
        TVLRenderContext& context = fixture.context;
        context.lights.push_back({.direction = {-1, 0.2f, 0.5f}, .color = {0.2f, 0.25f, 0.5f}});
        context.SetTexture(&map);
        context.SetZEnabled(look != kWireframe && look != kOutline);
        context.depthCue = look == kDepthCue;
        context.fogColor = {0.3f, 0.3f, 0.3f};
        context.fogNear = 3;
        context.fogScale = 1 / 2.0f;
        fixture.Begin();
        draw(fixture, Look(look));
        sheet.Insert(fixture.picture, look % columns * width, look / columns * height);
    }
    return sheet;
}

}  // namespace

void ExpectAsStored(const TestPicture& sheet, const std::string& name) {
    sheet.Save(name);
    EXPECT_EQ(host::testing::DifferenceFromStored(name, sheet.pixels.data(), sheet.width, sheet.height, sheet.width),
              "");
}

TEST(DisplayStyles, LookRight) {
    EdgedMesh ball(Sphere(32)), box(Box(1.5f));
    const auto draw = [&](RenderFixture& fixture, Look look) {
        fixture.SetMesh(box.mesh, 0.6f, 0.4f, {0.7f, 0, -0.6f});
        DrawObject(fixture, box, look, {0.3f, 0.7f, 0.4f});
        fixture.SetMesh(ball.mesh, 0.4f, 0.3f, {-0.5f, 0, 0});
        DrawObject(fixture, ball, look, {0.9f, 0.5f, 0.3f});
    };
    ExpectAsStored(SheetOfLooks(360, 280, 5, draw), "display_styles");
}

TEST(DisplayStyles, SuitTheFigure) {
    const GeomMeshPtr man = MeshFromObj(StandardFigureObj());
    GeomNormalizeSize(man.get());
    TestMesh mesh;
    std::vector<Vector3> faceNormals(man->numbElems);
    GeomElementNormals(man.get(), faceNormals.data());
    mesh.normals.resize(man->numbVerts);
    GeomVertexNormals(man.get(), faceNormals.data(), mesh.normals.data());
    for (const Vector3& point : man->Vertices()) {
        mesh.points.push_back(point * 3.4f);
        mesh.texCoords.insert(mesh.texCoords.end(), {point.x * 4, point.y * 4});
    }
    for (const GeomElement& element : man->Elements()) {
        for (int k = 2; k < element.count; ++k) mesh.triangles.push_back(FanTriangle(&man->sets[element.first], k));
    }
    EdgedMesh figure(std::move(mesh));
    const auto draw = [&](RenderFixture& fixture, Look look) {
        fixture.SetMesh(figure.mesh, 0.5f, 0.1f);
        DrawObject(fixture, figure, look, {0.9f, 0.65f, 0.5f});
    };
    ExpectAsStored(SheetOfLooks(400, 460, 5, draw), "figure_styles");
}

// Near and far, from all sides: the edges of a box are whole, and those of one inside of it stay hidden.
TEST(DisplayStyles, LinesLieOnTheirSurfaces) {
    EdgedMesh box(Box(1)), inside(Box(0.9f));
    const Vector3 ink{0.05f, 0.05f, 0.1f};
    for (const float distance : {1.8f, 4.0f, 9.0f}) {
        for (int i = 0; i < 12; ++i) {
            const auto draw = [&](EdgedMesh& lines, bool areTested) {
                RenderFixture fixture(300, 240, distance);
                fixture.Begin();
                fixture.context.SetCarriesLines(true);
                fixture.context.SetDisplayMode(kModeFlat);
                fixture.SetMesh(box.mesh, 0.5f * i, 0.37f * i);
                fixture.DrawMesh(box.mesh, {0.8f, 0.8f, 0.8f});
                fixture.SetMesh(lines.mesh, 0.5f * i, 0.37f * i);
                fixture.context.SetZEnabled(areTested);
                DrawEdges(fixture, lines, ink, 0, !areTested || &lines == &box);
                return fixture.picture.pixels;
            };
            const std::vector<uint32_t> seen = draw(box, true), whole = draw(box, false);
            int missing = 0;  // a few at the corners
            for (size_t k = 0; k < seen.size(); ++k) missing += seen[k] != whole[k];
            EXPECT_LT(missing, 20) << distance << " " << i;
            const std::vector<uint32_t> hidden = draw(inside, true);
            EXPECT_EQ(std::ranges::count(hidden, PackColor(ink)), 0) << distance << " " << i;
        }
    }
}
