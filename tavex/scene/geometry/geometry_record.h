// Meshes in binary form: 'ACTR' resources and geometry files. One file holds one or more named meshes. All numbers are
// little-endian in a geometry file and big-endian in a resource file; SwapGeometryRecords turns one into the other.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "tavex/scene/geometry/mesh.h"

struct GeometryRecord {
    std::string name;  // at most 16 characters are written
    GeomMeshPtr mesh;
};

// All meshes of little-endian data, moved by the offset. When the data is damaged the list is empty and the problem
// says where.
std::vector<GeometryRecord> ReadGeometryRecords(std::span<const uint8_t> data, const Vector3& offset,
                                                std::string* problem = nullptr);

std::vector<uint8_t> WriteGeometryRecords(std::span<const GeometryRecord> records);

// Turns the byte order of every number in place. The direction tells which order the data is in now: counts have to be
// read on the way. False when the data is damaged; what came before is turned then.
bool SwapGeometryRecords(std::span<uint8_t> data, bool fromBigEndian);
