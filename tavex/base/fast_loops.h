// For functions that are one loop over many points, triangles or pixels: the compiler puts in what they call, and
// widens the loop as far as the machine's processor allows.
#pragma once

#if defined(__SANITIZE_ADDRESS__) || !defined(__x86_64__)
#define FAST_LOOP
#elif defined(__clang__)  // which takes the two only apart
#define FAST_LOOP __attribute__((flatten))
#else
#define FAST_LOOP __attribute__((flatten, optimize("O3"), target_clones("avx2", "default")))
#endif
