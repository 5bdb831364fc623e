// What the readers and writers of scene files and library items share: the mode that tells what a file holds and what
// of it is applied, and how files are named.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>

#include "tavex/scene/globals.h"

class actor;

// Bits of gSceneIOFlags. A file operation sets them and puts kNormalIO back.
enum SceneIOFlag : uint32_t {
    kMergeIO = 0x1,                 // reading: into the objects that the scene has, not into new ones
    kCurrentValuesIO = 0x2,         // writing: a figure for the library, as it stands
    kPoseIO = 0x4,                  // channels and their keys only
    kNewChannelsIO = 0x8,           // reading: keys reach only the channels that this read makes
    kOneKeyIO = 0x10,               // writing: the current frame only; reading: keys count from the current frame
    kAllKeysIO = 0x40,              // reading: a value goes to every key
    kCurrentCameraIO = 0x200,       // writing cameras: only the current one
    kFrameRangeIO = 0x400,          // writing: keys of gWriteFrameRange; reading: they count from the current frame
    kCustomGeometryIO = 0x800,      // poses take parts along whose mesh was made in the program
    kFigurePropsIO = 0x1000,        // poses take the figure's props along, whole
    kScalesIO = 0x2000,             // scales, tapers and curves in place of the pose
    kMakePropsIO = 0x4000,          // reading poses: missing props and their channels are made
    kWithoutBodyIO = 0x8000,        // without the part that carries the figure's place
    kMorphsIO = 0x10000,            // morph targets and alternate geometries only
    kOtherHandIO = 0x20000,         // a left hand, kept as a right one
    kNoTranslationIO = 0x40000,     // nor cameras
    kNoDeformersIO = 0x80000,       // without deformers, their bases and zones
    kFigureDeformersIO = 0x100000,  // poses take those of the figure along, whole
    kMarkedIO = 0x200000,           // writing: only marked actors and changed channels
    kSecondBlockIO = 0x400000,      // the second block of a pose file: the chains that are on
    kNoSmartParentIO = 0x800000,    // reading: props stay where they are
    kMakeDeformersIO = 0x1000000,   // reading: props of all kinds and deformers are made anew
    kMovedMorphsIO = 0x2000000,     // writing: of the morph targets only those that were moved
    kByLegsIO = 0x4000000,          // reading poses: the trunk moves by the length of the figure's own legs
    kAddedIO = 0x8000000,           // reading: an entry comes into the scene, with lights and cameras of its own
    kAimsIO = 0x10000000,           // writing poses: parts that point at something keep that direction

    kNewObjectsIO = 0x20,
    kNormalIO = kNewObjectsIO | kMergeIO,
};

inline bool SceneIO(uint32_t anyOf) {
    return gSceneIOFlags & anyOf;
}

bool IsDeformerPart(const actor& object);  // a deformer, its base or a zone
// In a pose, props and deformers of a figure that it takes along are written and read like those of a scene.
bool IsWhollyKept(const actor& object);  // one of these
bool IsDefinitionKept(const actor& object);

// What the reader leaves behind for others.
extern bool gChannelWarning;   // a pose had channels that the figure lacks
extern bool gResNameRemapped;  // the resource file of an old scene has another name by now

// What the file of a pose tells.
struct PoseNotes {
    float heads = 0;        // height of the figure that it was made on
    float thighLength = 0;  // and of its thighs; 0 when the file doesn't say
    int frameCount = 1;
    bool placesTrunk = false;  // it has the height of the hip
};
extern PoseNotes gPose;

struct FrameRange {
    int32_t first = 0, last = 0;
};
extern FrameRange gWriteFrameRange;

// A block could not be written, for lack of memory. The file on the disk then stays as it is.
extern bool gSceneWriteError;

// Files name standard texts by their place in the program's string lists, so that they follow the language of whoever
// reads them. Three of the lists have other numbers there than in the resources.
int16_t ResourceOfList(int16_t list);
std::string GetListString(int16_t list, int16_t item);

// Looks texts up in those lists, each of which it goes through once.
class ListedTexts {
  public:
    int FindListString(std::string_view text, int16_t list);  // its item, or -1

  private:
    std::unordered_map<int16_t, std::unordered_map<std::string, int>> lists;
};

// The full path of a file named by a scene or by the program: a colon or Windows path, seen from the program's folder.
std::string ProgramFilePath(std::string_view path);
// How a file on disk is named in scenes: from the program's folder when it lies there.
std::string PathForScenes(std::string_view fullPath);
