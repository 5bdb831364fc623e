// Reading geometry, and deforming a mesh that is much finer than the figure's.
#include <benchmark/benchmark.h>

#include "tavex/scene/deform/joint_bend.h"
#include "tavex/scene/deform/morph_target.h"
#include "tavex/scene/geometry/testing/test_meshes.h"
#include "tavex/scene/testing/small_figure.h"

namespace {

// 3 MB of text: a net of 32,000 quads with texture coordinates.
std::string NetObj() {
    constexpr int kSide = 179;
    std::string text;
    char line[100];
    auto add = [&](int length) { text.append(line, size_t(length)); };
    for (int y = 0; y <= kSide; ++y)
        for (int x = 0; x <= kSide; ++x)
            add(std::snprintf(line, sizeof(line), "v %.6f %.6f %.6f\nvt %.6f %.6f\n", x * 0.0131, y * 0.0171,
                              x * y % 100 * 0.001, x / 179.0, y / 179.0));
    for (int y = 0; y < kSide; ++y) {
        for (int x = 0; x < kSide; ++x) {
            const int a = y * (kSide + 1) + x + 1, b = a + kSide + 1;
            add(std::snprintf(line, sizeof(line), "f %d/%d %d/%d %d/%d %d/%d\n", a, a, a + 1, a + 1, b + 1, b + 1, b,
                              b));
        }
    }
    return text;
}

void ReadObj(benchmark::State& state) {
    const std::string text = NetObj();
    std::FILE* file = std::tmpfile();
    std::fwrite(text.data(), 1, text.size(), file);
    for (auto _ : state) {
        std::rewind(file);
        DisposeGeomMesh(ReadObjStream(file));
    }
    std::fclose(file);
}
BENCHMARK(ReadObj)->Unit(benchmark::kMillisecond);

// Three bends, three twists and four morph targets on 20,000 vertices.
void DeformByTenChannels(benchmark::State& state) {
    SmallFigure test;
    actor *upper = test.Part("lShldr"), *part = test.Part("lForeArm");
    const Vector3 joint = part->origin;
    part->SetGeometry(NewTube(joint, part->endPoint, 0.03f, 200, 100));
    for (int id = kJointXId; id <= kTwistZId; ++id) {
        auto* channel = NewObject<CJointChannel>(kJointChannel, &test.scene);
        channel->Setup(upper, "joint", 1, id, part, 0, part->geometry, &joint, 140, 40, -40, -140, joint.x,
                       joint.x + 0.1f);
        part->AddChannel(channel);
    }
    for (int i = 0; i < 4; ++i) {
        const GeomMeshPtr target(CopyGeomMesh(part->geometry));
        for (Vector3& vertex : target->Vertices()) vertex.y *= 1.1f;
        auto* channel = NewObject<targetGeom>(kTargetGeomChannel, &test.scene);
        channel->Setup("morph", 1, kTargetGeomId, part, 0, target.get());
        channel->SetValue(0.5f);
        part->AddChannel(channel);
    }
    test.Turn("lForeArm", 0, 30);
    test.Turn("lForeArm", 1, -80);
    test.Turn("lForeArm", 2, 20);

    std::vector<Vector3> vertices(part->geometry->numbVerts);
    for (auto _ : state) {
        std::copy_n(part->geometry->verts, vertices.size(), vertices.begin());
        part->DeformByChannels(vertices.data(), int(vertices.size()));
        benchmark::ClobberMemory();
    }
}
BENCHMARK(DeformByTenChannels)->Unit(benchmark::kMicrosecond);

}  // namespace
