#include "tavex/app/output/movie_making.h"

#include "classlib/application.h"
#include "classlib/failure.h"
#include "macshim/files/paths_and_volumes.h"
#include "platform/files.h"
#include "platform/movies.h"
#include "platform/programs.h"
#include "platform/ui.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/output/document_rendering.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/arrays.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/sound_clips.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/interchange/image_file_request.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/dialogs/movie_settings_dialog.h"
#include "tavex/ui/panes/status_bar.h"
#include "tavex/ui/support/centred_alerts.h"
#include "tavex/ui/support/command_numbers.h"

namespace {

constexpr int16_t kWritingImage = 6, kWritingFrame = 7;
constexpr int kFullRender = 1, kSketch = 2;  // of the render styles

PictureStyle StyleOfMovie(const MovieSettings& movie) {
    if (movie.renderStyle == kFullRender) return PictureStyle::FullRender;
    if (movie.renderStyle == kSketch) return PictureStyle::Sketch;
    return movie.smoothEdges ? PictureStyle::SmoothEdges : PictureStyle::AsDisplayed;
}

// Takes the frames of a movie one after the other; the number is that of the animation.
using FrameTaker = std::function<bool(CGWorldBuffer& frame, int number)>;

// False when the user has cancelled or a frame was not taken; the animation stands where it stood before.
bool MakeFrames(TUIDoc& document, int16_t progressText, const FrameTaker& take) {
    CAnimController& controller = *document.animController;
    const MovieSettings& movie = controller.movie;
    const MovieSize size = SizeOfMovie(document);
    CGWorldBuffer buffer;
    if (!buffer.Create(size.width, size.height, CGWorldBuffer::kWithRenderContext)) return false;

    const float before = controller.CurrentFrame();
    AtEnd goBack([&] {
        controller.SetCurrentFrame(before, false, true);
        document.InvalidateAllForDisplay();
        document.DoCommand(cmdEvaluateRedraw);
    });
    CTavexStatusBar status(document.Window());
    const std::string text = GetIndexedString(kProgressTexts, progressText) + " ";
    const int first = movie.outputStartFrame, last = std::min(movie.outputEndFrame, controller.LastFrame());
    const float count = float(last - first + 1);
    const double step = StepOfMovie(controller);
    for (int made = 0; first + made * step <= last + 0.001; ++made) {
        const float frame = float(first + made * step);
        status.SetText(text + std::to_string(int(frame) + 1));
        status.SetPart((frame - float(first)) / count, (frame - float(first) + float(step)) / count);
        status.SetProgress(0);
        controller.SetCurrentFrame(frame, false, true);
        DrawPicture(document, buffer, StyleOfMovie(movie));
        if (std::exchange(gRenderIncomplete, false) || status.UserCancelled() || !take(buffer, int(frame)))
            return false;
    }
    return true;
}

std::string ProposedName(const TUIDoc& document) {
    constexpr int16_t kNames = 1, kMovieName = 6;
    const std::string name = BaseNameOfPath(document.animController->movie.movieName);
    return name.empty() ? GetIndexedString(kNames, kMovieName) : name;
}

// Chosen for one movie, proposed for the next.
struct Compression {
    enum Kind { MotionJpeg, None };
    int kind = MotionJpeg, quality = 90;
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
    };
    if (host::RunDialog("Video Compression", items, {"OK", "Cancel"}) != 0) return false;
    compression = {items[0].value, items[1].value};
    return true;
}

// The part of the sound that belongs to the frames of the movie. False when there is none, or it can't be read.
bool AddSound(const CAnimController& controller, const std::string& silentMovie, const std::string& path) {
    const SoundTrack& sound = controller.sound;
    const MovieSettings& movie = controller.movie;
    const int first = std::max(sound.startFrame, movie.outputStartFrame),
              last = std::min(sound.endFrame, movie.outputEndFrame);
    if (sound.file.empty() || first > last) return false;

    const std::unique_ptr<CWaveClip> clip = CreateWaveClip(sound.file);
    const double perFrame = clip ? double(clip->SamplesPerSecond()) / std::max(controller.framesPerSecond, 1) : 0;
    const auto samples = [&](int frames) { return int64_t(frames * perFrame); };
    if (clip && host::AddSoundToMovie(silentMovie.c_str(), sound.file.c_str(), samples(first - movie.outputStartFrame),
                                      samples(first - sound.startFrame), samples(last - first + 1), path.c_str()))
        return true;
    constexpr int16_t kNoSound = 42;
    ShowWarningText(GetIndexedString(kMessageTexts, kNoSound));
    return false;
}

void WriteAviMovie(TUIDoc& document) {
    const CAnimController& controller = *document.animController;
    host::FileDialog file{.title = "", .name = ProposedName(document) + ".avi", .filters = {{"AVI movie", {"avi"}}}};
    if (!host::AskForFileToSave(file) || !AskCompression()) return;

    host::FileReplacement silent, sounding;
    const std::string silentPath = silent.Begin(file.path);
    const MovieSize size = SizeOfMovie(document);
    const host::MovieFormat format = {
        .width = size.width,
        .height = size.height,
        .rate = host::DWORD(std::max(RateOfMovie(controller), 1)),
        .codec = compression.kind == Compression::None ? host::FourCC("DIB ") : host::FourCC("MJPG"),
        .quality = compression.quality};
    const auto writer = silentPath.empty() ? nullptr : host::MovieWriter::Create(silentPath.c_str(), format);
    bool failed = !writer;
    std::vector<uint32_t> rows(size_t(size.width) * size.height);
    const bool complete = writer && MakeFrames(document, kWritingFrame, [&](CGWorldBuffer& frame, int) {
                              for (int y = 0; y < size.height; ++y)  // the bottom row comes first
                                  std::copy_n(frame.LockPixelMap()->At<uint32_t>(0, size.height - 1 - y), size.width,
                                              &rows[size_t(y) * size.width]);
                              failed = !writer->WriteFrame(rows.data());
                              return !failed;
                          });
    // What was made before the user stopped is a movie, too.
    if (writer && !writer->Close()) failed = true;
    const bool hasSound = complete && !failed && AddSound(controller, silentPath, sounding.Begin(file.path));
    if (failed || !(hasSound ? sounding : silent).Commit()) return void(StopAlertCentered(kNotWrittenAlert));
    if (complete) host::ShellExecuteA(nullptr, "open", file.path.c_str(), nullptr, nullptr, 1);
}

std::string ImageOfFrame(const std::string& chosen, int frame) {
    char number[32];
    std::snprintf(number, sizeof number, "_%04d", frame + 1);
    return SetPathExtension(chosen, "") + number + std::string(host::SplitPath(std::string_view(chosen)).extension);
}

void WriteImageSequence(TUIDoc& document) {
    const CAnimController& controller = *document.animController;
    const auto allImages = [&](const std::string& chosen) {
        std::vector<std::string> images;
        const int last = std::min(controller.movie.outputEndFrame, controller.LastFrame());
        for (int frame = controller.movie.outputStartFrame; frame <= last; ++frame)
            images.push_back(ImageOfFrame(chosen, frame));
        return images;
    };
    CImageFileRequest request;
    std::string path = ProposedName(document);
    if (request.AskSaveFile(path, allImages)) return;
    bool failed = false;
    MakeFrames(document, kWritingImage, [&](CGWorldBuffer& frame, int number) {
        request.adapter = std::make_unique<COffscreenImageAdapter>(&frame);
        failed = request.SaveTo(ImageOfFrame(path, number)) != kImageDone;
        return !failed;
    });
    if (failed) StopAlertCentered(kNotWrittenAlert);
}

}  // namespace

void AskAndMakeMovie(TUIDoc& document) {
    int32_t command = 0;
    {
        CMakeMovie dialog;
        dialog.Init(&document, &document);
        command = dialog.RunModal();
    }
    gApplication->UpdateWindows();  // what the dialog has covered
    if (command != cmdOK) return;
    document.animController->movie.outputType == kAviMovie ? WriteAviMovie(document) : WriteImageSequence(document);
    document.DoCommand(cmdSceneChanged);
}

void PlayMovieFile() {
    host::FileDialog file{.title = "", .filters = {{"AVI movie", {"avi"}}}};
    if (!host::AskForFileToOpen(file)) return;
    constexpr int16_t kCannotBeOpened = 38;
    constexpr intptr_t kLastError = 32;
    if (host::ShellExecuteA(nullptr, "open", file.path.c_str(), nullptr, nullptr, 1) <= kLastError)
        ShowWarningText(MessageText(kCannotBeOpened, file.path));
}
