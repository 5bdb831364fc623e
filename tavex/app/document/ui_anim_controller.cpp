#include "tavex/app/document/ui_anim_controller.h"

#include "classlib/application.h"
#include "macshim/toolboxui/toolboxui.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "platform/movies.h"
#include "tavex/app/shell/event_pump.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/universe.h"
#include "tavex/ui/animation/anim_palette.h"

void TUIAnimController::SetCurrentFrame(float frame, bool updateDisplay, bool callHook) {
    CAnimController::SetCurrentFrame(frame, updateDisplay, callHook);
    if (gAnimPalette && updateDisplay && !playing) gAnimPalette->Refresh();
}

int TUIAnimController::SetFrameCount(int count, bool ask, bool updateDisplay) {
    const int result = CAnimController::SetFrameCount(count, ask, updateDisplay);
    if (result == 0) FitSound();
    if (gAnimPalette && result == 0 && !gBatchUpdate) gAnimPalette->Refresh();
    return result;
}

void TUIAnimController::SetFramesPerSecond(int rate) {
    constexpr int16_t kKeepsItsSpeedAlert = 170;
    const bool isOther = rate != framesPerSecond;
    if (isOther && (clip || !backgroundMovie.file.empty())) CallAlertHook(AlertKind::Notice, kKeepsItsSpeedAlert);
    CAnimController::SetFramesPerSecond(rate);
    if (isOther) FitSound();
}

TUIAnimController::Playback TUIAnimController::BeginPlayback() {
    playing = true;
    if (gAnimPalette) gAnimPalette->SetPlaying(true);
    const auto [first, last] = PlayRange();
    const int frame = int(currentFrame);
    return {.first = first,
            .last = last,
            .frame = frame < first || frame >= last ? first : frame,
            .millisecondsPerFrame = 1000.0 / std::max(framesPerSecond, 1),
            .due = double(host::timeGetTime()),
            .roundBegan = host::timeGetTime()};
}

void TUIAnimController::PlaybackTick(Playback& playback) {
    auto& [first, last, frame, millisecondsPerFrame, due, roundBegan, framesInRound, isSounding, hasEnded] = playback;
    SetCurrentFrame(float(frame), false, true);
    scene->Notify(notifyCode);
    if (gAnimPalette && !IsKeyHeld(kKeyControl)) gAnimPalette->ShowFrame();
    if (!isSounding) isSounding = StartSound(frame, last);
    due += millisecondsPerFrame;
    do PumpEvents(1);
    while (playing && due - host::timeGetTime() > 1);

    const double late = host::timeGetTime() - due;
    const int skipped = followsClock && late > 0 ? int(late / millisecondsPerFrame) : 0;
    due += skipped * millisecondsPerFrame;
    frame += 1 + skipped;
    ++framesInRound;
    if (frame <= last) return;
    if (loops) {
        const uint32_t now = host::timeGetTime(), perFrame = (now - roundBegan) / framesInRound;
        if (perFrame) scene->achievedRate = 1000.0f / float(perFrame);
        roundBegan = now;
        framesInRound = 0;
    }
    frame = first + (frame - last - 1) % (last - first + 1);
    isSounding = false;
    if (!loops) hasEnded = std::exchange(playing, false);
}

void TUIAnimController::Play() {
    if (playing || !scene || frameCount < 2) return;
    startedAt = currentFrame;
    const Restoring quick(gAnimationPlaying, true);
    Playback playback = BeginPlayback();
    while (playing) PlaybackTick(playback);
    if (clip) clip->Stop();
    if (playback.hasEnded) SetCurrentFrame(startedAt, true, true);
    gAnimationPlaying = false;
    if (gAnimPalette) gAnimPalette->SetPlaying(false);
    scene->Notify(cmdEvaluateRedraw);
}

void TUIAnimController::Stop(bool returnToStart) {
    if (makingMovie) return;  // the second click of a double one returns, although the first has stopped
    playing = false;
    if (returnToStart) GoToFrame(int(startedAt));
}

void TUIAnimController::StepForward() {
    PlayFrame();
    CAnimController::StepForward();
}

void TUIAnimController::StepBackward() {
    CAnimController::StepBackward();
    PlayFrame();
}

// ---- The sound that plays along ----

void TUIAnimController::PlayFrame() {
    if (!playing && clip && !sound.muted) clip->PlayAtFrame(int(currentFrame), 1 / float(std::max(framesPerSecond, 1)));
}

bool TUIAnimController::SetSoundClip(const std::string& path) {
    std::unique_ptr<CSoundClip> opened = CreateWaveClip(path);
    if (!opened || opened->TotalSamples() == 0) return false;
    sound = {.file = path};
    clip = std::move(opened);
    FitSound();
    if (gAnimPalette) gAnimPalette->Refresh();
    return true;
}

void TUIAnimController::FitSound() {
    if (!clip) return;
    clip->SetFramesPerSecond(framesPerSecond);
    sound.endFrame = std::max(std::min(sound.startFrame + clip->FrameCount(), frameCount) - 1, sound.startFrame);
}

void TUIAnimController::ClearSoundClip() {
    clip.reset();
    sound = {};
    if (gAnimPalette) gAnimPalette->Refresh();
}

void TUIAnimController::MoveSound(int first, int last) {
    const int length = clip ? clip->FrameCount() : frameCount;
    sound.startFrame = std::clamp(first, 0, LastFrame());
    sound.endFrame = std::clamp(last, sound.startFrame, std::min(sound.startFrame + length - 1, LastFrame()));
}

void TUIAnimController::MuteSound(bool muted) {
    sound.muted = muted;
    if (clip && muted) clip->Stop();
}

// Files that are missing have been told already.
void TUIAnimController::OpenMedia() {
    const std::string& footage = backgroundMovie.file;
    if (!footage.empty() && host::FileExists(footage.c_str()) && !host::MovieReader::Open(footage.c_str()))
        ShowNotOpened(footage, host::WhyNotRead(host::GetLastError(), "AVI movie"));
    clip = sound.file.empty() ? nullptr : CreateWaveClip(sound.file);
    if (!clip) return;
    if (clip->TotalSamples() == 0) {
        ShowNotOpened(sound.file, host::WhyNotRead(host::GetLastError(), "WAV file"));
        return clip.reset();
    }
    clip->SetFramesPerSecond(framesPerSecond);
    // The file may have become shorter since.
    const int last = sound.startFrame + std::max(clip->FrameCount() - 1, 0);
    sound.endFrame = std::clamp(sound.endFrame, sound.startFrame, last);
}

// Where every frame is shown, however long that takes, each one plays its own piece.
bool TUIAnimController::StartSound(int frame, int last) {
    if (!clip || sound.muted) return false;
    clip->SetFramesPerSecond(framesPerSecond);
    clip->start.SetFrameAndRate(sound.startFrame, framesPerSecond);
    clip->end.SetFrameAndRate(sound.endFrame, framesPerSecond);
    const int frames = followsClock ? std::min(last, int(sound.endFrame)) + 1 - frame : 1;
    const bool isStarted = frames > 0 && clip->PlayAtFrame(frame, float(frames) / float(std::max(framesPerSecond, 1)));
    return isStarted && followsClock;
}

void InstallAnimController() {
    gNewAnimController = [](CUniverse* scene) -> CAnimController* { return new TUIAnimController(scene); };
}
