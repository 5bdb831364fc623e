// Arithmetic on 32-bit pixels, two channels at a time.
#pragma once

#include <cstdint>

constexpr uint32_t kColourChannels = 0x00FFFFFF, kAlphaChannel = 0xFF000000, kAllChannels = 0xFFFFFFFF;
constexpr uint32_t kEvenChannels = 0x00FF00FF;

constexpr uint32_t AlphaOf(uint32_t pixel) {
    return pixel >> 24;
}

// From one pixel toward another by a weight of 0 to 256, rounded down in each channel.
constexpr uint32_t MixPixels(uint32_t from, uint32_t to, uint32_t weight) {
    const uint32_t rest = 256 - weight;
    const uint32_t even = (to & kEvenChannels) * weight + (from & kEvenChannels) * rest;
    const uint32_t odd = (to >> 8 & kEvenChannels) * weight + (from >> 8 & kEvenChannels) * rest;
    return (even >> 8 & kEvenChannels) | (odd & ~kEvenChannels);
}

// The other channels stay.
constexpr uint32_t MixChannels(uint32_t from, uint32_t to, uint32_t weight, uint32_t channels) {
    return (MixPixels(from, to, weight) & channels) | (from & ~channels);
}

constexpr uint8_t MixBytes(uint32_t from, uint32_t to, uint32_t weight) {
    return static_cast<uint8_t>((to * weight + from * (256 - weight)) >> 8);
}
