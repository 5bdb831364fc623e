#include "tavex/app/output/movie_making.h"

#include "classlib/application.h"
#include "classlib/failure.h"
#include "macshim/files/paths_and_volumes.h"
#include "macshim/quickdraw/gworlds.h"
#include "platform/files.h"
#include "platform/movies.h"
#include "platform/programs.h"
#include "platform/ui.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/document/ui_anim_controller.h"
#include "tavex/app/output/document_rendering.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/arrays.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/sound_clips.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/interchange/image_file_request.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/dialogs/movie_settings_dialog.h"
#include "tavex/ui/panes/status_bar.h"

namespace {

constexpr int16_t kWritingImage = 6, kWritingFrame = 7;
constexpr int kFullRender = 1, kSketch = 2;  // of the render styles

constexpr int16_t kSavePrompt = 21;
constexpr const char* kStreamName = "Tavex Video";

bool LaunchMoviePlayer(const std::string& path) {
    constexpr intptr_t kLastError = 32;
    return host::ShellExecuteA(nullptr, "open", path.c_str(), nullptr, nullptr, 1) > kLastError;
}

PictureStyle StyleOfMovie(const MovieSettings& movie) {
    if (movie.renderStyle == kFullRender) return PictureStyle::FullRender;
    if (movie.renderStyle == kSketch) return PictureStyle::Sketch;
    return movie.smoothEdges ? PictureStyle::SmoothEdges : PictureStyle::AsDisplayed;
}

// The frames of the animation that the movie shows.
std::vector<float> FramesOfMovie(const CAnimController& controller) {
    const int first = controller.movie.outputStartFrame,
              last = std::min(controller.movie.outputEndFrame, controller.LastFrame());
    const double step = StepOfMovie(controller);
    std::vector<float> frames;
    for (int made = 0; first + made * step <= last + 0.001; ++made) frames.push_back(float(first + made * step));
    return frames;
}

// In files 255 is opaque. So it is in final images and sketches, while the view has it the other way round.
std::unique_ptr<CPixelAdapter> PixelsOfFrame(const CGWorldBuffer& frame, const MovieSettings& movie) {
    if (movie.renderStyle != kFullRender && movie.renderStyle != kSketch)
        return std::make_unique<CRenderContextImageAdapter>(*frame.RenderContext());
    auto pixels = std::make_unique<CGWorldImageAdapter>(GetGWorldPixMap(frame.World()));
    pixels->invertAlpha = false;
    return pixels;
}

// Takes the frames of a movie one after the other; the number is that of the animation. False: the last error tells
// why.
using FrameTaker = std::function<bool(CGWorldBuffer& frame, int number)>;

struct MadeFrames {
    int count = 0, wanted = 0;
    host::DWORD error = 0;  // that has ended them; 0 when the user has

    bool AreAll() const { return count == wanted; }
};

// The animation stands where it stood before.
MadeFrames MakeFrames(TUIDoc& document, int16_t progressText, const FrameTaker& take) {
    CAnimController& controller = *document.animController;
    const MovieSettings& movie = controller.movie;
    const MovieSize size = SizeOfMovie(document);
    const std::vector<float> frames = FramesOfMovie(controller);
    MadeFrames made{.wanted = int(frames.size())};
    const auto endBy = [&](host::DWORD error) {
        made.error = error ? error : host::ERROR_GEN_FAILURE;
        return made;
    };
    if (frames.empty()) return made;
    CGWorldBuffer buffer;
    if (!buffer.Create(size.width, size.height, CGWorldBuffer::kWithRenderContext))
        return endBy(host::ERROR_NOT_ENOUGH_MEMORY);

    const float before = controller.CurrentFrame();
    AtEnd goBack([&] {
        gMemoryFailed = false;  // that was for a frame of the movie; the view may fit
        controller.SetCurrentFrame(before, false, true);
        document.InvalidateAllForDisplay();
        document.DoCommand(cmdEvaluateRedraw);
    });
    CTavexStatusBar status;
    const std::string text = GetIndexedString(kProgressTexts, progressText) + " ";
    try {
        for (const float frame : frames) {
            status.SetText(text + std::to_string(int(frame) + 1));
            status.SetPart(float(made.count) / float(frames.size()), float(made.count + 1) / float(frames.size()));
            status.SetProgress(0);
            controller.SetCurrentFrame(frame, false, true);
            const bool isWhole = DrawPicture(document, buffer, StyleOfMovie(movie));
            if (status.UserCancelled()) return made;
            if (!isWhole) return endBy(host::ERROR_NOT_ENOUGH_MEMORY);
            if (!take(buffer, int(frame))) return endBy(host::GetLastError());
            ++made.count;
        }
    } catch (const std::bad_alloc&) {
        return endBy(host::ERROR_NOT_ENOUGH_MEMORY);
    }
    return made;
}

std::string ProposedName(const TUIDoc& document) {
    constexpr int16_t kNames = 1, kMovieName = 6;
    const std::string name = NameOfMovie(*document.animController);
    return name.empty() ? GetIndexedString(kNames, kMovieName) : name;
}

// Chosen for one movie, proposed for the next.
struct Compression {
    enum Kind { MotionJpeg, None };
    int kind = MotionJpeg, quality = 90;
    int dataRate = 0;  // kilobytes a second; 0: any
} compression;

bool AskCompression() {
    std::vector<host::DialogItem> items = {
        {.kind = host::DialogItem::Choice,
         .label = "Format",
         .choices = {"Motion JPEG", "Uncompressed"},
         .value = compression.kind},
        {.kind = host::DialogItem::Number,
         .label = "Quality",
         .value = compression.quality,
         .minimum = 1,
         .maximum = 100},
        // Both formats know only key frames.
        {.kind = host::DialogItem::Number,
         .label = "Key frame every",
         .value = 1,
         .minimum = 1,
         .maximum = 1,
         .enabled = false},
        {.kind = host::DialogItem::Number,
         .label = "Data rate (KB/s, 0: any)",
         .value = compression.dataRate,
         .maximum = 1'000'000},
    };
    if (host::RunDialog("Video Compression", items, {"OK", "Cancel"}) != 0) return false;
    compression = {items[0].value, items[1].value, items[3].value};
    return true;
}

std::vector<uint32_t> BottomRowFirst(CPixelAdapter& frame) {
    const size_t width = size_t(frame.Width());
    std::vector<uint32_t> pixels(width * frame.Height());
    for (int y = 0; y < frame.Height(); ++y) frame.ReadRow(frame.Height() - 1 - y, {&pixels[y * width], width});
    if (frame.invertAlpha)
        for (uint32_t& pixel : pixels) pixel ^= 0xFF000000;
    return pixels;
}

std::string ImageOfFrame(const std::string& chosen, int frame) {
    char number[32];
    std::snprintf(number, sizeof number, "_%04d", frame + 1);
    return SetPathExtension(chosen, "") + number + std::string(host::SplitPath(std::string_view(chosen)).extension);
}

// From the first to the last frame of the movie that has sound.
std::pair<int, int> SoundingFrames(const CAnimController& controller) {
    return {std::max(controller.sound.startFrame, controller.movie.outputStartFrame),
            std::min(controller.sound.endFrame, controller.movie.outputEndFrame)};
}

// As the movie has it: with the silence before it, and at most 16 bits a sample.
int64_t BytesOfSound(const CAnimController& controller, const CWaveClip& wave) {
    const int frames = SoundingFrames(controller).second - controller.movie.outputStartFrame + 1;
    const double seconds = double(frames) / std::max(controller.framesPerSecond, 1);
    return int64_t(seconds * wave.SamplesPerSecond()) * wave.Channels() * (wave.HasSignedSamples() ? 2 : 1);
}

TUIDoc& DocumentOf(const CAnimController& controller) {
    return static_cast<TUIDoc&>(*controller.scene);
}

}  // namespace

// Null for a movie without sound. One that cannot be read is told before the frames are made.
std::unique_ptr<CWaveClip> TUIAnimController::SoundOfMovie() const {
    const auto [first, last] = SoundingFrames(*this);
    if (sound.file.empty() || first > last) return nullptr;
    std::unique_ptr<CWaveClip> wave = CreateWaveClip(sound.file);
    if (wave && wave->TotalSamples() > 0) return wave;
    const std::string why = host::WhyNotRead(host::GetLastError(), "WAV file");
    ShowNotOpened(sound.file, why + " The movie will have no sound.");
    return nullptr;
}

bool TUIAnimController::MergeSoundTrack(const CWaveClip& wave, const std::string& silentMovie,
                                        const std::string& path) const {
    const auto [first, last] = SoundingFrames(*this);
    const double perFrame = double(wave.SamplesPerSecond()) / std::max(framesPerSecond, 1);
    const auto samples = [&](int frames) { return int64_t(frames * perFrame); };
    return host::AddSoundToMovie(silentMovie.c_str(), wave.Path().c_str(), samples(first - movie.outputStartFrame),
                                 samples(first - sound.startFrame), samples(last - first + 1), path.c_str(),
                                 kStreamName);
}

void TUIAnimController::WriteAviMovie() {
    TUIDoc& document = DocumentOf(*this);
    const std::unique_ptr<CWaveClip> wave = SoundOfMovie();
    host::FileDialog file{.title = GetIndexedString(kMessageTexts, kSavePrompt),
                          .name = ProposedName(document) + ".avi",
                          .filters = {{"AVI movie", {"avi"}}}};
    if (!host::AskForFileToSave(file) || !AskCompression()) return;

    host::FileReplacement silent, sounding;
    const std::string silentPath = silent.Begin(file.path);
    const MovieSize size = SizeOfMovie(document);
    const host::MovieFormat format = {
        .width = size.width,
        .height = size.height,
        .rate = host::DWORD(std::max(RateOfMovie(*this), 1)),
        .codec = compression.kind == Compression::None ? host::FourCC("DIB ") : host::FourCC("MJPG"),
        .quality = compression.quality,
        .bytesPerSecond = int64_t{compression.dataRate} * 1024,
        .name = kStreamName,
        .frames = int(FramesOfMovie(*this).size()),
        .soundBytes = wave ? BytesOfSound(*this, *wave) : 0};
    const auto writer = silentPath.empty() ? nullptr : host::MovieWriter::Create(silentPath.c_str(), format);
    if (!writer) return ShowNotWritten(file.path);

    MadeFrames made = MakeFrames(document, kWritingFrame, [&](CGWorldBuffer& frame, int) {
        return writer->WriteFrame(BottomRowFirst(*PixelsOfFrame(frame, movie)).data());
    });
    // Whatever has ended them, the frames so far are a movie. Without any the file of before stays.
    const int written = made.count;
    made.count = writer->Close();
    if (made.count < written) made.error = host::GetLastError();
    if (made.count == 0) {
        host::DeleteFileA(silentPath.c_str());  // a full disk needs the room at once
        host::SetLastError(made.error);
        return made.error ? ShowNotWritten(file.path) : void();
    }
    const bool complete = made.AreAll();
    const bool hasSound = complete && wave && MergeSoundTrack(*wave, silentPath, sounding.Begin(file.path));
    const std::string whySilent = host::WhyNotWritten(host::GetLastError());
    if (!(hasSound ? sounding : silent).Commit()) return ShowNotWritten(file.path);
    if (complete && wave && !hasSound)
        ShowWarningText("\"" + std::string(NameIn(file.path)) + "\" has no sound. " + whySilent);
    if (made.error)
        ShowWarningText("\"" + std::string(NameIn(file.path)) + "\" ends after " + std::to_string(made.count) + " of " +
                        std::to_string(made.wanted) + " frames. " + host::WhyNotWritten(made.error));
    if (complete) LaunchMoviePlayer(file.path);
}

void TUIAnimController::MakeMovie() {
    TUIDoc& document = DocumentOf(*this);
    const auto allImages = [&](const std::string& chosen) {
        std::vector<std::string> images;
        for (const float frame : FramesOfMovie(*this)) images.push_back(ImageOfFrame(chosen, int(frame)));
        return images;
    };
    CImageFileRequest request;
    if (movie.renderStyle == kFullRender && gSceneRenderer->renderOver != RenderOver::Picture)
        request.background = ImagePixel(gSceneRenderer->Background());
    request.message = "Save the movie's images";
    std::string path = ProposedName(document);
    if (request.AskSaveFile(path, allImages)) return;
    const MadeFrames made = MakeFrames(document, kWritingImage, [&](CGWorldBuffer& frame, int number) {
        request.adapter = PixelsOfFrame(frame, movie);
        return request.SaveTo(ImageOfFrame(path, number)) == kImageDone;
    });
    if (!made.error) return;
    const std::string missing = allImages(path)[size_t(made.count)];
    host::SetLastError(made.error);
    ShowNotWritten(missing);
}

void AskAndMakeMovie(TUIDoc& document) {
    auto& controller = static_cast<TUIAnimController&>(*document.animController);
    MovieSettings before;
    {
        CMakeMovie dialog;
        dialog.Init(&document, &document);
        before = controller.movie;
        if (dialog.RunModal() != cmdOK) return;
    }
    gApplication->UpdateWindows();  // what the dialog has covered
    if (controller.movie != before) document.DoCommand(cmdSceneChanged);
    controller.movie.outputType == kAviMovie ? controller.WriteAviMovie() : controller.MakeMovie();
}

void TUIAnimController::PlayMovieFile() {
    host::FileDialog file{.title = "Play movie file", .filters = {{"AVI movie", {"avi"}}}};
    if (!host::AskForFileToOpen(file)) return;
    if (!LaunchMoviePlayer(file.path))
        ShowWarningText("There is no program here that plays \"" + std::string(NameIn(file.path)) + "\".");
}
