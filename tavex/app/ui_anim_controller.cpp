#include "tavex/app/ui_anim_controller.h"

#include "classlib/application.h"
#include "platform/clock.h"
#include "tavex/app/event_pump.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/universe.h"

void TUIAnimController::Play() {
    if (playing || !scene || frameCount < 2) return;
    const int first = std::clamp(loopStart, 0, LastFrame()),
              last = loopEnd > first ? std::min(loopEnd, LastFrame()) : LastFrame();
    const float startedAt = currentFrame;
    int frame = int(currentFrame);
    if (frame < first || frame >= last) frame = first;

    const Restoring quick(gAnimationPlaying, true);
    playing = true;
    const double millisecondsPerFrame = 1000.0 / std::max(framesPerSecond, 1);
    double due = host::timeGetTime();
    bool hasEnded = false;
    while (playing) {
        SetCurrentFrame(float(frame), false, true);
        scene->Notify(notifyCode);
        due += millisecondsPerFrame;
        do PumpEvents(1);
        while (playing && due - host::timeGetTime() > 1);

        const double late = host::timeGetTime() - due;
        const int skipped = followsClock && late > 0 ? int(late / millisecondsPerFrame) : 0;
        due += skipped * millisecondsPerFrame;
        frame += 1 + skipped;
        if (frame <= last) continue;
        frame = first + (frame - last - 1) % (last - first + 1);
        if (!loops && playing) {
            playing = false;
            hasEnded = true;
        }
    }
    if (hasEnded) SetCurrentFrame(startedAt, true, true);
    gAnimationPlaying = false;
    scene->Notify(kRedrawCode);
}

void TUIAnimController::Stop(bool returnToStart) {
    if (makingMovie || !playing) return;
    playing = false;
    if (returnToStart) GoToFrame(loopStart);
}

void InstallAnimController() {
    gNewAnimController = [](CUniverse* scene) -> CAnimController* { return new TUIAnimController(scene); };
}
