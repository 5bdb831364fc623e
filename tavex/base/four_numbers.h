// Four numbers side by side, computed at once.
#pragma once

#include <emmintrin.h>

#include <cstdint>

using Float4 = float __attribute__((vector_size(16)));
using UInt4 = uint32_t __attribute__((vector_size(16)));  // fixed-point values wrap
using Mask4 = int32_t __attribute__((vector_size(16)));   // comparisons give -1 where they hold

inline Float4 Each(float value) {
    return _mm_set1_ps(value);
}

// To the nearest integer, halves to even.
inline UInt4 RoundToFixed(Float4 value) {
    return reinterpret_cast<UInt4>(_mm_cvtps_epi32(value));
}

inline Float4 Min(Float4 a, Float4 b) {
    return _mm_min_ps(a, b);
}
inline Float4 Max(Float4 a, Float4 b) {
    return _mm_max_ps(a, b);
}
inline Float4 Abs(Float4 a) {
    return Max(a, -a);
}
inline bool AnyAbove(Float4 a, float limit) {
    return _mm_movemask_ps(_mm_cmpgt_ps(a, _mm_set1_ps(limit)));
}
