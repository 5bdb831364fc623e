// The time line of a document, which can also be played.
#pragma once

#include "tavex/base/sound_clips.h"
#include "tavex/scene/anim_controller.h"

class TUIAnimController : public CAnimController {
  public:
    using CAnimController::CAnimController;

    void Play();                    // until it has ended or somebody stops it
    void Stop(bool returnToStart);  // or stays at the frame that it has come to

    // A step lets the sound of its frame be heard.
    void StepForward() override;
    void StepBackward() override;

    bool SetSoundClip(const std::string& path);  // false: no sound in it, and the one before stays
    void RemoveSoundClip();
    void MuteSound(bool muted);
    void MoveSound(int first, int last);  // where on the time line it plays; kept within its length
    void PlayFrame();                     // the sound of the current one
    void OpenMedia() override;
    CSoundClip* Clip() const { return clip.get(); }

    // The animation palette follows.
    void SetCurrentFrame(float frame, bool updateDisplay, bool callHook) override;
    int SetFrameCount(int count, bool ask, bool updateDisplay) override;

    bool loops = true;
    bool followsClock = true;        // leaves out frames when drawing is slow
    bool keysOfAllElements = false;  // of the figure, for going from key to key and for setting keys

  private:
    bool StartSound(int frame, int last);  // true: it goes on by itself

    std::unique_ptr<CSoundClip> clip;
};

void InstallAnimController();  // new scenes have this kind
