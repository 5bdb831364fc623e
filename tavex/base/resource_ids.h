// The numbers of the program's string lists and of the alerts that many places use (resources/tavex/strings.txt and
// alerts.txt). An item of a list is named where it is used.
#pragma once

#include <cstdint>

constexpr int16_t kPlugInErrorTexts = 25;
constexpr int16_t kPlugInTexts = 27;
constexpr int16_t kInterfaceFontTexts = 31;
constexpr int16_t kNumberFieldTexts = 133;
constexpr int16_t kPartNameTexts = 1024;
constexpr int16_t kObjectNameTexts = 1026;
constexpr int16_t kTitleTexts = 1030;
constexpr int16_t kMessageTexts = 1031;
constexpr int16_t kFileNameTexts = 1032;
constexpr int16_t kProgressTexts = 1035;
constexpr int16_t kScenePathTexts = 2032;
constexpr int16_t kBuiltInFileTexts = 2072;
constexpr int16_t kAnimationTexts = 3007;
constexpr int16_t kLibraryTexts = 3010;
constexpr int16_t kWalkTexts = 3011;
constexpr int16_t kJointEditorTexts = 3012;
constexpr int16_t kGroupEditorTexts = 3013;
constexpr int16_t kPromptTexts = 3014;
constexpr int16_t kMaterialNameTexts = 3021;
constexpr int16_t kColourTitleTexts = 3022;
constexpr int16_t kFolderTexts = 3023;
constexpr int16_t kWalkFigureTexts = 3024;

// These show the text that they are given.
constexpr int16_t kMessageAlert = 128;
constexpr int16_t kOkCancelAlert = 137;
constexpr int16_t kYesNoAlert = 138;
constexpr int16_t kNoYesAlert = 171;
// These have a text of their own.
constexpr int16_t kNoMemoryAlert = 141;
constexpr int16_t kFigureExistsAlert = 147;
constexpr int16_t kNotWrittenAlert = 156;
constexpr int16_t kSettingsLeftOutAlert = 169;
