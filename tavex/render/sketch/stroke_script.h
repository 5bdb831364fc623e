// The strokes of a sketch as a text, from which a paint program can repeat them with its own brushes.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

class StrokeScript {
  public:
    void Begin(int32_t width, int32_t height);         // of the picture
    void BeginStroke(std::optional<uint32_t> colour);  // none: the paint program's own
    void AddPoint(float x, float y, float radius);
    void EndStroke() { text += "stroke_end\n"; }

    const std::string& Text() const { return text; }

  private:
    std::string text;
    int32_t time = 0;
};
