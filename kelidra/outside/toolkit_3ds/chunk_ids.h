// A 3D Studio file is a tree of chunks: a 16-bit id, the 32-bit length of the whole chunk, its data, its children.
#pragma once

#include <cstddef>
#include <cstdint>

namespace kelidra {

constexpr size_t kChunkHeaderSize = 6;
constexpr uint16_t kNoParentNode = 0xFFFF;
constexpr float kLensTimesFieldOfView = 2400;  // millimetres and degrees

enum class Chunk : uint16_t {
    Version = 0x0002,
    ColourFloats = 0x0010,
    ColourBytes = 0x0011,
    LinearColourBytes = 0x0012,
    LinearColourFloats = 0x0013,
    PercentWord = 0x0030,
    PercentFloat = 0x0031,
    MasterScale = 0x0100,
    Main = 0x4D4D,

    Editor = 0x3D3D,
    MeshVersion = 0x3D3E,
    NamedObject = 0x4000,
    Mesh = 0x4100,
    Vertices = 0x4110,
    Faces = 0x4120,
    MaterialGroup = 0x4130,
    TexVertices = 0x4140,
    Smoothing = 0x4150,
    MeshMatrix = 0x4160,
    Camera = 0x4700,

    Material = 0xAFFF,
    MaterialName = 0xA000,
    Ambient = 0xA010,
    Diffuse = 0xA020,
    Specular = 0xA030,
    ShininessStrength = 0xA041,
    Transparency = 0xA050,
    TwoSided = 0xA081,
    SelfIllumination = 0xA084,
    Shading = 0xA100,
    TextureMap = 0xA200,
    MapName = 0xA300,
    MapTiling = 0xA351,

    Keyframer = 0xB000,
    ObjectNode = 0xB002,
    LastNodeKind = 0xB007,
    Segment = 0xB008,
    CurrentFrame = 0xB009,
    KeyframerHeader = 0xB00A,
    NodeHeader = 0xB010,
    InstanceName = 0xB011,
    Pivot = 0xB013,
    Bounds = 0xB014,
    PositionTrack = 0xB020,
    RotationTrack = 0xB021,
    ScaleTrack = 0xB022,
    MorphTrack = 0xB026,
    NodeId = 0xB030,
};

}  // namespace kelidra
