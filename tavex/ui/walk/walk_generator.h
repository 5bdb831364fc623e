// Makes a figure walk.
//
// A base walk and any number of style levels are read from motion files as curves over one cycle. Mixed and changed by
// the walk style they pose a small preview scene, or key a range of frames on a figure of the document, on the spot or
// along a path (walk_range_generation.cpp).
//
// The legs walk by inverse kinematics: the feet lead, in the coordinates of the figure's root.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "tavex/base/curves/path_curves.h"
#include "tavex/scene/object_ref.h"
#include "tavex/ui/walk/walk_style.h"

class actor;
class CChannel;
class CUniverse;
class figure;

// A value over one cycle, from phase 0 to 1.
struct PhaseCurve {
    struct Point {
        double phase = 0, value = 0;
    };
    std::vector<Point> points;
};

// A smooth curve through the points; a straight line between two. 0 without points.
double EvalPhaseCurve(const PhaseCurve& curve, double phase);

// What the user chooses when a walk is applied to a figure. Frames count from 0; when the last one lies before the
// first, the figure walks backwards.
struct WalkRange {
    enum class Look : int32_t { Ahead = 1, EndOfPath, NextTurn, AlongPath };

    int32_t firstFrame = 0, lastFrame = 119;
    bool onTheSpot = false;
    double cycleCount = 1;        // on the spot
    CPathCurve path;              // in the world
    bool fitStepsToPath = false;  // a whole number of steps
    Look look = Look::Ahead;      // where the head turns on the path
    bool blendIn = false;         // from the pose that the figure has at the first frame
    bool blendOut = false;        // to the one of the last frame
    int32_t blendInFrames = 15, blendOutFrames = 15;
};

class CWalkGenerator {
  public:
    // The leg chains of the figure go on. Curves stay with the parts of the same names: the figure of the preview and
    // those of the document take turns.
    void AttachFigure(figure* newWalker);
    figure* Figure() const { return walker; }

    // From a motion file, by default the walk that comes with the program. False without a figure or file. Loading
    // poses the figure and takes its keys away: it is for that of the preview.
    bool LoadBaseWalk(const char* path = nullptr);
    // The file of that name in the folder of the walk designer.
    bool AddStyleLevel(const char* name, float weight);
    bool ReloadStyleLevels();

    // The preview runs at 30 poses a second by the clock, for 30 poses a cycle. True when there is a new one.
    void StartPreviewClock();
    bool StepPreview();
    void PosePreview(double phase);

    // Keys every frame of the range. False when the figure has no legs to walk with, or the animation can't be made
    // long enough.
    bool Generate();

    WalkStyle style;
    WalkRange range;

  private:
    friend class RangeWalk;

    // One animated value of the figure. Each motion has a curve for it.
    struct Driven {
        std::string part;
        int channelId = 0;
        ObjectRef<CChannel> channel;
        PhaseCurve base;
        std::vector<PhaseCurve> levels;
    };
    using Values = std::vector<double>;  // one for each driven channel

    void SwitchLegsOn();
    bool LoadMotion(const std::string& path, int level);  // -1 = the base walk
    int IndexOf(std::string_view part, int channelId) const;
    double Mixed(const Driven& driven, double phase) const;
    Values ValuesAt(double phase) const;  // with the whole style
    void MeasureLift();
    void SetValues(const Values& values);  // at the current frame
    void ReachFeet();

    ObjectRef<figure> walker;
    std::vector<Driven> driven;
    std::array<std::array<int, 3>, 2> feet{};  // the moves of the left and right foot among the driven; -1 = none
    std::array<bool, 2> switchedOn{};          // the chains of the legs, for the time of the walk
    std::array<double, 2> footLift{};          // how high the feet come over the cycle
    int previewFrame = 0;
    uint32_t previewStart = 0;  // milliseconds
};
