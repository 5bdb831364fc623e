// The words that stand for enumerations and flags in the text form.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

struct MF3DKeyword {
    uint32_t value = 0;
    std::string_view word;
};
using MF3DKeywords = std::span<const MF3DKeyword>;

// What is not in the table is a failure. Case does not count, here or in any other name of a file.
std::string_view MF3DKeywordForValue(MF3DKeywords table, uint32_t value);
uint32_t MF3DValueForKeyword(MF3DKeywords table, std::string_view word);
bool MF3DNamesDiffer(std::string_view a, std::string_view b);

inline constexpr MF3DKeyword kBooleanWords[] = {{0, "False"}, {1, "True"}};
inline constexpr MF3DKeyword kFileFlagWords[] = {{0, "Normal"}, {1, "Stream"}, {2, "Database"}};
inline constexpr MF3DKeyword kPackingWords[] = {{0, "Include"}, {1, "Exclude"}};
inline constexpr MF3DKeyword kCapWords[] = {{0, "None"}, {1, "Bottom"}, {2, "Top"}};
inline constexpr MF3DKeyword kGroupStateWords[] = {{0, "None"},          {1, "Inline"},           {2, "DoNotDraw"},
                                                   {4, "NoBoundingBox"}, {8, "NoBoundingSphere"}, {16, "DoNotPick"}};
inline constexpr MF3DKeyword kBoundaryWords[] = {{0, "Wrap"}, {1, "Clamp"}};
inline constexpr MF3DKeyword kFallOffWords[] = {{0, "None"}, {1, "Linear"}, {2, "Exponential"}, {3, "Cosine"}};
inline constexpr MF3DKeyword kBackfacingWords[] = {{0, "Both"}, {1, "Culled"}, {2, "Flipped"}};
inline constexpr MF3DKeyword kFillWords[] = {{0, "Filled"}, {1, "Edges"}, {2, "Points"}, {3, "Empty"}};
inline constexpr MF3DKeyword kInterpolationWords[] = {{0, "None"}, {1, "Vertex"}, {2, "Pixel"}};
inline constexpr MF3DKeyword kOrientationWords[] = {{0, "CounterClockwise"}, {1, "Clockwise"}};
inline constexpr MF3DKeyword kPickPartWords[] = {{0, "Object"}, {1, "Face"}, {2, "Edge"}, {4, "Vertex"}};
inline constexpr MF3DKeyword kSubdivisionWords[] = {{0, "Constant"}, {1, "WorldSpace"}, {2, "ScreenSpace"}};
inline constexpr MF3DKeyword kAxisWords[] = {{0, "X"}, {1, "Y"}, {2, "Z"}};
inline constexpr MF3DKeyword kPixelTypeWords[] = {{0, "RGB8"}, {1, "RGB16"}, {2, "RGB24"}, {3, "RGB32"}};
inline constexpr MF3DKeyword kEndianWords[] = {{0, "BigEndian"}, {1, "LittleEndian"}};
