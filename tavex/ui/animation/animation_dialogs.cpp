#include "tavex/ui/animation/animation_dialogs.h"

#include "classlib/controls.h"
#include "classlib/failure.h"
#include "classlib/text.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/key_track.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/support/number_fields.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

// Items of a view, by the number of the view and their place in it. Frames are counted from 1 for the user.
template <typename T>
T& Item(const CDirector& dialog, int32_t view, int32_t item) {
    T* found = dialog.Window()->Find<T>(view * 256 + item);
    if (!found) Failure(resNotFound, 0);
    return *found;
}

// False after a message.
bool AreInOrder(int32_t first, int32_t last) {
    constexpr int16_t kWrongOrder = 24;
    if (first <= last) return true;
    ShowWarningText(GetIndexedString(kMessageTexts, kWrongOrder));
    return false;
}

void SetFrameField(CIntegerText& field, int32_t frame, int32_t first, int32_t last) {
    field.SetRange(first + 1, last + 1);
    field.SetNumber(frame + 1);
}

}  // namespace

// ---- A single number ----

bool AskForFrame(CDirectorOwner* supervisor, std::string_view view, int& number) {
    constexpr int32_t kLongest = 100000;
    CDialogDirector dialog;
    dialog.Init(supervisor);
    dialog.BuildFrom(view);
    const auto& panes = dialog.Window()->Subviews();
    auto* field = dynamic_cast<CIntegerText*>(panes.back().get());
    if (!field) Failure(resNotFound, 0);
    field->SetRange(1, kLongest);
    field->SetNumber(number);
    if (dialog.RunModal() != cmdOK) return false;
    number = field->GetNumber();
    return true;
}

// ---- Size and length ----

namespace {

constexpr int32_t kSetup = 128;
enum SetupItem { kName = 6, kWidth = 10, kHeight = 12, kRate, kFrames, kHours, kMinutes = 17, kSeconds, kRest };

CIntegerText& SetupField(const CDirector& dialog, SetupItem item) {
    return Item<CIntegerText>(dialog, kSetup, item);
}

}  // namespace

void CAnimSetup::Init(TUIDoc* shown) {
    CDirector::Init(shown);
    document = shown;
    BuildFrom("AnimSetup");
    const Restoring quiet(busy, true);
    const CAnimController& time = *document->animController;
    ViewRect view;
    document->GetViewRect(&view);
    const int32_t width = time.movie.outputWidth;
    shownHeight = view.Width() > 0 ? (width * view.Height() + view.Width() / 2) / view.Width() : width;
    const int32_t longest = time.framesPerSecond > 0 ? time.framesPerSecond * 7200 : 36000;
    Item<CEditText>(*this, kSetup, kName).SetText(ToolboxText(time.movie.movieName));
    const struct {
        SetupItem item;
        int32_t value, least, greatest;
    } fields[] = {{kWidth, width, 1, 10000},
                  {kHeight, shownHeight, 1, 10000},
                  {kRate, time.framesPerSecond, 1, 600},
                  {kFrames, time.FrameCount(), 1, longest},
                  {kHours, 0, 0, 1},
                  {kMinutes, 0, 0, 59},
                  {kSeconds, 0, 0, 59}};
    for (const auto& [item, value, least, greatest] : fields) {
        SetupField(*this, item).SetRange(least, greatest);
        SetupField(*this, item).SetNumber(value);
    }
    ShowTime();
}

void CAnimSetup::ShowTime() {
    const int32_t rate = std::max(SetupField(*this, kRate).GetNumber(), 1);
    int hours = 0, minutes = 0, seconds = 0, frames = 0;
    FramesToTimecode(rate, SetupField(*this, kFrames).GetNumber(), &hours, &minutes, &seconds, &frames);
    SetupField(*this, kRest).SetRange(0, rate - 1);
    SetupField(*this, kHours).SetNumber(hours);
    SetupField(*this, kMinutes).SetNumber(minutes);
    SetupField(*this, kSeconds).SetNumber(seconds);
    SetupField(*this, kRest).SetNumber(frames);
}

void CAnimSetup::TakeTime() {
    const auto number = [this](SetupItem item) { return SetupField(*this, item).GetNumber(); };
    const int32_t seconds = number(kSeconds) + 60 * number(kMinutes) + 3600 * number(kHours);
    SetupField(*this, kFrames).SetNumber(std::max(number(kRest) + number(kRate) * seconds, 1));
}

void CAnimSetup::ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {
    if (busy || reason != kTextChanged) return CDialogDirector::ProviderChanged(provider, reason, info);
    const Restoring quiet(busy, true);
    const auto isOneOf = [&](auto... items) { return ((provider == &SetupField(*this, items)) || ...); };
    if (isOneOf(kRate, kFrames)) ShowTime();
    if (isOneOf(kHours, kMinutes, kSeconds, kRest)) TakeTime();
}

void CAnimSetup::FinishValues(int32_t command) {
    if (command == cmdCancel) return;
    CAnimController& time = *document->animController;
    const auto number = [this](SetupItem item) { return SetupField(*this, item).GetNumber(); };
    Str255 name;
    Item<CEditText>(*this, kSetup, kName).GetText(name);
    time.movie.movieName = WindowsText(name);
    const bool hasOtherShape = number(kWidth) != time.movie.outputWidth || number(kHeight) != shownHeight;
    time.movie.outputWidth = number(kWidth);
    time.movie.outputHeight = number(kHeight);
    if (number(kRate) != time.framesPerSecond) time.SetFramesPerSecond(number(kRate));
    time.SetFrameCount(std::max(number(kFrames), 1), true, true);

    // The view keeps its width and takes the proportions of the movie.
    if (!hasOtherShape) return;
    ViewRect view;
    document->GetViewRect(&view);
    document->SetAspect(view.Width(), view.Width() * number(kHeight) / std::max(number(kWidth), 1));
}

// ---- Between keys ----

namespace {

constexpr int32_t kInterpolation = 104;
enum InterpolationItem {
    kSmoothFirst = 4,
    kSmoothLast,
    kFirstFrame = 9,
    kLastFrame,
    kAllParameters,
    kWholeFigure,
    kTension = 14,
    kSpline = 16,
    kLinear,
    kConstant
};
constexpr struct {
    InterpolationItem item;
    KeyFlag flag;
} kKinds[] = {{kSpline, kSplineKey}, {kLinear, kLinearKey}, {kConstant, kConstantKey}};

}  // namespace

void CInterpParms::Init(CDirectorOwner* chief, CAnimController& controller) {
    CDirector::Init(chief);
    time = &controller;
    BuildFrom("InterpParms");
    Item<CView>(*this, kInterpolation, kAllParameters).Hide();  // nothing else is offered
    int first = 0, last = 0;
    time->KeysAround(false, &first, &last);
    SetFrameField(Item<CIntegerText>(*this, kInterpolation, kFirstFrame), first, 0, time->LastFrame());
    SetFrameField(Item<CIntegerText>(*this, kInterpolation, kLastFrame), last, 0, time->LastFrame());

    const CKeyTrack* track = time->ReferenceTrack();
    const int flags = track ? track->KeyFlagsAtFrame(first) : int(kSplineKey);
    for (const auto& [item, flag] : kKinds) Item<CControl>(*this, kInterpolation, item).SetValue((flags & flag) != 0);
    Item<CControl>(*this, kInterpolation, kSmoothFirst).SetValue(!(flags & kBreakKey));
    Item<CControl>(*this, kInterpolation, kSmoothLast).SetValue(!track || !track->IsBreakAt(last));
    ShowNumber(Item<CEditText>(*this, kInterpolation, kTension), track ? track->SlAtFrame(first) : 0.0f);
}

void CInterpParms::FinishValues(int32_t command) {
    if (command == cmdCancel) return;
    const auto isOn = [this](int32_t item) { return Item<CControl>(*this, kInterpolation, item).GetValue() != 0; };
    const auto frame = [this](int32_t item) { return Item<CIntegerText>(*this, kInterpolation, item).GetNumber() - 1; };
    int kind = 0;
    for (const auto& each : kKinds)
        if (isOn(each.item)) kind = each.flag;
    const float tension = std::clamp(float(NumberIn(Item<CEditText>(*this, kInterpolation, kTension))), 0.0f, 1.0f);
    time->SetInterpolation(isOn(kWholeFigure), frame(kFirstFrame), frame(kLastFrame), !isOn(kSmoothFirst),
                           !isOn(kSmoothLast), kind, tension);
    isOn(kWholeFigure) ? time->RefreshFigureTracks() : time->RefreshActorTracks();
}

// ---- Retime ----

namespace {

constexpr int32_t kRetime = 216;
enum RetimeItem { kFromFirst = 5, kFromLast, kToFirst, kToLast, kWhose = 13 };

int32_t RetimeFrame(const CDirector& dialog, RetimeItem item) {
    return Item<CIntegerText>(dialog, kRetime, item).GetNumber() - 1;
}

}  // namespace

void CRetimeDlog::Init(CDirectorOwner* chief, CAnimController& controller) {
    CDirector::Init(chief);
    time = &controller;
    BuildFrom("RetimeDlog");
    for (const RetimeItem item : {kFromFirst, kFromLast, kToFirst, kToLast}) {
        const bool isFirst = item == kFromFirst || item == kToFirst;
        SetFrameField(Item<CIntegerText>(*this, kRetime, item), isFirst ? 0 : time->LastFrame(), 0, time->LastFrame());
    }
    if (!gCurrentActor) return;
    const figure* owner = gCurrentActor->figure;
    Item<CStaticText>(*this, kRetime, kWhose)
        .SetText(ToolboxText(owner ? owner->displayName : gCurrentActor->displayName));
}

bool CRetimeDlog::Validate() {
    return CDialogDirector::Validate() && AreInOrder(RetimeFrame(*this, kFromFirst), RetimeFrame(*this, kFromLast)) &&
           AreInOrder(RetimeFrame(*this, kToFirst), RetimeFrame(*this, kToLast));
}

void CRetimeDlog::FinishValues(int32_t command) {
    if (command == cmdCancel) return;
    time->RetimeRange(RetimeFrame(*this, kFromFirst), RetimeFrame(*this, kFromLast), RetimeFrame(*this, kToFirst),
                      RetimeFrame(*this, kToLast));
}

// ---- Resample ----

namespace {

constexpr int32_t kResample = 304;
enum ResampleItem {
    kScopeActor = 3,
    kScopeFigure,
    kScopeAll,
    kWhatIsNeeded = 7,
    kEvery,
    kStep = 10,
    kResampleFirst = 15,
    kResampleLast = 17
};

}  // namespace

void CResampleKeysDlog::Init(CDirectorOwner* chief, CAnimController& controller) {
    CDirector::Init(chief);
    time = &controller;
    BuildFrom("ResampleKeysDlog");
    SetFrameField(Item<CIntegerText>(*this, kResample, kResampleFirst), 0, 0, time->LastFrame());
    SetFrameField(Item<CIntegerText>(*this, kResample, kResampleLast), time->LastFrame(), 0, time->LastFrame());
    Item<CControl>(*this, kResample, kEvery).SetValue(1);
    ShowStep();
}

void CResampleKeysDlog::ShowStep() {
    CView& step = Item<CView>(*this, kResample, kStep);
    Item<CControl>(*this, kResample, kEvery).GetValue() ? step.Activate() : step.Deactivate();
}

void CResampleKeysDlog::ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {
    if (reason == kControlChanged && Window()) ShowStep();
    CDialogDirector::ProviderChanged(provider, reason, info);
}

void CResampleKeysDlog::FinishValues(int32_t command) {
    if (command == cmdCancel) return;
    const auto isOn = [this](int32_t item) { return Item<CControl>(*this, kResample, item).GetValue() != 0; };
    const auto number = [this](int32_t item) { return Item<CIntegerText>(*this, kResample, item).GetNumber(); };
    enum { kCurrentActor = 1, kCurrentFigure, kEverything };
    enum { kReduce = 1, kKeepEvery };
    const int scope = isOn(kScopeActor) ? kCurrentActor : isOn(kScopeAll) ? kEverything : kCurrentFigure;
    time->scene->ReduceOrResampleKeys(scope, isOn(kWhatIsNeeded) ? kReduce : kKeepEvery, std::max(number(kStep), 1),
                                      number(kResampleFirst) - 1, number(kResampleLast) - 1);
}

// ---- What is saved ----

constexpr int32_t kSaveRange = 168;

void CSaveRange::Init(CDirectorOwner* chief, const CAnimController& time) {
    CDirector::Init(chief);
    BuildFrom("SaveRange");
    currentFrame = int32_t(time.CurrentFrame());
    SetFrameField(::Item<CIntegerText>(*this, kSaveRange, kFirst), time.loopStart, 0, time.LastFrame());
    SetFrameField(::Item<CIntegerText>(*this, kSaveRange, kLast), time.loopEnd, 0, time.LastFrame());
    ::Item<CControl>(*this, kSaveRange, kCurrent).SetValue(1);
}

bool CSaveRange::HasRange() const {
    return ::Item<CControl>(*this, kSaveRange, kRange).GetValue() != 0;
}

int32_t CSaveRange::Frame(Item item) const {
    return ::Item<CIntegerText>(*this, kSaveRange, item).GetNumber() - 1;
}

bool CSaveRange::Validate() {
    return CDialogDirector::Validate() && AreInOrder(First(), Last());
}
