#include "plugins/fmt3dmf/mf3d/attribute_objects.h"

void MF3DAttributeSetList::Fields(MF3DFormatOps& io) {
    io.NewLine();
    io.Values(objectCount, packing);
    const uint32_t count = io.Count(indices.size());
    Require(count <= objectCount, kMF3DTooManyIndices);
    if (count) io.NewLine();
    io.Row(indices, count);
    io.NewLine();
}

void MF3DClearColor::Fields(MF3DFormatOps& io) {
    if (float alpha = 0; io.BytesLeft() == sizeof alpha + sizeof value) io.Value(alpha);
    io.Value(value);
}

void MF3DImageMask::Fields(MF3DFormatOps& io) {
    io.NewLine();
    io.Values(width, height, rowBytes);
    io.Raw(image, uint64_t(height) * rowBytes);
}

void MF3DPixmapTexture::Fields(MF3DFormatOps& io) {
    io.NewLine();
    io.Values(width, height, rowBytes);
    Require(height && rowBytes, kMF3DEmptyImage);
    io.NewLine();
    io.Values(pixelSize, pixelType);
    io.NewLine();
    io.Values(bitOrder, byteOrder);
    io.Raw(image, uint64_t(height) * rowBytes);
}

void MF3DUnicode::Fields(MF3DFormatOps& io) {
    io.NewLine();
    io.Raw(characters, io.Count(characters.size()));
}

void MF3DUnknownBinary::Fields(MF3DFormatOps& io) {
    io.NewLine();
    io.Value(objectType);
    const uint32_t size = io.Count(data.size());
    io.Value(byteOrder);
    io.Raw(data, size);
}

void MF3DSubdivisionStyle::Fields(MF3DFormatOps& io) {
    constexpr uint32_t kConstant = 0;
    io.Value(method);
    method.value == kConstant ? io.Value(steps) : io.Value(size);
}
