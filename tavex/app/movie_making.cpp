#include "tavex/app/movie_making.h"

#include "classlib/application.h"
#include "classlib/failure.h"
#include "platform/movies.h"
#include "platform/programs.h"
#include "platform/ui.h"
#include "tavex/app/centred_alerts.h"
#include "tavex/app/command_numbers.h"
#include "tavex/app/document_rendering.h"
#include "tavex/app/tui_doc.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/arrays.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/interchange/image_file_request.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/movie_settings_dialog.h"
#include "tavex/ui/status_bar.h"

namespace {

constexpr int16_t kProgressTexts = 1035, kWritingImage = 6, kWritingFrame = 7;
constexpr int16_t kNotWrittenAlert = 156;
constexpr int kFullRender = 1;  // of the render styles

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
        DrawPicture(document, buffer, movie.renderStyle == kFullRender);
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

void WriteAviMovie(TUIDoc& document) {
    host::FileDialog file{.title = "", .name = ProposedName(document) + ".avi", .filters = {{"AVI movie", {"avi"}}}};
    if (!host::AskForFileToSave(file)) return;
    const MovieSize size = SizeOfMovie(document);
    const int rate = std::max(RateOfMovie(*document.animController), 1);
    const auto writer = host::MovieWriter::Create(
        file.path.c_str(), {.width = size.width, .height = size.height, .rate = host::DWORD(rate)});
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
    if (failed) return void(StopAlertCentered(kNotWrittenAlert));
    if (complete) host::ShellExecuteA(nullptr, "open", file.path.c_str(), nullptr, nullptr, 1);
}

void WriteImageSequence(TUIDoc& document) {
    CImageFileRequest request;
    std::string path = ProposedName(document);
    if (request.AskSaveFile(path)) return;
    const ImageFormat* format = ImageFormatOfExtension(path);
    if (!format) format = ImageFormatOfType(request.saveType);
    const std::string stem = SetPathExtension(path, "");
    bool failed = false;
    MakeFrames(document, kWritingImage, [&](CGWorldBuffer& frame, int number) {
        char name[32];
        std::snprintf(name, sizeof name, "_%04d.", number + 1);
        request.adapter = std::make_unique<COffscreenImageAdapter>(&frame);
        failed = request.SaveTo(stem + name + format->extensions[0]) != kImageDone;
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
    if (host::AskForFileToOpen(file)) host::ShellExecuteA(nullptr, "open", file.path.c_str(), nullptr, nullptr, 1);
}
