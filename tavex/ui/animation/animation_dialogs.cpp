#include "tavex/ui/animation/animation_dialogs.h"

#include "tavex/app/document/tui_doc.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/key_track.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/movie_size.h"
#include "tavex/ui/support/number_fields.h"

// ---- Size and length ----

void CAnimSetup::Init(TUIDoc* shown) {
    document = shown;
    CViewDialog::Init(shown);
}

void CAnimSetup::DefaultValues(Values& values) {
    constexpr int32_t kLongestSeconds = 7200;
    CAnimController& time = *document->animController;
    const int height = HeightLikeView(time.movie.outputWidth, time.movie.outputHeight);
    values = {time.movie.movieName, time.movie.outputWidth, height, time.framesPerSecond, time.FrameCount()};
    SetRange(kFrames, 0, values.rate > 0 ? values.rate * kLongestSeconds : 36000);
    Item<CIntegerText>(kFrames).SetDefault(values.frames);
    ShowTime(values.rate, values.frames);
}

void CAnimSetup::ShowTime(int32_t rate, int32_t frames) {
    rate = std::max(rate, 1);
    int hours = 0, minutes = 0, seconds = 0, rest = 0;
    FramesToTimecode(rate, frames, &hours, &minutes, &seconds, &rest);
    SetRange(kRest, 0, rate - 1);
    SetItem(kHours, hours);
    SetItem(kMinutes, minutes);
    SetItem(kSeconds, seconds);
    SetItem(kRest, rest);
}

void CAnimSetup::ValueChanged(const ItemValue&, int32_t item) {
    if (item == kRate || item == kFrames) {
        if (Text(kFrames) == "0") SetItem(kFrames, 1);
        ShowTime(Number(kRate), Number(kFrames));
    } else if (item >= kHours) {
        const double seconds = Number(kSeconds) + 60.0 * Number(kMinutes) + 3600.0 * Number(kHours);
        SetItem(kFrames, int32_t(std::clamp<double>(Number(kRest) + Number(kRate) * seconds, 1, INT32_MAX)));
    }
}

void CAnimSetup::StoreValues(const Values& values) {
    CAnimController& time = *document->animController;
    time.movie.movieName = values.name;
    time.movie.outputWidth = values.width;
    time.movie.outputHeight = values.height;
    if (values.rate != time.framesPerSecond) time.SetFramesPerSecond(values.rate);
    // Undo brings back the keys behind the end; all else here is not for it.
    if (const int frames = std::max(values.frames, 1); frames != time.FrameCount()) {
        document->BeginUndoStep();
        if (time.SetFrameCount(frames, true, true) != 0) document->TakeBackUndoStep();
    }

    // The view keeps its width and takes the proportions of the movie. To the nearest pixel: cut off, it would shrink
    // with every visit.
    ViewRect view;
    document->GetViewRect(&view);
    document->SetAspect(view.Width(), int(double(view.Width()) * values.height / std::max(values.width, 1) + 0.5));
}

// ---- Between keys ----

void CInterpParms::DefaultValues(Values& values) {
    int first = 0, last = 0;
    time->KeysAround(false, &first, &last);
    for (const int32_t item : {kFirst, kLast}) SetRange(item, 1, time->FrameCount());
    const CKeyTrack* track = time->ReferenceTrack();
    const int flags = track ? track->KeyFlagsAtFrame(first) : int(kSplineKey);
    values = {.smoothFirst = !(flags & kBreakKey),
              .smoothLast = !track || !track->IsBreakAt(last),
              .spline = (flags & kSplineKey) != 0,
              .linear = (flags & kLinearKey) != 0,
              .constant = (flags & kConstantKey) != 0,
              .first = first + 1,
              .last = last + 1,
              .tension = track ? track->SlAtFrame(first) : 0.0f};
}

bool CInterpParms::Validate() {
    return CDialogDirector::Validate() && AreFramesInOrder(*this, kFirst, kLast) &&
           CheckNumber(Item<CDialogText>(kTension), 0, 1);
}

void CInterpParms::StoreValues(const Values& values) {
    if (IsCancelled()) return;
    const int kind = values.spline ? kSplineKey : values.linear ? kLinearKey : values.constant ? int(kConstantKey) : 0;
    time->SetInterpolation(values.wholeFigure, values.first - 1, values.last - 1, !values.smoothFirst,
                           !values.smoothLast, kind, std::clamp(values.tension, 0.0f, 1.0f));
    values.wholeFigure ? time->RefreshFigureTracks() : time->RefreshActorTracks();
}

// ---- Retime ----

void CRetimeDlog::DefaultValues(Values& values) {
    values = {1, time->FrameCount(), 1, time->FrameCount()};
    for (const auto& frame : kValues) SetRange(frame.item, 1, time->FrameCount());
    if (!gCurrentActor) return;
    const figure* const person = WearerOf(gCurrentActor->figure);
    SetItem(kWhose, person ? person->displayName : gCurrentActor->displayName);
}

bool CRetimeDlog::Validate() {
    return CDialogDirector::Validate() && AreFramesInOrder(*this, kFromFirst, kFromLast) &&
           AreFramesInOrder(*this, kToFirst, kToLast);
}

void CRetimeDlog::StoreValues(const Values& values) {
    if (IsCancelled()) return;
    time->RetimeRange(values.fromFirst - 1, values.fromLast - 1, values.toFirst - 1, values.toLast - 1);
}

// ---- Resample ----

void CResampleKeysDlog::DefaultValues(Values& values) {
    values.keepsEvery = true;
    values.first = 1, values.last = time->FrameCount();
    for (const int32_t item : {kFirst, kLast}) SetRange(item, 1, time->FrameCount());
}

void CResampleKeysDlog::ValueChanged(const ItemValue&, int32_t) {
    SetActive(kStep, IsOn(kEvery));
}

bool CResampleKeysDlog::Validate() {
    return CDialogDirector::Validate() && AreFramesInOrder(*this, kFirst, kLast);
}

void CResampleKeysDlog::StoreValues(const Values& values) {
    enum { kCurrentActor = 1, kCurrentFigure, kEverything };
    enum { kReduce = 1, kKeepEvery };
    if (IsCancelled()) return;
    const int scope = values.ofActor ? kCurrentActor : values.ofAll ? kEverything : kCurrentFigure;
    time->scene->ReduceOrResampleKeys(scope, values.keepsEvery ? kKeepEvery : kReduce, std::max(values.step, 1),
                                      values.first - 1, values.last - 1);
}
