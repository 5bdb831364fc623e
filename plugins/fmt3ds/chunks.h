// What 3D Studio files are made of: chunks of a 2-byte kind, a 4-byte length that counts these 6 bytes, and contents
// that may be chunks again. Numbers are little-endian, texts end with a zero byte.
#pragma once

#include <cstdint>

enum class Chunk : uint16_t {
    Version = 0x0002,
    FloatColour = 0x0010,
    Colour = 0x0011,
    LinearColour = 0x0012,
    LinearFloatColour = 0x0013,
    Percentage = 0x0030,
    FloatPercentage = 0x0031,  // 1 is all
    MasterScale = 0x0100,
    Background = 0x1200,
    Main = 0x4D4D,
    Editor = 0x3D3D,
    MeshVersion = 0x3D3E,

    Object = 0x4000,
    Mesh = 0x4100,
    Vertices = 0x4110,
    Faces = 0x4120,
    FaceMaterial = 0x4130,
    TextureVertices = 0x4140,
    SmoothingGroups = 0x4150,

    Material = 0xAFFF,
    MaterialName = 0xA000,
    Ambient = 0xA010,
    Diffuse = 0xA020,
    Specular = 0xA030,
    Shininess = 0xA040,
    ShininessStrength = 0xA041,
    Transparency = 0xA050,
    TransparencyFalloff = 0xA052,
    ReflectionBlur = 0xA053,
    SelfIllumination = 0xA084,
    FalloffIn = 0xA08A,
    Shading = 0xA100,
    MapName = 0xA300,
    TextureMap = 0xA200,
    BumpMap = 0xA230,
    ShininessMap = 0xA33C,
    SelfIlluminationMap = 0xA33D,
    BumpMask = 0xA344,
    ShininessMask = 0xA346,
    ReflectionMask = 0xA34C,

    Keyframer = 0xB000,
    ObjectNode = 0xB002,
};

constexpr size_t kChunkHead = 6;

enum StudioText : int16_t {
    kReadingText = 2,
    kWritingText,
    kNotReadText = 7,
    kNotWrittenText,
    kEmptyText,
    kTooOldText,
    kTooManyMaterialsText,
    kDamagedText,
    kRefusedText,
    kMeshRefusedText
};
