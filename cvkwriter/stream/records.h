// A file is a tree of named records. Each has the same frame, so that a reader can skip what it does not know: name,
// length of the body in bits, body, zero bits to the next byte.
#pragma once

#include <cfloat>
#include <cstdint>
#include <optional>
#include <vector>

#include "cvkwriter/mesh/vectors.h"
#include "cvkwriter/stream/bit_stream.h"

namespace kvo {

class RFPlug {
  public:
    explicit RFPlug(const char* name) : name_(name) {}
    virtual ~RFPlug() = default;
    const char* Name() const { return name_; }

  private:
    const char* name_;
};

// A record that can be written.
class RFOPlug : public RFPlug {
  public:
    using RFPlug::RFPlug;
    virtual void WriteBody(BitStream& stream) = 0;

    void WriteFramed(BitStream& stream);

    // The same in two halves, for groups, which write all heads first.
    struct Frame {
        uint64_t lengthPosition = 0;
        bool wasHeld = false;
    };
    Frame BeginFramed(BitStream& stream);
    void EndFramed(BitStream& stream, const Frame& frame);
};

// Puts the length of a body into its frame.
void PatchBodyLength(BitStream& stream, uint64_t lengthPosition, uint64_t bits);

// What goes into a file, and how. The writer uses the defaults.
struct WriterOptions {
    // Data of a mesh's record
    bool coordinates = true;
    bool textureCoords = true;
    bool vertexColours = true;      // of the object's colour array
    bool vertexSlotColours = true;  // of the colours kept in the vertices
    bool faceColours = true;
    bool transform = true;
    bool overallMaterial = true;
    bool normals = true;
    bool materialGroups = true;
    bool displaySettings = true;
    bool exactRing = true;    // new faces name their exact place around a vertex; also version B = 1 of the file
    bool oldVersion = false;  // version 1, 0, without material groups
    bool uncompressed = false;
    int32_t baseFaceCount = 0;  // of the mesh that comes first; 0 = the coarsest
    int32_t coordinatePrecision = 10;
    int32_t textureSteps = 8;  // for each texel
    int32_t normalType = 0;
    float creaseAngle = 60;  // degrees

    // Textures
    bool textures = true;       // of whole objects; those of material groups always go into the file
    bool texturesLast = false;  // after all meshes, not each after its mesh

    // The tree
    bool boundingSphere = true;
    bool boundingBox = true;
    std::optional<Box> box;       // of all meshes; none: it is computed
    int32_t multiplexLevel = 50;  // above 1: the records of the meshes are interleaved
    bool proportional = false;    // interleaved by what is left of each, not in turns
    int32_t chunkSize = 256;      // bytes of a record at a time
    std::vector<RFOPlug*> headerRecords, extraRecords, trailerRecords;  // not owned
};

}  // namespace kvo
