// Texts and alerts of the plug-in. An alert has said all there is to say: the program need not report anything more.
#pragma once

#include <cstdint>

enum DxfText : int16_t { kReadingText = 2, kWritingText, kNotWrittenText = 5 };

enum DxfAlert : int16_t {
    kNoAlert = 0,
    kNoFacesAlert = 16300,
    kNothingReadAlert = 16310,  // the file is damaged
    kPartReadAlert = 16315,
    kBinaryAlert = 16320,
    kNotOpenedAlert = 16330,
    kTooManyColoursAlert = 16340,
    kBlocksAlert = 16350,
};
