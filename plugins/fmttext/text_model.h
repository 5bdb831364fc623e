// Model files of a paint program: a line of text for each fact about the scene.
#pragma once

#include "plugins/host_interface/suites.h"

int32_t ExportText(const FileFormatMessage& message);
int32_t ImportText(const FileFormatMessage& message);

// Items of the plug-in's list of texts.
enum ModelText : int16_t { kLineText = 1, kReadingText, kWritingText, kNotReadText = 6, kNotWrittenText, kNoModelText };

constexpr int16_t kMaxMapIndex = 5;                     // written, and expected
constexpr int16_t kFreePlacement = 4, kWrappedMap = 3;  // kinds of texture maps
