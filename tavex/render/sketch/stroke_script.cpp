#include "tavex/render/sketch/stroke_script.h"

#include <algorithm>
#include <cstdio>

namespace {

template <typename... Values>
void Append(std::string& text, const char* format, Values... values) {
    char line[200];
    text.append(line, size_t(std::snprintf(line, sizeof line, format, values...)));
}

}  // namespace

void StrokeScript::Begin(int32_t width, int32_t height) {
    text = "is_tessary_3\nstart_random 1693818234\n";
    time = 0;
    Append(text, "playback_reference_rectangle top 0 left 0 bottom %d right %d\n", height, width);
}

void StrokeScript::BeginStroke(std::optional<uint32_t> colour) {
    text += "stroke_start\n";
    if (colour) Append(text, "color red %u green %u blue %u\n", *colour >> 16 & 255, *colour >> 8 & 255, *colour & 255);
}

void StrokeScript::AddPoint(float x, float y, float radius) {
    constexpr int32_t kTimeOfPoint = 10;
    Append(text, "pnt x  %.2f y  %.2f time %d prs %.2f\n", x, y, time, std::min(radius, 1.0f));
    time += kTimeOfPoint;
}
