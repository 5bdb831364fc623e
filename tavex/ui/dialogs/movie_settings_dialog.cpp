#include "tavex/ui/dialogs/movie_settings_dialog.h"

#include "macshim/files/paths_and_volumes.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/base/time_codes.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/movie_size.h"
#include "tavex/scene/universe/universe.h"
#include "tavex/ui/support/command_numbers.h"

namespace {

constexpr int16_t kSizeTexts = 1043;
constexpr int kTimeFields = 4;
constexpr int16_t kAsDisplayed = 1, kFullRender = 2, kSketch = 3;  // of the styles
constexpr int16_t kNegativeRange = 29, kReversedRange = 30, kRangePastEnd = 31;
constexpr float kResolutions[] = {1, 0.5f, 0.25f};

}  // namespace

// ---- What the settings mean ----------------------------------------------------------------------------------------

std::string NameOfMovie(const CAnimController& controller) {
    std::string name(NameIn(controller.movie.movieName));
    for (const char* ending : {"tv3", "avi"})  // other points belong to the name, as in "take 1.5"
        if (StrEqualNoCase(SetPathExtension(name, ending), name)) name = SetPathExtension(name, "");
    return name;
}

MovieSize SizeOfMovie(CUniverse& scene) {
    const MovieSettings& movie = scene.animController->movie;
    const float height = MovieOutputHeight(movie.resolution, movie.outputWidth, movie.outputHeight);
    return {std::max(ToInt(movie.outputWidth * movie.resolution), 1), std::max(ToInt(height), 1)};
}

int RateOfMovie(const CAnimController& controller) {
    const int rate = controller.framesPerSecond;
    return controller.movie.useCustomFramesPerSec ? std::clamp(controller.movie.outputFramesPerSec, 1, rate) : rate;
}

double StepOfMovie(const CAnimController& controller) {
    return double(controller.framesPerSecond) / std::max(RateOfMovie(controller), 1);
}

// ---- The dialog ----------------------------------------------------------------------------------------------------

void CMakeMovie::Init(CUniverse* newScene, CDirectorOwner* chief) {
    scene = newScene;
    controller = scene->animController.get();
    CViewDialog::Init(chief);
    ValueChanged({}, 0);
}

void CMakeMovie::DefaultValues(Values& values) {
    MovieSettings& movie = controller->movie;
    const int rate = controller->framesPerSecond;
    values = {.name = NameOfMovie(*controller),
              .size = movie.resolution > 0.5f    ? 1
                      : movie.resolution > 0.25f ? 2
                                                 : 3,
              .output = std::clamp<int>(movie.outputType, kAviMovie, kImageSequence),
              .style = std::clamp<int>(movie.renderStyle + 1, kAsDisplayed, kSketch),
              .hasAnimationRate = !movie.useCustomFramesPerSec,
              .hasOwnRate = movie.useCustomFramesPerSec != 0,
              .smooth = movie.smoothEdges && gPreferences.useVelmUI,
              .rate = std::clamp(movie.outputFramesPerSec, 1, rate)};
    SetRange(kRate, 1, rate);
    SetItem(kRateText, "(" + std::to_string(rate) + ")");

    const auto [first, last] = controller->PlayRange();
    ShowTime(kStart, movie.outputStartFrame = first);
    ShowTime(kEnd, movie.outputEndFrame = last);
}

// A field goes as far as it does in the last frame, or all the way when one before it counts.
void CMakeMovie::ShowTime(int32_t firstItem, int frame) {
    const auto partsOf = [this](int whole) {
        std::array<int, kTimeFields> parts = {};
        FramesToTimecode(controller->framesPerSecond, whole, &parts[0], &parts[1], &parts[2], &parts[3]);
        return parts;
    };
    const std::array shown = partsOf(frame), last = partsOf(controller->LastFrame());
    const std::array greatest = {0, 59, 59, controller->framesPerSecond - 1};
    bool isWhole = false;
    for (size_t i = 0; i < kTimeFields; ++i) {
        SetRange(firstItem + int32_t(i), 0, isWhole ? greatest[i] : last[i]);
        SetItem(firstItem + int32_t(i), shown[i]);
        isWhole = isWhole || last[i] > 0;
    }
}

int CMakeMovie::TimeIn(int32_t firstItem) const {
    const auto part = [&](int i) { return Number(firstItem + i); };
    return CTimeCode(part(0), part(1), part(2), part(3), controller->framesPerSecond).totalFrames;
}

int CMakeMovie::Rate() const {
    return IsOn(kOwnRate) ? std::clamp(Number(kRate), 1, controller->framesPerSecond) : controller->framesPerSecond;
}

void CMakeMovie::ShowSize() {
    const Restoring resolution(controller->movie.resolution, kResolutions[Number(kSize) - 1]);
    const MovieSize size = SizeOfMovie(*scene);
    SetItem(kSizeText, GetIndexedString(kSizeTexts, 1) + " " + std::to_string(size.width) + " " +
                           GetIndexedString(kSizeTexts, 2) + " " + std::to_string(size.height));
}

void CMakeMovie::ShowLength() {
    CTimeCode length;
    length.SetFrameAndRate(std::max(TimeIn(kEnd) - TimeIn(kStart) + 1, 0), controller->framesPerSecond);
    char text[64];
    snprintf(text, sizeof text, "%1d:%02d:%02d:%02d", length.hours, length.minutes, length.seconds, length.frames);
    SetItem(kLengthText, std::string(text));
    const int64_t afterFirst = length.totalFrames - 1;
    SetItem(kCountText, afterFirst < 0 ? 0 : int32_t(afterFirst * Rate() / length.rate) + 1);
}

// A full render has settings of its own, and smooth edges are one of them. Strokes are always smooth.
void CMakeMovie::ShowStyle() {
    SetShown(kRenderSettings, Number(kStyle) == kFullRender);
    for (const int32_t item : {kSmooth, kSmoothText})
        SetShown(item, Number(kStyle) == kAsDisplayed && gPreferences.useVelmUI);
}

void CMakeMovie::ValueChanged(const ItemValue&, int32_t item) {
    SetShown(kRate, IsOn(kOwnRate));
    if (item == kOwnRate && IsOn(kOwnRate)) SelectField(kRate);
    ShowSize();
    ShowLength();
    ShowStyle();
}

bool CMakeMovie::ValidateRange() const {
    const int start = TimeIn(kStart), end = TimeIn(kEnd);
    const int16_t problem = start < 0                       ? kNegativeRange
                            : end < start                   ? kReversedRange
                            : end >= controller->frameCount ? kRangePastEnd
                                                            : 0;
    if (problem) ShowWarningText(GetIndexedString(kMessageTexts, problem));
    return !problem;
}

void CMakeMovie::ButtonCommand(int32_t) {
    supervisor->DoCommand(cmdRenderOptions);
}

void CMakeMovie::StoreValues(const Values& values) {
    if (IsCancelled()) return;
    MovieSettings& movie = controller->movie;
    if (values.name != NameOfMovie(*controller)) movie.movieName = values.name;
    movie.resolution = kResolutions[values.size - 1];
    movie.outputType = values.output;
    movie.renderStyle = values.style - 1;
    movie.smoothEdges = values.smooth;
    movie.useCustomFramesPerSec = values.hasOwnRate;
    movie.outputFramesPerSec = Rate();
    movie.outputStartFrame = TimeIn(kStart), movie.outputEndFrame = TimeIn(kEnd);
}
