// The attribute plugs by themselves: what they write for the mesh of an object, and when they are there at all.
#include <gtest/gtest.h>

#include "cvkwriter/testing/number_reader.h"
#include "cvkwriter/umf/attribute_plugs.h"
#include "cvkwriter/umf/object_plugs.h"

namespace kvo {
namespace {

std::string NamesOf(const UMFPlugList& plugs) {
    std::string names;
    for (const auto& entry : plugs.entries) names += std::string(names.empty() ? "" : " ") + entry.name;
    return names;
}

// A quad of two triangles and a third one beside it
struct Written {
    DuTrans object;
    WriterOptions options;
    UMFPlugList plugs;
    MemBitStream stream;
    std::vector<std::array<int, 3>> faces;  // the vertices' places in the object's lists, in the order of the file
    std::vector<int> vertices;

    Written() {
        object.positions = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {2, 0, 0}};
        object.SetMesh(std::make_unique<DuTriang>());
    }
    void Build() { object.SetTriangles({{0, 1, 2}, {0, 2, 3}, {1, 4, 2}}); }

    void Write(UMFPlugFactory&& factory) {
        factory.CreateWriters(plugs, object, options);
        if (plugs.entries.empty()) return;
        UMFOPlug& plug = *plugs.entries[0].plug;
        for (const bool writing : {false, true}) {
            if (!writing && options.uncompressed) continue;
            UMFMeshContext mesh;
            mesh.SetMesh(object.Mesh());
            UMFOutput out = {stream, mesh, options.uncompressed};
            stream.Reset(BitStream::kWrite);
            faces.clear(), vertices.clear();
            plug.BeginPass();
            if (writing) plug.BeginMesh(out);
            for (Vertex* vertex : object.Mesh()->Vertices()) {
                vertices.push_back(vertex->index);
                mesh.RegisterVertex(vertex);
                plug.PutVertex(out, nullptr, vertex);
            }
            for (Face* face : object.Mesh()->Faces()) {
                std::array<int, 3>& corners = faces.emplace_back();
                for (int k = 0; k < 3; ++k) corners[size_t(k)] = mesh.OldVertexIndex(face->vertices[k]);
                plug.PutFace(out, face);
            }
        }
        stream.Reset(BitStream::kRead);
    }
};

Ref<TxtInfo> Texture(int width, int height, int id) {
    Ref<TxtInfo> texture(new TxtInfo);
    texture->image = std::make_shared<Snap>(width, height, 3);
    texture->writeId = id;
    return texture;
}

TEST(TexturePlugs, KeepCoordinatesToAPartOfATexel) {
    for (const bool uncompressed : {false, true}) {
        SCOPED_TRACE(uncompressed);
        Written written;
        written.options.uncompressed = uncompressed;
        written.Build();
        written.object.texCoords = {{0, 0}, {0.5f, 0}, {0.5f, 0.25f}, {0, 0.25f}, {1, 0.125f}};
        written.object.texture = Texture(64, 32, 4);
        written.Write(UMFTxtFactory());
        ASSERT_EQ(NamesOf(written.plugs), uncompressed ? "no_compr::t" : "t");

        BitStream& stream = written.stream;
        EXPECT_EQ(stream.GetVarUInt(), 5u);
        float min[2] = {}, step[2] = {1, 1};
        RangeTreeReader readers[2];
        if (!uncompressed) {
            float max[2];
            for (float* box : {min, max})
                for (int i = 0; i < 2; ++i) box[i] = stream.GetFloat();
            const uint32_t bits[2] = {stream.GetBits(5), stream.GetBits(5)};
            EXPECT_EQ(bits[0], 10u);  // 64 texels of 8 steps
            EXPECT_EQ(bits[1], 7u);
            for (int i = 0; i < 2; ++i) step[i] = (max[i] - min[i]) / float((1 << bits[i]) - 1);
            RangeTreeReader unused;
            for (RangeTreeReader* reader : {&unused, &unused, &readers[0], &readers[1]}) reader->ReadHeader(stream);
        }
        for (const int vertex : written.vertices) {
            const Vec2& wanted = written.object.texCoords[size_t(vertex)];
            for (int i = 0; i < 2; ++i) {
                const float read = uncompressed ? stream.GetFloat() : min[i] + float(readers[i].Next(stream)) * step[i];
                EXPECT_NEAR(read, i ? wanted.v : wanted.u, 1.0f / 8 / 32);
            }
        }
        EXPECT_EQ(stream.BitsLeft(), 0u);
    }
    Written noTexture;
    noTexture.Build();
    noTexture.object.texCoords.resize(5);
    noTexture.Write(UMFTxtFactory());
    EXPECT_EQ(NamesOf(noTexture.plugs), "");
}

TEST(TexturePlugs, NameSharedCornersOfAMaterialGroup) {
    Written written;
    auto set = std::make_unique<MaterialGroupSet>();
    set->textured = true;
    set->Attach(written.object.Mesh());
    MaterialGroupSet& groups = *set;
    written.object.SetMaterialGroups(std::move(set));
    written.Build();
    groups.texCoords = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    groups.groups.resize(2);
    groups.groups[0].texture = Texture(16, 16, 2);
    groups.groups[1].material = {.colours = {0, 0x102030}, .flags = 2};
    for (Face* face : written.object.Mesh()->Faces()) {
        *face->Words(groups.groupSlot) = face->index == 2;
        for (int k = 0; k < 3; ++k) face->Words(groups.cornerSlot)[k] = face->vertices[k]->index % 4;
    }
    written.Write(UMFCreaseTxtFactory());
    ASSERT_EQ(NamesOf(written.plugs), "T");

    BitStream& stream = written.stream;
    EXPECT_EQ(stream.GetVarUInt(), 2u);
    EXPECT_EQ(stream.GetBits(2), 2u);  // no material, but a texture
    EXPECT_EQ(stream.GetVarUInt(), 2u);
    for (const float edge : {0, 0, 1, 1}) EXPECT_EQ(stream.GetFloat(), edge);
    EXPECT_EQ(stream.GetBits(5), 8u);
    EXPECT_EQ(stream.GetBits(5), 8u);
    RangeTreeReader readers[2], unused;
    for (RangeTreeReader* reader : {&readers[0], &readers[1], &unused, &unused}) reader->ReadHeader(stream);
    EXPECT_TRUE(stream.GetBit());
    EXPECT_EQ(stream.GetBits(7), 2u);
    EXPECT_EQ(stream.GetBits(24), 0x102030u);
    EXPECT_FALSE(stream.GetBit());

    std::vector<Vec2> known;
    for (const std::array<int, 3>& face : written.faces) {
        const bool beside = face[0] == 4 || face[1] == 4 || face[2] == 4;
        ASSERT_EQ(GetBounded(stream, 0, 2), beside);
        if (beside) continue;
        for (const int vertex : face) {
            const size_t place = size_t(GetBounded(stream, 0, int(known.size()) + 1));
            if (place == known.size()) {
                const float u = float(readers[0].Next(stream)) / 255;
                known.push_back({u, float(readers[1].Next(stream)) / 255});
            }
            EXPECT_EQ(known[place], groups.texCoords[size_t(vertex)]);
        }
    }
    EXPECT_EQ(known.size(), 4u);
    EXPECT_EQ(stream.BitsLeft(), 0u);
}

TEST(CreaseNormalPlug, SaysHowNormalsAreMade) {
    enum Kind { kAngle, kGroups, kExplicit, kNoSet };
    const struct {
        const char* what;
        Kind set;
        int type;
        bool exactRing, materials;
        int kind;  // -1: nothing is written
        float creaseAngle;
    } cases[] = {
        {"nothing is known of normals", kNoSet, 0, true, false, -1, 0},
        {"an angle is asked for", kNoSet, 2, true, false, 0, 60},
        {"the object's angle", kAngle, 0, true, false, 0, 45},
        {"its smoothing groups", kGroups, 0, true, false, 1, 0},
        {"its normals", kExplicit, 0, true, false, 2, 0},
        {"its normals are asked for", kAngle, 1, true, false, 2, 0},
        {"none are asked for", kAngle, 3, true, false, -1, 0},
        {"material groups in an older file", kNoSet, 0, false, true, 0, 180},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Written written;
        written.options.normalType = c.type;
        written.options.exactRing = c.exactRing;
        CreaseNormalSet* normals = nullptr;
        if (c.set != kNoSet) {
            auto set = std::make_unique<CreaseNormalSet>();
            normals = set.get();
            if (c.set == kGroups) set->UseSmoothingGroups();
            set->SetAngleBased(c.set == kAngle);
            set->creaseAngle = 45;
            set->mergeAngle = 3;
            set->Attach(written.object.Mesh());
            written.object.SetCreaseNormals(std::move(set));
        }
        if (c.materials) written.object.SetMaterialGroups(std::make_unique<MaterialGroupSet>());
        written.Build();
        if (normals) normals->normals = {{0, 0, 1}, {1, 0, 0}};
        for (Face* face : written.object.Mesh()->Faces()) {
            if (c.set == kGroups) *face->Words(normals->smoothingSlot) = face->index == 1 ? 5 : 6;
            for (int k = 0; normals && k < 3; ++k) face->Words(normals->normalSlot)[k] = face->index == 1;
        }
        written.Write(UMFCreaseNormFactory());
        ASSERT_EQ(NamesOf(written.plugs), c.kind < 0 ? "" : "aN");
        if (c.kind < 0) continue;

        BitStream& stream = written.stream;
        EXPECT_EQ(stream.GetBits(4), uint32_t(c.kind));
        if (c.kind < 2) {
            EXPECT_EQ(stream.GetFloat(), normals ? 3 : 2);
        }
        if (c.kind == 0) {
            EXPECT_EQ(stream.GetFloat(), c.creaseAngle);
        }
        if (c.kind == 1) {  // faces come last first: 6, 5, 6
            SymbolReader reader(-1);
            reader.ReadHeader(stream);
            EXPECT_EQ(reader.Next(stream), -1);
            EXPECT_EQ(stream.GetBits(32), 6u);
            EXPECT_EQ(reader.Next(stream), -1);
            EXPECT_EQ(stream.GetBits(32), 5u);
            EXPECT_EQ(reader.Next(stream), 0);
        }
        if (c.kind == 2) {
            std::vector<float> first;  // x of each normal
            for (const int wanted : {0, 0, 0, 1, 1, 1, 0, 0, 0}) {
                const size_t place = size_t(GetBounded(stream, 0, int(first.size()) + 1));
                if (place == first.size()) {
                    first.push_back(stream.GetFloat());
                    stream.Skip(64);
                }
                EXPECT_EQ(first[place], float(wanted));
            }
        }
        EXPECT_EQ(stream.BitsLeft(), 0u);
    }
}

TEST(FacePlugs, WriteColoursAsRedAndWhatDiffersFromIt) {
    for (const bool uncompressed : {false, true}) {
        Written written;
        written.options.uncompressed = uncompressed;
        const int slot = written.object.faceColourSlot = written.object.Mesh()->ReserveFaceAttribute(4);
        written.Build();
        const uint32_t colours[] = {0xFFFFFF, 0x0000FF, 0xFF0000};
        for (Face* face : written.object.Mesh()->Faces()) *face->Words(slot) = int32_t(colours[face->index]);
        written.Write(UMFFaceColorFactory());
        ASSERT_EQ(NamesOf(written.plugs), uncompressed ? "no_compr::fc" : "fc");
        SymbolReader readers[3];
        if (!uncompressed)
            for (SymbolReader& reader : readers) reader.ReadHeader(written.stream);
        for (int i = 2; i >= 0; --i) {
            if (uncompressed) {
                EXPECT_EQ(written.stream.GetBits(32), colours[i]);
                continue;
            }
            const int red = readers[0].Next(written.stream), green = red - readers[1].Next(written.stream);
            const int blue = red - readers[2].Next(written.stream);
            EXPECT_EQ(uint32_t(red | green << 8 | blue << 16), colours[i]);
        }
        EXPECT_EQ(written.stream.BitsLeft(), 0u);
    }
}

TEST(ObjectPlugs, WriteWhatDiffersFromTheUsual) {
    Written plain;
    UMFPerObjectFactory().CreateWriters(plain.plugs, plain.object, plain.options);
    EXPECT_EQ(NamesOf(plain.plugs), "");

    Written written;
    written.object.flags |= DuTrans::kNoNormals | DuTrans::kDisplay2;
    written.object.material = std::make_unique<MaterialRecord>();
    written.object.transform.translation = {1, 2, 3};
    written.object.properties = std::make_unique<PropertyDictionary>();
    written.object.properties->Set("name", "Ann");
    UMFPerObjectFactory().CreateWriters(written.plugs, written.object, written.options);
    ASSERT_EQ(NamesOf(written.plugs), "ds m xf vp");

    UMFMeshContext mesh;
    UMFOutput out = {written.stream, mesh};
    written.stream.Reset(BitStream::kWrite);
    for (const auto& entry : written.plugs.entries) entry.plug->BeginMesh(out);
    BitStream& stream = written.stream;
    stream.Reset(BitStream::kRead);
    EXPECT_EQ(stream.GetVarUInt(), 5u);
    EXPECT_EQ(stream.GetBits(7), 0u);
    EXPECT_EQ(stream.GetVarUInt(), 8 * 32u);
    for (const float value : {0, 0, 0, 1, 1, 2, 3, 1}) EXPECT_EQ(stream.GetFloat(), value);
    stream.GetVarUInt();
    EXPECT_EQ(stream.GetVarUInt(), 1u);
    EXPECT_EQ(ReadString(stream, false), "name");
    EXPECT_EQ(ReadString(stream, false), "Ann");
    EXPECT_EQ(stream.BitsLeft(), 0u);
}

TEST(ObjectPlugs, WriteOnlyTheColoursThatAMaterialHas) {
    MemBitStream stream;
    stream.Reset(BitStream::kWrite);
    PutMaterial(stream, {.colours = {1, 2, 3, 0x80000004}, .flags = 0x40 | 0x20 | 0x10 | 8 | 1, .shininess = 128});
    stream.Reset(BitStream::kRead);
    EXPECT_EQ(stream.GetBits(7), 0x39u);
    EXPECT_EQ(stream.GetBits(32), 1u);
    EXPECT_EQ(stream.GetBits(32), 0x80000004u);
    EXPECT_EQ(stream.GetBits(7), 127u);
    EXPECT_EQ(stream.BitsLeft(), 0u);
}

}  // namespace
}  // namespace kvo
