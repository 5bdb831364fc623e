// All that the record of a mesh holds beyond how its faces hang together is written by attribute plugs: positions,
// texture coordinates, colours, normals ... Each puts its own bits between those of the others whenever a vertex, a
// face or a vertex split is written. The record names them, so that a reader knows what follows.
//
// Everything is written twice. In the first pass the plugs' coders collect the numbers, and nothing of it is kept.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "cvkwriter/mesh/mesh_object.h"
#include "cvkwriter/stream/records.h"
#include "cvkwriter/umf/history.h"
#include "cvkwriter/umf/mesh_context.h"

namespace kvo {

struct UMFOutput {
    BitStream& stream;
    UMFMeshContext& mesh;
    bool uncompressed = false;  // numbers as they are; there is only one pass
};

// What a vertex split has done to the mesh.
struct UMFSplitState {
    Vertex *vertex = nullptr, *parent = nullptr;  // the new one, and the one that was split
    std::vector<Vertex*> bareVertices;            // further new ones
    int bareBeforeParent = -1;  // the parent is new itself and comes behind so many of them; -1: it is an old one
    std::vector<Face*> newFaces;
    std::vector<Face*> movedFaces;  // whose corner went from the parent to the new vertex
    std::vector<Vertex*> ring;      // around the new vertex, by their numbers; only when the split changes normals
    HistorySplit split;             // its new normals are not in the mesh yet
};

class UMFOPlug {
  public:
    virtual ~UMFOPlug() = default;
    // For readers that don't know the plug and want to skip its header.
    enum HeaderKind { kOneNumber = -6, kOneChunk = -8 };
    virtual std::optional<HeaderKind> Header() const = 0;

    virtual void BeginPass() {}                // forgets what the pass before has counted
    virtual void BeginMesh(UMFOutput& out) {}  // between the passes, behind the record's header
    virtual void PutVertex(UMFOutput& out, Vertex* parent, Vertex* vertex) {}  // the base mesh has no parents
    virtual void PutFace(UMFOutput& out, Face* face) {}
    virtual void AfterBaseMesh(UMFOutput& out) {}
    virtual void VertexSplit(UMFOutput& out, const UMFSplitState& split);  // puts its new vertices and faces
    virtual void EndMesh(UMFOutput& out) {}
};

// One that all readers know.
class UMFOCommonPlug : public UMFOPlug {
  public:
    std::optional<HeaderKind> Header() const override { return {}; }
};

struct UMFPlugList {
    struct Entry {
        const char* name;
        std::unique_ptr<UMFOPlug> plug;
    };
    std::vector<Entry> entries;
    void Add(const char* name, std::unique_ptr<UMFOPlug> plug) { entries.push_back({name, std::move(plug)}); }
};

// Adds the plugs that write one kind of data, if the object has any. It is at full detail.
struct UMFPlugFactory {
    virtual ~UMFPlugFactory() = default;
    virtual void CreateWriters(UMFPlugList& plugs, DuTrans& object, const WriterOptions& options) = 0;
};
struct UMFCoordFactory final : UMFPlugFactory {
    void CreateWriters(UMFPlugList& plugs, DuTrans& object, const WriterOptions& options) override;
};
struct UMFQualCurveFactory final : UMFPlugFactory {
    void CreateWriters(UMFPlugList& plugs, DuTrans& object, const WriterOptions& options) override;
};
struct UMFFaceColorFactory final : UMFPlugFactory {
    void CreateWriters(UMFPlugList& plugs, DuTrans& object, const WriterOptions& options) override;
};
struct UMFTxtFactory final : UMFPlugFactory {
    void CreateWriters(UMFPlugList& plugs, DuTrans& object, const WriterOptions& options) override;
};
struct UMFCreaseTxtFactory final : UMFPlugFactory {
    void CreateWriters(UMFPlugList& plugs, DuTrans& object, const WriterOptions& options) override;
};
struct UMFCreaseNormFactory final : UMFPlugFactory {
    void CreateWriters(UMFPlugList& plugs, DuTrans& object, const WriterOptions& options) override;
};
struct UMFPerObjectFactory final : UMFPlugFactory {
    void CreateWriters(UMFPlugList& plugs, DuTrans& object, const WriterOptions& options) override;
};

using UMFPlugRegistry = std::vector<std::unique_ptr<UMFPlugFactory>>;
void RegisterUmfPlugFactories(UMFPlugRegistry& registry);  // all of them, in the order of the file

void AddVertexColours(UMFPlugList& plugs, DuTrans& object, const WriterOptions& options);  // needs no factory

// Data of its own length: the number of bits, then the bits. Empties the source.
void FlushChunk(BitStream& source, BitStream& target);

}  // namespace kvo
