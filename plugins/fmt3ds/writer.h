// Writes the scene as a 3D Studio file: a material for each one of the scene, and a mesh for each object.
#pragma once

#include <string>
#include <vector>

#include "plugins/fmt3ds/chunks.h"
#include "plugins/host_interface/suites.h"
#include "plugins/kit/buffered_file.h"

int32_t Export3ds(const FileFormatMessage& message);

// Chunks lie within each other as the blocks of the program that writes them do. A failure shows when the file is
// committed.
class ChunkWriter {
  public:
    explicit ChunkWriter(BufferedFile& file) : file(file) {}

    class Open {  // the chunk ends with the block
      public:
        Open(ChunkWriter& writer, Chunk kind) : writer(writer) { writer.BeginChunk(kind); }
        ~Open() { writer.EndChunk(); }
        Open(const Open&) = delete;

      private:
        ChunkWriter& writer;
    };

    void Put(auto number) {
        static_assert(std::endian::native == std::endian::little);
        PutBytes(&file, &number, sizeof number);
    }
    void PutText(const std::string& text) { PutBytes(&file, text.c_str(), int32_t(text.size() + 1)); }
    void PutNumber(Chunk kind, auto number) {
        const Open chunk(*this, kind);
        Put(number);
    }

  private:
    using ChunkStack = std::vector<int32_t>;  // where the open ones begin

    void BeginChunk(Chunk kind);
    void EndChunk();

    BufferedFile& file;
    ChunkStack starts;
};

struct StudioMesh {
    struct Vertex {
        Vector3 place;
        GeomTexVertex texture;  // v from the top
    };
    struct Face {
        std::array<int32_t, 3> corners = {};
        uint16_t flags = 0;
        int32_t photometry = 0;  // 0: none
        uint32_t smoothing = 1;  // a bit for each group
    };
    std::vector<Vertex> vertices;
    std::vector<Face> faces;
};

// The format counts with 16 bits: a larger mesh is cut into several.
constexpr size_t kMostInStudioMesh = 65535;
std::vector<StudioMesh> CutIntoParts(StudioMesh mesh, size_t most = kMostInStudioMesh);
