// The time line of a scene: how long the animation is, where it stands, and the keys of whole actors and figures.
//
// The controller never draws. After every change of the frame it tells the scene a command number, which evaluates and
// draws again. Playing, sound and movies are added by the interface's controller above the engine.
#pragma once

#include <cstdint>
#include <cstdio>
#include <string>

class actor;
class CChannel;
class CKeyTrack;
class CUniverse;

// What the movie settings dialog edits, and what the scene file keeps of it.
struct MovieSettings {
    int32_t outputWidth = 640, outputHeight = 480;
    int32_t outputFramesPerSec = 30;
    int32_t outputStartFrame = 0, outputEndFrame = 0;
    bool useCustomFramesPerSec = false;
    int32_t renderStyle = 0;
    bool smoothEdges = false;  // of frames in the style of the view
    float resolution = 1;
    int32_t outputType = 1;
    std::string movieName;

    bool operator==(const MovieSettings&) const = default;
};

// A movie that is shown behind the scene.
struct BackgroundMovie {
    std::string file;  // empty for none
    int32_t volume = 0, folder = 0;
    bool shown = false;
};

// The sound that plays along.
struct SoundTrack {
    std::string file;  // empty for none
    bool muted = false;
    int32_t startFrame = 0, endFrame = 0;
};

class CAnimController {
  public:
    explicit CAnimController(CUniverse* scene) : scene(scene) {}
    virtual ~CAnimController();
    void Init(int frameCount, int notifyCode);

    // The current frame may lie between two whole ones; it stays inside the animation.
    virtual void SetCurrentFrame(float frame, bool updateDisplay, bool callHook);
    float CurrentFrame() const { return currentFrame; }
    int FrameCount() const { return frameCount; }
    int LastFrame() const { return frameCount - 1; }

    // 0, or why the length stays: -1 unchanged, -2 too short, -3 declined by the user, -4 and -5 no memory.
    virtual int SetFrameCount(int count, bool ask, bool updateDisplay);
    void DropKeysBehindEnd();  // of the whole scene; a shorter length does it
    virtual void SetLoopStart(int frame) { loopStart = frame; }
    virtual void SetLoopEnd(int frame) { loopEnd = frame; }
    virtual void SetFramesPerSecond(int rate);
    // The frames that play, the last one included. A scene file may tell of a longer animation.
    struct FrameRange {
        int first = 0, last = 0;
    };
    FrameRange PlayRange() const;

    // These tell the scene.
    void GoToFrame(int frame);
    void GoToLoopStart();
    void GoToLastFrame();
    virtual void StepForward();
    virtual void StepBackward();

    // True from a change of the frame until the scene was evaluated.
    bool HasFrameChanged() const { return frameChanged; }
    void MarkFrameChanged() { frameChanged = true; }
    void ClearFrameChanged() { frameChanged = false; }

    // Keys of the current actor, with wholeFigure also of every actor of the current figure.
    int NextKeyFrame(bool wholeFigure);
    int PreviousKeyFrame(bool wholeFigure);
    void GoToNextKey(bool wholeFigure);  // wraps to frame 0
    void GoToPreviousKey(bool wholeFigure);
    void KeysAround(bool wholeFigure, int* previous, int* next);
    CKeyTrack* ReferenceTrack();
    void SetInterpolation(bool wholeFigure, int from, int to, bool breakAtFrom, bool breakAtTo, int kind, float sl);
    void KeyCurrentFrame(actor* object, bool wholeFigure);
    void DeleteKeysAtCurrentFrame(bool wholeFigure);
    void DeleteKeysInRange(int from, int to);
    void RetimeRange(int fromStart, int fromEnd, int toStart, int toEnd);
    void RefreshActorTracks();
    void RefreshFigureTracks();
    void InvalidateAllSplines();

    virtual bool IsPlaying() const { return playing; }
    virtual void FrameHook(int frame) {}
    // A scene has been read: the movie and the sound that it names are to be opened.
    virtual void OpenMedia() {}
    void SetFrameHookFlag(bool on) { frameHookFlag = on; }

    // The animation's part of old scene files.
    void ReadOldSettings(std::FILE* file);

    CUniverse* scene = nullptr;
    int32_t frameCount = 0;
    float currentFrame = 0;
    int32_t loopStart = 0, loopEnd = 0;
    int32_t framesPerSecond = 30;
    int32_t notifyCode = 1072;
    bool playing = false;
    bool makingMovie = false;
    bool frameHookFlag = true;
    bool frameChanged = false;
    MovieSettings movie;
    BackgroundMovie backgroundMovie;
    SoundTrack sound;

  private:
    template <typename Visit>
    void ForEachActorConcerned(bool wholeFigure, Visit visit) const;
};

void FramesToTimecode(int rate, int frame, int* hours, int* minutes, int* seconds, int* frames);

// Makes the controller of a new scene. The interface installs its own kind.
extern CAnimController* (*gNewAnimController)(CUniverse* scene);
