#include "tavex/ui/dialogs/movie_settings_dialog.h"

#include "classlib/popup.h"
#include "classlib/text.h"
#include "macshim/toolbox.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/base/time_codes.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/movie_size.h"
#include "tavex/scene/universe/universe.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

constexpr int32_t kView = 136 * 256;
enum MovieItem : int32_t {
    kSize = kView + 3,
    kSizeText,
    kName,
    kAnimationRate = kView + 7,
    kOwnRate,
    kRate,
    kStart = kView + 15,  // hours, minutes, seconds, frames
    kEnd = kView + 22,
    kRateText = kView + 31,
    kLengthText,
    kCountText,
    kOutput,
    kRenderSettings,
    kStyle,
    kSmooth,
    kSmoothText,
};
constexpr int kTimeFields = 4;
constexpr int16_t kAsDisplayed = 1, kFullRender = 2, kSketch = 3;  // of the styles
constexpr int16_t kNegativeRange = 29, kReversedRange = 30, kRangePastEnd = 31;
constexpr float kResolutions[] = {1, 0.5f, 0.25f};

}  // namespace

// ---- What the settings mean ----------------------------------------------------------------------------------------

MovieSize SizeOfMovie(CUniverse& scene) {
    const MovieSettings& movie = scene.animController->movie;
    const float height =
        MovieOutputHeight(movie.resolution, movie.outputWidth, movie.outputHeight, CurrentViewAspect());
    return {std::max(int(movie.outputWidth * movie.resolution), 1), std::max(int(height), 1)};
}

int RateOfMovie(const CAnimController& controller) {
    const int rate = controller.framesPerSecond;
    return controller.movie.useCustomFramesPerSec ? std::clamp(controller.movie.outputFramesPerSec, 1, rate) : rate;
}

double StepOfMovie(const CAnimController& controller) {
    return double(controller.framesPerSecond) / std::max(RateOfMovie(controller), 1);
}

// ---- The dialog ----------------------------------------------------------------------------------------------------

template <typename T>
T* CMakeMovie::Item(int32_t item) const {
    return Window()->Find<T>(item);
}

void CMakeMovie::Init(CUniverse* newScene, CDirectorOwner* chief) {
    CDirector::Init(chief);
    scene = newScene;
    controller = scene->animController.get();
    BuildFrom("MakeMovie");
    MovieSettings& movie = controller->movie;
    const bool hasRange = controller->loopEnd > controller->loopStart;
    movie.outputStartFrame = hasRange ? controller->loopStart : 0;
    movie.outputEndFrame = hasRange ? controller->loopEnd : controller->LastFrame();

    Item<CEditText>(kName)->SetText(ToolboxText(BaseNameOfPath(movie.movieName)));
    Item<CPopupPane>(kSize)->SetValue(movie.resolution > 0.5f ? 1 : movie.resolution > 0.25f ? 2 : 3);
    Item<CPopupPane>(kOutput)->SetValue(int16_t(std::clamp<int>(movie.outputType, kAviMovie, kImageSequence)));
    Item<CPopupPane>(kStyle)->SetValue(int16_t(std::clamp<int>(movie.renderStyle + 1, kAsDisplayed, kSketch)));
    Item<CCheckBox>(kSmooth)->SetValue(movie.smoothEdges);
    Item<CRadioControl>(movie.useCustomFramesPerSec ? kOwnRate : kAnimationRate)->SetValue(1);
    auto* rate = Item<CIntegerText>(kRate);
    rate->SetRange(1, controller->framesPerSecond);
    rate->SetNumber(std::clamp(movie.outputFramesPerSec, 1, controller->framesPerSecond));
    Item<CStaticText>(kRateText)->SetText(ToolboxText("(" + std::to_string(controller->framesPerSecond) + ")"));
    ShowTime(kStart, movie.outputStartFrame);
    ShowTime(kEnd, movie.outputEndFrame);
    ShowSize();
    ShowLength();
    ShowStyle();
    busy = false;
}

void CMakeMovie::ShowTime(int32_t firstItem, int frame) {
    CTimeCode time;
    time.SetFrameAndRate(frame, controller->framesPerSecond);
    const int32_t parts[kTimeFields] = {time.hours, time.minutes, time.seconds, time.frames};
    for (int i = 0; i < kTimeFields; ++i) {
        auto* field = Item<CIntegerText>(firstItem + i);
        field->SetRange(0, i == 0 ? 99 : i < 3 ? 59 : controller->framesPerSecond - 1);
        field->SetNumber(parts[i]);
    }
}

int CMakeMovie::TimeIn(int32_t firstItem) const {
    const auto part = [&](int i) { return Item<CIntegerText>(firstItem + i)->GetNumber(); };
    return CTimeCode(part(0), part(1), part(2), part(3), controller->framesPerSecond).totalFrames;
}

int CMakeMovie::Rate() const {
    const int own = Item<CIntegerText>(kRate)->GetNumber();
    return Item<CRadioControl>(kOwnRate)->GetValue() ? std::clamp(own, 1, controller->framesPerSecond)
                                                     : controller->framesPerSecond;
}

void CMakeMovie::ShowSize() {
    const int chosen = std::clamp<int>(Item<CPopupPane>(kSize)->GetValue(), 1, 3);
    const Restoring resolution(controller->movie.resolution, kResolutions[chosen - 1]);
    const MovieSize size = SizeOfMovie(*scene);
    Item<CStaticText>(kSizeText)->SetText(
        ToolboxText(std::to_string(size.width) + " x " + std::to_string(size.height)));
}

void CMakeMovie::ShowLength() {
    const int frames = TimeIn(kEnd) - TimeIn(kStart) + 1;
    CTimeCode length;
    length.SetFrameAndRate(std::max(frames, 0), controller->framesPerSecond);
    Item<CStaticText>(kLengthText)->SetText(ToolboxText(length.Format()));
    const int64_t made =
        (int64_t{std::max(frames, 0)} * Rate() + controller->framesPerSecond - 1) / controller->framesPerSecond;
    Item<CStaticText>(kCountText)->SetText(ToolboxText(std::to_string(made)));
}

// A full render has settings of its own, and smooth edges are one of them. Strokes are always smooth.
void CMakeMovie::ShowStyle() {
    const int16_t style = Item<CPopupPane>(kStyle)->GetValue();
    const auto show = [&](int32_t item, bool on) {
        on ? Window()->FindItem(item)->Show() : Window()->FindItem(item)->Hide();
    };
    show(kRenderSettings, style == kFullRender);
    for (int32_t item : {kSmooth, kSmoothText}) show(item, style == kAsDisplayed && gPreferences.useVelmUI);
}

void CMakeMovie::ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {
    if (busy) return;
    const Restoring quiet(busy, true);
    const auto* view = dynamic_cast<const CView*>(provider);
    if (!view) return;
    if (view->id == kSize) return ShowSize();
    if (view->id == kStyle) return ShowStyle();
    if (view->id == kRate) Item<CRadioControl>(kOwnRate)->SetValue(1);
    ShowLength();
}

bool CMakeMovie::Validate() {
    if (!CDialogDirector::Validate()) return false;
    const int start = TimeIn(kStart), end = TimeIn(kEnd);
    const int16_t problem = start < 0                                                          ? kNegativeRange
                            : end < start                                                      ? kReversedRange
                            : start >= controller->frameCount || end >= controller->frameCount ? kRangePastEnd
                                                                                               : 0;
    if (problem) ShowWarningText(GetIndexedString(kMessageTexts, problem));
    return !problem;
}

void CMakeMovie::DoCommand(int32_t command, intptr_t extra) {
    if (command == cmdMovieRenderOptions) command = cmdRenderOptions;
    CDialogDirector::DoCommand(command, extra);
}

void CMakeMovie::FinishValues(int32_t command) {
    if (command != cmdOK) return;
    MovieSettings& movie = controller->movie;
    Str255 name;
    Item<CEditText>(kName)->GetText(name);
    movie.movieName = WindowsText(name);
    movie.resolution = kResolutions[std::clamp<int>(Item<CPopupPane>(kSize)->GetValue(), 1, 3) - 1];
    movie.outputType = Item<CPopupPane>(kOutput)->GetValue();
    movie.renderStyle = Item<CPopupPane>(kStyle)->GetValue() - 1;
    movie.smoothEdges = Item<CCheckBox>(kSmooth)->GetValue() != 0;
    movie.useCustomFramesPerSec = Item<CRadioControl>(kOwnRate)->GetValue();
    movie.outputFramesPerSec = Rate();
    movie.outputStartFrame = TimeIn(kStart), movie.outputEndFrame = TimeIn(kEnd);
}
