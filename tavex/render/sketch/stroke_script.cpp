#include "tavex/render/sketch/stroke_script.h"

#include <algorithm>

void StrokeScript::Begin(int32_t width, int32_t height) {
    time = 0;
    std::fprintf(file,
                 "is_tessary_3\nstart_random 1693818234\n"
                 "playback_reference_rectangle top 0 left 0 bottom %d right %d\n",
                 height, width);
}

void StrokeScript::BeginStroke(std::optional<uint32_t> colour) {
    std::fputs("stroke_start\n", file);
    if (colour)
        std::fprintf(file, "color red %u green %u blue %u\n", *colour >> 16 & 255, *colour >> 8 & 255, *colour & 255);
}

void StrokeScript::AddPoint(float x, float y, float radius) {
    constexpr int32_t kTimeOfPoint = 10;
    std::fprintf(file, "pnt x  %.2f y  %.2f time %d prs %.2f\n", x, y, time, std::min(radius, 1.0f));
    time += kTimeOfPoint;
}

void StrokeScript::EndStroke() {
    std::fputs("stroke_end\n", file);
}
