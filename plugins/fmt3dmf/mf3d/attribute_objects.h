// What says how shapes look and where they stand: attributes, images, styles and transforms.
#pragma once

#include "plugins/fmt3dmf/mf3d/objects.h"

// A kind with one field.
template <typename Field>
struct MF3DSingle : MF3DObject {
    Field value = {};

    void Fields(MF3DFormatOps& io) { io.Value(value); }
};
using MF3DUV = std::array<float, 2>;
using MF3DVectorObject = MF3DSingle<Vector3>;  // also a point or a colour
using MF3DUVObject = MF3DSingle<MF3DUV>;
using MF3DStringObject = MF3DSingle<MF3DString>;

// The sets that follow it belong to the listed vertices (or faces), or to all others.
struct MF3DAttributeSetList : MF3DObject {
    static constexpr uint32_t kExclude = 1;
    uint32_t objectCount = 0;
    MF3DEnum<kPackingWords> packing;
    MF3DArray<uint32_t> indices;

    void Fields(MF3DFormatOps& io);
};

struct MF3DClearColor : MF3DVectorObject {
    void Fields(MF3DFormatOps& io);
};

struct MF3DImageMask : MF3DObject {
    uint32_t width = 0, height = 0, rowBytes = 0;
    MF3DArray<uint8_t> image;

    void Fields(MF3DFormatOps& io);
};

struct MF3DPixmapTexture : MF3DImageMask {
    uint32_t pixelSize = 0;
    MF3DEnum<kPixelTypeWords> pixelType;
    MF3DEnum<kEndianWords> bitOrder, byteOrder;

    void Fields(MF3DFormatOps& io);
};

struct MF3DUnicode : MF3DObject {
    MF3DArray<uint8_t> characters;

    void Fields(MF3DFormatOps& io);
};

struct MF3DUnknownBinary : MF3DObject {
    int32_t objectType = 0;
    MF3DEnum<kEndianWords> byteOrder;
    MF3DArray<uint8_t> data;

    void Fields(MF3DFormatOps& io);
};

struct MF3DSubdivisionStyle : MF3DObject {
    MF3DEnum<kSubdivisionWords> method;
    std::array<uint32_t, 2> steps = {};  // of the constant method
    float size = 0;                      // of the others

    void Fields(MF3DFormatOps& io);
};

// For points that are rows: the translation is in the last row.
template <size_t size>
struct MF3DMatrix : MF3DObject {
    std::array<std::array<float, size>, size> rows = {};

    void Fields(MF3DFormatOps& io) {
        io.NewLine();
        for (auto& row : rows) io.Value(row), io.NewLine();
    }
};

using MF3DAxis = MF3DEnum<kAxisWords>;
using MF3DQuaternion = MF3DPlain<float, float, float, float>;      // w, x, y, z
using MF3DRotate = MF3DPlain<MF3DAxis, float>;                     // radians
using MF3DRotateAboutPoint = MF3DPlain<MF3DAxis, float, Vector3>;  // radians, the point
using MF3DRotateAboutAxis = MF3DPlain<Vector3, Vector3, float>;    // origin, direction, radians
