// Makes a figure walk.
//
// A base walk and any number of style levels are read from motion files as curves over one cycle. Mixed and changed by
// the walk style they pose a small preview scene, or key a range of frames on a figure of the document, on the spot or
// along a path (walk_range_generation.cpp, walk_foot_locking.cpp).
//
// The legs walk by inverse kinematics: the feet lead, in the coordinates of the figure's root.
#pragma once

#include <array>
#include <cstdio>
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

// What the user chooses when a walk is applied to a figure.
struct WalkOptions {
    enum class Look : int32_t { Ahead = 1, EndOfPath, NextTurn, AlongPath };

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
    // Attaching switches the leg chains of the figure on, and forgets all curves. With SetFigure they stay with the
    // parts of the same names: the figure of the preview and those of the document take turns.
    void AttachFigure(figure* newWalker);
    void SetFigure(figure* newWalker);
    figure* Figure() const { return walker; }

    // From a motion file, by default the walk that comes with the program. False without a figure or file. Loading
    // poses the figure and takes its keys away: it is for that of the preview.
    bool LoadBaseWalk(const char* path = nullptr);
    // The file of that name in the folder of the walk designer.
    bool AddStyleLevel(const char* name, float weight);
    bool ReloadStyleLevels();

    // 0, or -1 without a file. Reading also answers -1 for a file of another kind, and changes nothing then. What the
    // file does not mention keeps its value; levels that the style does not have are passed over.
    int WriteStyle(FILE* file) const;
    int ReadStyle(FILE* file);
    float LevelWeight(size_t level) const { return style.levels[level].weight; }
    void SetLevelWeight(size_t level, float weight) { style.levels[level].weight = weight; }
    void ClearLevelWeights();

    // What the feet do in one cycle of the present style. Pairs are left, right.
    struct CycleStats {
        std::array<double, 2> footHeight{};  // what Leg Lift takes as the measure of the lift
        std::array<double, 2> step{};
        double travel = 0;
        bool isRun = false;
        double flightStart = 0, flightEnd = 0;  // phases
        double flightSpeed = 0;                 // for each hundredth of the cycle
    };
    const CycleStats& ComputeCycleStats();

    // The preview runs at 30 poses a second by the clock, for 30 poses a cycle. True when there is a new one.
    void StartPreviewClock();
    bool StepPreview();
    void PosePreview(double phase);

    // Frames count from 0; when the end lies before the start, the figure walks backwards.
    void SetFrameRange(int32_t start, int32_t end, int32_t rate);
    int32_t EndFrame() const { return endFrame; }

    // Keys every frame of the range. False, with nothing keyed, when the figure has no legs and feet to walk with, the
    // path has no length, or the animation can't be made long enough. False also when the user stops it: what was keyed
    // by then is left for the caller to take back.
    bool Generate();

    WalkStyle style;
    WalkOptions options;

  private:
    // One animated value of the figure. Each motion has a curve for it.
    struct Driven {
        std::string part;
        int channelId = 0;
        ObjectRef<CChannel> channel;
        PhaseCurve base;
        std::vector<PhaseCurve> levels;
    };
    using Values = std::vector<double>;  // one for each driven channel
    struct Run;                          // the state of one call of Generate

    static PhaseCurve CaptureCurve(const CChannel& channel);
    void SwitchLegsOn();
    bool LoadMotion(const std::string& path, int level);  // -1 = the base walk
    int IndexOf(std::string_view part, int channelId) const;
    double BlendStyleLevels(int index, double phase) const;  // of a driven channel; 0 for -1
    Values ValuesAt(double phase) const;                     // with the whole style
    void SetValues(const Values& values);                    // at the current frame

    // walk_range_generation.cpp
    bool CanWalk() const;
    bool KeyRange();
    void MeasureFootCurves(const Run& run, int level);
    double StepScale(Run& run) const;
    void ComputeCycleTiming(Run& run) const;
    void GenerateFrame(Run& run, int frame);
    void Advance(Run& run, const Values& values, bool isFirst) const;
    void PlaceBody(Run& run, Values& values) const;
    void TurnHead(Run& run, int frame) const;

    // walk_foot_locking.cpp
    bool LockFeet(const Run& run) const;  // false when the user stops it

    ObjectRef<figure> walker;
    std::vector<Driven> driven;
    // The moves of the left and right foot among the driven; -1 = none.
    std::array<std::array<int, 3>, 2> feet{{{-1, -1, -1}, {-1, -1, -1}}};
    CycleStats cycle;
    int32_t startFrame = 0, endFrame = 119, frameRate = 30;
    int previewFrame = 0;
    uint32_t previewStart = 0;  // milliseconds
};
