// Writes the scene as a 3D Studio file: a material for each one of the scene, and a mesh for each object.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "plugins/fmt3ds/chunks.h"
#include "plugins/host_interface/suites.h"

int32_t Export3ds(const FileFormatMessage& message);

// Builds the file in memory. Chunks lie within each other as the blocks of the program that writes them do.
class ChunkWriter {
  public:
    class Open {  // the chunk ends with the block
      public:
        explicit Open(ChunkWriter& writer, Chunk kind);
        ~Open();
        Open(const Open&) = delete;

      private:
        ChunkWriter& writer;
        size_t start;
    };

    void Put(auto number) {
        static_assert(std::endian::native == std::endian::little);
        bytes.append(reinterpret_cast<const char*>(&number), sizeof number);
    }
    void PutText(std::string_view text) { bytes.append(text) += '\0'; }
    void PutNumber(Chunk kind, auto number) {
        const Open chunk(*this, kind);
        Put(number);
    }
    const std::string& Bytes() const { return bytes; }

  private:
    std::string bytes;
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
