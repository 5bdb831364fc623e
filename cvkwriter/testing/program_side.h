// The interfaces that the program implements, and a mesh to build.
#pragma once

#include <string>
#include <vector>

#include "cvkwriter/public/cvk_interfaces.h"

namespace kvo {

struct ProgramTexture : ICvkTexture {
    std::string name = "skin";
    int32_t width = 8, height = 8, components = 3;
    std::vector<uint8_t> row;

    const char* GetName() override { return name.c_str(); }
    bool IsValid() override { return true; }
    void GetSize(int32_t* w, int32_t* h, int32_t* c) override { *w = width, *h = height, *c = components; }
    const void* GetRow(int32_t y) override {
        row.assign(size_t(width) * components, uint8_t(y * 10));
        return row.data();
    }
    int32_t GetKind() override { return 1; }
    int32_t GetQuality() override { return 85; }
    bool GetFlag6() override { return false; }
    bool GetFlag7() override { return true; }
    void GetFlags8(int32_t* first, int32_t* second) override { *first = 1, *second = 0; }
    bool GetFlag9() override { return false; }
    void* QueryInterface(const CvkIdentifier*) override { return nullptr; }
};

struct ProgramMaterial : ICvkMaterial {
    bool hasColours = true;
    int32_t shininess = 40;

    bool Colour(float* rgb) const { return hasColours ? rgb[0] = 1, rgb[1] = 0.5f, rgb[2] = 7, true : false; }
    const char* GetName() override { return "cloth"; }
    bool GetDiffuse(float* rgb) override { return Colour(rgb); }
    bool GetSpecular(float* rgb) override { return Colour(rgb); }
    bool GetAmbient(float* rgb) override { return false; }
    bool GetColour4(float* rgb) override { return false; }
    bool GetInt(int32_t* value) override { return hasColours ? *value = shininess, true : false; }
};

struct ProgramList : ICvkObjectList {
    std::vector<ICvkObject*> objects;
    int32_t references = 0;

    int32_t AddRef() override { return ++references; }
    int32_t Release() override { return --references; }
    void* QueryInterface(const CvkIdentifier*) override { return nullptr; }
    int32_t GetCount() override { return int32_t(objects.size()); }
    ICvkObject* GetItem(int32_t index) override { return objects[index]; }
};

struct ProgramStream : ICvkOutputStream {
    std::vector<uint8_t> bytes;
    int calls = 0;

    int32_t Write(const void* data, int32_t count) override {
        ++calls;
        bytes.insert(bytes.end(), static_cast<const uint8_t*>(data), static_cast<const uint8_t*>(data) + count);
        return count;
    }
    void Flush() override {}
};

// A sheet of squares, each of two triangles, bent a little.
struct Sheet {
    std::vector<float> positions, texCoords;
    std::vector<int32_t> triangles;

    explicit Sheet(int squares) {
        const int side = squares + 1;
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x) {
                positions.insert(positions.end(), {float(x), float(y), float((x * x + 3 * y) % 7) * 0.2f});
                texCoords.insert(texCoords.end(), {float(x) / squares, float(y) / squares});
            }
        for (int y = 0; y < squares; ++y)
            for (int x = 0; x < squares; ++x) {
                const int a = y * side + x, b = a + side;
                triangles.insert(triangles.end(), {a, a + 1, b, a + 1, b + 1, b});
            }
    }
    int32_t Vertices() const { return int32_t(positions.size() / 3); }
    int32_t Triangles() const { return int32_t(triangles.size() / 3); }
    void Give(ICvkObjectBuilder& builder) const {
        builder.SetPositions(positions.data(), Vertices());
        builder.SetTriangles(triangles.data(), Triangles());
    }
};

}  // namespace kvo
