// The time line of a document, which can also be played.
#pragma once

#include "tavex/base/sound_clips.h"
#include "tavex/scene/anim_controller.h"

class TUIAnimController : public CAnimController {
  public:
    using CAnimController::CAnimController;

    void Play();                    // until it has ended or somebody stops it
    void Stop(bool returnToStart);  // of the playing; or stays at the frame that it has come to

    // A step lets the sound of its frame be heard.
    void StepForward() override;
    void StepBackward() override;

    bool SetSoundClip(const std::string& path);  // false: no sound in it, and the one before stays
    void ClearSoundClip();
    void MuteSound(bool muted);
    void MoveSound(int first, int last);         // where on the time line it plays; kept within its length
    void PlayFrame();                            // the sound of the current one
    void SetFramesPerSecond(int rate) override;  // sound and footage keep their speed
    void OpenMedia() override;
    CSoundClip* Clip() const { return clip.get(); }

    // ---- movie_making. They ask where to.
    void WriteAviMovie();
    void MakeMovie();             // an image for each frame
    static void PlayMovieFile();  // one that the user chooses, with the system's player

    // The animation palette follows.
    void SetCurrentFrame(float frame, bool updateDisplay, bool callHook) override;
    int SetFrameCount(int count, bool ask, bool updateDisplay) override;

    bool loops = true;
    bool followsClock = true;        // leaves out frames when drawing is slow
    bool keysOfAllElements = false;  // of the figure, for going from key to key and for setting keys

  private:
    struct Playback {
        int first = 0, last = 0, frame = 0;
        double millisecondsPerFrame = 0, due = 0;  // of the frame, by the clock
        uint32_t roundBegan = 0, framesInRound = 0;
        bool isSounding = false, hasEnded = false;
    };
    Playback BeginPlayback();
    void PlaybackTick(Playback& playback);  // shows a frame for its time, and finds the next

    // The sound that goes into the movie; null when there is none, or it can't be read. Of it, only the part that
    // belongs to the frames of the movie is merged.
    std::unique_ptr<CWaveClip> SoundOfMovie() const;
    bool MergeSoundTrack(const CWaveClip& wave, const std::string& silentMovie, const std::string& path) const;

    void FitSound();                       // it plays as much of itself as the animation has room for
    bool StartSound(int frame, int last);  // true: it goes on by itself

    std::unique_ptr<CSoundClip> clip;
    float startedAt = 0;  // the frame that was current when playing began
};

void InstallAnimController();  // new scenes have this kind
