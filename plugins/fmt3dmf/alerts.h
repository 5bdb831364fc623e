// Texts and alerts of the plug-in.
#pragma once

#include "plugins/kit/text_file.h"

enum MetafileText : int16_t { kReadingText = 2, kWritingText, kObjectOfObjectsText = 6 };

enum MetafileAlert : int16_t {
    kNotOpenedAlert = 16090,
    kNoMetafileAlert = 16100,
    kNoMemoryAlert = 16110,
    kPrimitiveAlert = 16150,  // first button: go on
    kNotWrittenAlert = 16210,
    kTooDeepAlert = 16220,
    kTooManyMaterialsAlert = 16230,
    kReferenceAlert = 16240,
    kDamagedObjectAlert = 16250,  // second button: go on
    kNoShapesAlert = 16260,
    kPixelSizeAlert = 16270,
    kHolesAlert = 16280,       // first button: leave the mesh out
    kOldVersionAlert = 16290,  // first button: go on
    kNewVersionAlert = 16300,  // the same
    kNewerShapesAlert = 16305,
    kTooManyTexturesAlert = 16310,
    kTooManyMapsAlert = 16320,
};

inline bool ChoosesFirstButton(MetafileAlert alert, std::initializer_list<std::string_view> texts = {}) {
    return ShowAlert(alert, texts) == 1;
}
