// Items of the plug-in's list of texts.
#pragma once

#include <cstdint>

enum ObjText : int16_t {
    kReadingText = 2,
    kWritingText,
    kNotReadText = 5,
    kNotWrittenText,
    kEmptyText,
    kNothingToWriteText,
    kTooManyMaterialsText
};

constexpr int16_t kReplaceLibraryAlert = 16100;  // first button: replace
