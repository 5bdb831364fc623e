#include "tavex/scene/anim_controller.h"
#include "tavex/scene/actor/turn_keys.h"

#include "tavex/base/alert_hook.h"
#include "tavex/base/arrays.h"
#include "tavex/base/resource_ids.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/all_keys.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/free_memory.h"
#include "tavex/scene/universe/universe.h"

CAnimController::~CAnimController() {
    if (gCurrentAnimController == this) gCurrentAnimController = nullptr;
}

void CAnimController::Init(int frames, int code) {
    frameCount = frames;
    notifyCode = code;
    gCurrentAnimController = this;
}

// ---- The current frame ----

void CAnimController::SetCurrentFrame(float frame, bool, bool callHook) {
    currentFrame = frame >= float(frameCount) ? float(frameCount - 1) : std::max(0.0f, frame);  // 0 for NaN
    if (callHook) FrameHook(int(currentFrame));
    frameChanged = true;
}

void CAnimController::GoToFrame(int frame) {
    SetCurrentFrame(float(frame), !gBatchUpdate, frameHookFlag);
    scene->Notify(notifyCode);
}

void CAnimController::GoToLoopStart() {
    SetCurrentFrame(float(loopStart), true, frameHookFlag);
    scene->Notify(notifyCode);
}

CAnimController::FrameRange CAnimController::PlayRange() const {
    const int first = std::clamp(loopStart, 0, LastFrame());
    return {first, std::clamp(loopEnd, first, LastFrame())};
}

void CAnimController::GoToLastFrame() {
    SetCurrentFrame(float(LastFrame()), true, frameHookFlag);
    scene->Notify(notifyCode);
}

void CAnimController::StepForward() {
    SetCurrentFrame(currentFrame + 1, false, frameHookFlag);
    scene->Notify(notifyCode);
}

void CAnimController::StepBackward() {
    SetCurrentFrame(currentFrame - 1, false, frameHookFlag);
    scene->Notify(notifyCode);
}

// ---- The length ----

int CAnimController::SetFrameCount(int count, bool ask, bool) {
    if (count == frameCount) return -1;
    if (count < 1) return -2;
    if (count < frameCount && ask) {
        scene->Notify(cmdArrowCursor);
        constexpr int32_t kLosesKeys = 3;
        if (CallAlertHook(AlertKind::Notice, kOkCancelAlert, kMessageTexts, kLosesKeys) != 1) return -3;
    }
    if (!CheckFreeMemory(100000)) return -4;

    const int oldCount = frameCount;  // on which the curves between the keys depend, too
    if (count < oldCount) scene->ForEachActor([&](actor* object) { ActorDropKeysBehind(object, count - 1); });
    frameCount = count;
    if (loopEnd == oldCount - 1 || loopEnd >= count) SetLoopEnd(count - 1);
    if (loopStart >= count) SetLoopStart(0);
    if (currentFrame >= float(count)) SetCurrentFrame(0, false, false);
    scene->Notify(cmdFrameCountChanged);

    if (gMemoryFailed) {
        if (count > oldCount) {
            frameCount = oldCount;
            gMemoryFailed = false;
            scene->Notify(cmdFrameCountChanged);
            gMemoryFailed = true;
        }
        return -5;
    }
    InvalidateAllSplines();
    if (movie.outputStartFrame >= count) movie.outputStartFrame = 0;
    movie.outputEndFrame = count - 1;
    return 0;
}

void CAnimController::DropKeysBehindEnd() {
    scene->ForEachActor([&](actor* object) { ActorDropKeysBehind(object, LastFrame()); });
}

void CAnimController::SetFramesPerSecond(int rate) {
    framesPerSecond = rate;
    scene->MarkCurrentChannelChanged();
}

// ---- Keys ----

template <typename Visit>
void CAnimController::ForEachActorConcerned(bool wholeFigure, Visit visit) const {
    for (actor* object : ActorsToKey(*scene, wholeFigure)) visit(object);
}

int CAnimController::NextKeyFrame(bool wholeFigure) {
    const int current = int(currentFrame);
    int next = frameCount;
    ForEachActorConcerned(wholeFigure, [&](actor* object) {
        for (CChannel* channel : object->channels) {
            if (!channel->track || next == current + 1) continue;  // none can be nearer
            const int frame = channel->track->NextKeyFrame(current);
            if (frame != current) next = std::min(next, frame);
        }
    });
    return next < frameCount ? next : current;
}

int CAnimController::PreviousKeyFrame(bool wholeFigure) {
    const int current = int(currentFrame);
    int previous = 0;
    if (!gCurrentActor) return previous;
    ForEachActorConcerned(wholeFigure, [&](actor* object) {
        for (CChannel* channel : object->channels) {
            if (!channel->track) continue;
            const int frame = channel->track->PrevKeyFrame(current);
            if (frame != current) previous = std::max(previous, frame);
        }
    });
    return previous;
}

void CAnimController::GoToNextKey(bool wholeFigure) {
    const int next = NextKeyFrame(wholeFigure);
    GoToFrame(next == int(currentFrame) ? 0 : next);
}

void CAnimController::GoToPreviousKey(bool wholeFigure) {
    const int start = int(currentFrame);
    int previous = PreviousKeyFrame(wholeFigure);
    if (previous == start) {
        // From the first key to the last one, which may lie on the last frame itself.
        currentFrame = float(LastFrame());
        previous = PreviousKeyFrame(wholeFigure);
        if (start == 0) {
            currentFrame = float(previous);
            previous = NextKeyFrame(wholeFigure);
        }
        currentFrame = float(start);
    }
    GoToFrame(previous);
}

void CAnimController::KeysAround(bool wholeFigure, int* previous, int* next) {
    const int current = int(currentFrame);
    *next = *previous = NextKeyFrame(wholeFigure);
    if (*next == current) return;
    currentFrame = float(*next);
    *previous = PreviousKeyFrame(wholeFigure);
    currentFrame = float(current);
}

CKeyTrack* CAnimController::ReferenceTrack() {
    if (!gCurrentActor) return nullptr;
    if (gCurrentActor->keySummary) return gCurrentActor->keySummary.get();
    const CChannel* first = gCurrentActor->channels.GetFirst();
    return first ? first->track.get() : nullptr;
}

void CAnimController::SetInterpolation(bool wholeFigure, int from, int to, bool breakAtFrom, bool breakAtTo, int kind,
                                       float sl) {
    const auto setBreak = [](CKeyTrack& track, int frame, bool on) {
        on ? track.SetBreakAtFrame(frame) : track.ClearBreakAtFrame(frame);
    };
    ForEachActorConcerned(wholeFigure, [&](actor* object) {
        for (CChannel* channel : object->channels) {
            if (!channel->track) continue;
            KeyTurnAsShown(*channel, std::array{from, to});
            channel->track->SetInterpolationRange(from, to, kind);
            setBreak(*channel->track, from, breakAtFrom);
            setBreak(*channel->track, to, breakAtTo);
            channel->track->SetKeySlAtFrame(from, sl);
        }
        object->Invalidate();
    });
}

void CAnimController::KeyCurrentFrame(actor* object, bool wholeFigure) {
    if (wholeFigure) ForEachActorConcerned(true, [](actor* part) { part->KeyChannelsAtCurrentFrame(true); });
    if (object) object->KeyChannelsAtCurrentFrame(true);
}

void CAnimController::DeleteKeysAtCurrentFrame(bool wholeFigure) {
    ForEachActorConcerned(wholeFigure, [](actor* object) { object->DeleteKeysAtCurrentFrame(false); });
    wholeFigure ? RefreshFigureTracks() : RefreshActorTracks();
    scene->Notify(cmdEvaluateRedraw);
}

void CAnimController::DeleteKeysInRange(int from, int to) {
    const ForWhom both(*scene, Whom::Both);
    if (!both.Element() || !both.Figure()) return;

    const int current = int(currentFrame);
    {
        const Restoring batch(gBatchUpdate, true);
        for (int frame = std::max(from, 0); frame <= std::min(to, LastFrame()); ++frame) {
            SetCurrentFrame(float(frame), false, true);
            for (const figure* object : both.figures)
                for (actor* part : object->actors) part->DeleteKeysAtCurrentFrame(false);
        }
        RefreshFigureTracks();
        SetCurrentFrame(float(current), false, true);
    }
    scene->Notify(cmdEvaluateRedraw);
}

void CAnimController::RetimeRange(int fromStart, int fromEnd, int toStart, int toEnd) {
    if (fromEnd < fromStart || toEnd < toStart) {
        constexpr int32_t kReversedRange = 24;
        ShowMessage(kReversedRange);
        return;
    }
    if (!gCurrentActor) return;

    // Channels may share a track, which must move only once: every track is made ready before the first one moves.
    const bool wholeFigure = gCurrentActor->figure;
    const auto forEachTrack = [&](auto change) {
        ForEachActorConcerned(wholeFigure, [&](actor* object) {
            for (CChannel* channel : object->channels) {
                if (channel->track) change(*channel->track);
            }
            object->Invalidate();
        });
    };
    forEachTrack([](CKeyTrack& track) { track.ClearFlag4(); });
    forEachTrack([&](CKeyTrack& track) { track.RetimeRange(fromStart, fromEnd, toStart, toEnd); });
    wholeFigure ? RefreshFigureTracks() : RefreshActorTracks();
}

void CUniverse::ReduceOrResampleKeys(int scope, int operation, int step, int start, int end) {
    enum { kReduce = 1, kResample = 2 };
    enum { kCurrentActor = 1, kCurrentFigure = 2, kEverything = 3 };
    if (operation != kReduce && operation != kResample) return;

    // The last frame gets a key, too, when the steps lead there.
    const int behind = step > 0 && (end - start) % step == 0 ? end + 1 : end;
    const auto thinActor = [&](actor* object) {
        operation == kReduce ? object->ReduceKeys(start, end) : object->ResampleKeys(start, behind, step);
    };
    const auto thinFigure = [&](figure* object) {
        operation == kReduce ? object->ReduceKeys(start, end) : object->ResampleKeys(start, behind, step);
        Notify(cmdBodyPartMoved);
    };
    const ForWhom both(*this, Whom::Both);
    if (scope == kCurrentActor) std::ranges::for_each(both.elements, thinActor);
    if (scope == kCurrentFigure) std::ranges::for_each(both.figures, thinFigure);
    if (scope == kEverything) {
        actors.ForEach(thinActor);
        figures.ForEach(thinFigure);
    }
}

void CAnimController::RefreshActorTracks() {
    ForEachActorConcerned(false, [](actor* object) { object->RotationTrack(); });
}

void CAnimController::RefreshFigureTracks() {
    ForEachActorConcerned(true, [](actor* object) { object->RotationTrack(); });
}

void CAnimController::InvalidateAllSplines() {
    scene->ForEachActor([](actor* object) { object->InvalidateSplines(); });
}

// ---- Old scene files ----

void CAnimController::ReadOldSettings(std::FILE* file) {
    if (gSceneFileVersion >= 2.0f) return;
    char word[64];
    int number = 0;
    while (std::fscanf(file, "%63s", word) == 1 && std::strcmp(word, "END_MOVIE_DATA") != 0) {
        const std::string_view name = word;
        const bool isLength = name == "FRAMES";
        if (!isLength && name != "LOOP_START" && name != "LOOP_END" && name != "CURRENT_FRAME" && name != "END_FRAME") {
            continue;
        }
        if (std::fscanf(file, "%d ", &number) == 1 && isLength && !gImportingScene) SetFrameCount(number, false, false);
    }
}

void FramesToTimecode(int rate, int frame, int* hours, int* minutes, int* seconds, int* frames) {
    *hours = *minutes = *seconds = *frames = 0;
    if (rate <= 0) return;
    *hours = frame / rate / 3600;
    *minutes = frame / rate / 60 % 60;
    *seconds = frame / rate % 60;
    *frames = frame % rate;
}
