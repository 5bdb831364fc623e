#include "tavex/app/view/background_footage.h"

#include "platform/files.h"
#include "platform/ui.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/output/document_printing.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/dib_holder.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/base/vlcore/PublicAPI/image.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/movie_size.h"
#include "tavex/ui/panes/document_window.h"
#include "tavex/ui/support/file_chooser.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

constexpr int16_t kResizeAlert = 139;

struct Footage {
    std::string path;
    AviMovie movie;  // without frames when the file can't be read
    int32_t frame = -1;
    std::unique_ptr<CGWorldBuffer> picture;  // of that frame
};
Footage& footage = *new Footage;  // at the program's end the Toolbox, which frees pictures, is gone before it

// The one that is asked for stays open.
const AviMovie& MovieAt(const std::string& path) {
    if (footage.path == path) return footage.movie;
    footage = {.path = path};
    if (!OpenAviReader(path, footage.movie)) footage.movie = {};
    return footage.movie;
}

void OfferSizeOfMovie(TUIDoc& document, const AviMovie& movie) {
    CConstrainedWindow* window = document.DocumentWindow();
    if (!window || HasShapeOfView(movie.width, movie.height)) return;
    if (CallAlertHook(AlertKind::Caution, kResizeAlert) != 1) return;
    document.SetAspect(movie.width, movie.height);
    window->SetConstrainProportions(true);
    window->SetSizeLocked(true);
}

void OpenBackgroundMovie(TUIDoc& document, const std::string& path) {
    ReleaseFootage();
    const AviMovie movie = MovieAt(path);
    if (movie.frames == 0) return ShowNotOpened(path, host::WhyNotRead(host::GetLastError(), "AVI movie"));
    OfferSizeOfMovie(document, movie);
    document.animController->backgroundMovie = {.file = path, .shown = true};
    document.display.bgPicOn = false;
    if (gSceneRenderer) gSceneRenderer->renderOver = RenderOver::Picture;
    document.DoCommand(cmdSceneChanged);
    document.DoCommand(cmdRedraw);
}

}  // namespace

void ReleaseFootage() {
    footage = {};
}

void ChooseFootage(TUIDoc& document) {
    FSSpec file;
    if (AskForMovieFile("Import AVI footage", &file)) OpenBackgroundMovie(document, PathOfSpec(file));
}

Rect FootageRect(const CAnimController& controller) {
    if (controller.backgroundMovie.file.empty()) return {};
    const AviMovie& movie = MovieAt(controller.backgroundMovie.file);
    return {0, 0, int16_t(movie.height), int16_t(movie.width)};
}

Rect FitRectKeepAspect(const Rect& destination, const Rect& movie) {
    const int roomAcross = destination.right - destination.left, roomDown = destination.bottom - destination.top;
    const double aspect = double(movie.right - movie.left) / std::max(movie.bottom - movie.top, 1);
    const bool isWider = aspect * roomDown > roomAcross;
    const int width = isWider ? roomAcross : ToInt(aspect * roomDown + 0.49);
    const int height = isWider ? ToInt(roomAcross / aspect + 0.49) : roomDown;
    const int left = destination.left + (roomAcross - width) / 2, top = destination.top + (roomDown - height) / 2;
    return {int16_t(top), int16_t(left), int16_t(top + height), int16_t(left + width)};
}

// In its own size. Null when it cannot be drawn.
static CGWorldBuffer* PictureOfFrame(int32_t frame) {
    if (footage.frame == frame) return footage.picture.get();
    footage.frame = frame;
    footage.picture.reset();
    const int32_t width = footage.movie.width, height = footage.movie.height;
    TVLImage drawn(width, height, 32, true, VLImageMemory::DibSection);
    auto picture = std::make_unique<CGWorldBuffer>();
    if (!drawn.IsValid() || !picture->Create(width, height, CGWorldBuffer::kScreenDepth)) return nullptr;
    const bool isDrawn = DrawAviFrame(frame, drawn.GetDC(), drawn.Bounds());
    drawn.ReleaseDC();
    if (!isDrawn) return nullptr;
    for (int32_t y = 0; y < height; ++y)
        std::copy_n(drawn.PixelMap().At<uint32_t>(0, y), width, picture->LockPixelMap()->At<uint32_t>(0, y));
    return (footage.picture = std::move(picture)).get();
}

void DrawBackgroundMovieFrame(int32_t wholeWidth, int32_t wholeHeight) {
    const CAnimController* controller = gCurrentAnimController;
    if (!controller || controller->backgroundMovie.file.empty()) return;
    const AviMovie& movie = MovieAt(controller->backgroundMovie.file);
    const double seconds = controller->CurrentFrame() / std::max(controller->framesPerSecond, 1);
    const int32_t frame = ToInt(seconds * movie.framesPerSecond + 0.001);
    if (frame >= movie.frames) return;

    Rect place = FitRectKeepAspect({0, 0, int16_t(wholeHeight), int16_t(wholeWidth)}, FootageRect(*controller));
    if (gBandedPicture) OffsetRect(&place, gBandedPicture->left, gBandedPicture->top);
    CGWorldBuffer* const picture = PictureOfFrame(frame);
    if (!picture) return;
    RGBColor fore, back;  // would tint the copy
    GetForeColor(&fore);
    GetBackColor(&back);
    ForeColor(blackColor);
    BackColor(whiteColor);
    picture->CopyScaledToPort(place);
    RGBForeColor(&fore);
    RGBBackColor(&back);
}
