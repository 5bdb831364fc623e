// Writes the strokes of a sketch into a text file, from which a paint program can repeat them with its own brushes.
#pragma once

#include <cstdint>
#include <cstdio>
#include <optional>

// Belongs to one picture. The caller opens the file and closes it; whether all was written the file's error flag tells.
class StrokeScript {
  public:
    explicit StrokeScript(std::FILE* file) : file(file) {}

    void Begin(int32_t width, int32_t height);
    void BeginStroke(std::optional<uint32_t> colour);  // none: the paint program's own
    void AddPoint(float x, float y, float radius);
    void EndStroke();

  private:
    std::FILE* file;
    int32_t time = 0;
};
