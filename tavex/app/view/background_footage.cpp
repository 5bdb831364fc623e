#include "tavex/app/view/background_footage.h"

#include "platform/ui.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/dib_holder.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/base/vlcore/PublicAPI/image.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/support/command_numbers.h"

namespace {

constexpr int16_t kMovieMissing = 26;

struct OpenFootage {
    std::string path;
    AviMovie movie;  // without frames when the file can't be read
};

// The one that is asked for stays open.
const AviMovie& MovieAt(const std::string& path) {
    static OpenFootage open;
    if (open.path == path) return open.movie;
    open.path = path;
    if (!OpenAviReader(path, open.movie)) open.movie = {};
    return open.movie;
}

}  // namespace

void ChooseFootage(TUIDoc& document) {
    host::FileDialog file{.filters = {{"AVI movie", {"avi"}}}};
    if (!host::AskForFileToOpen(file)) return;
    if (MovieAt(file.path).frames == 0) return void(ShowWarningText(GetIndexedString(kMessageTexts, kMovieMissing)));
    document.animController->backgroundMovie = {.file = file.path, .shown = true};
    document.display.bgPicOn = false;
    document.DoCommand(cmdSceneChanged);
    document.DoCommand(cmdRedraw);
}

void DrawFootage(int32_t width, int32_t height) {
    const CAnimController* controller = gCurrentAnimController;
    if (!controller || controller->backgroundMovie.file.empty()) return;
    const AviMovie& movie = MovieAt(controller->backgroundMovie.file);
    const double seconds = controller->CurrentFrame() / std::max(controller->framesPerSecond, 1);
    const int32_t frame = int32_t(seconds * movie.framesPerSecond + 0.001);
    if (frame >= movie.frames) return;

    TVLImage picture(width, height, 32, true, VLImageMemory::DibSection);
    CGWorldBuffer buffer;
    if (!picture.IsValid() || !buffer.Create(width, height, CGWorldBuffer::kScreenDepth)) return;
    const bool drawn = DrawAviFrame(frame, picture.GetDC(), picture.Bounds());
    picture.ReleaseDC();
    if (!drawn) return;
    for (int32_t y = 0; y < height; ++y)
        std::copy_n(picture.PixelMap().At<uint32_t>(0, y), width, buffer.LockPixelMap()->At<uint32_t>(0, y));
    buffer.CopyToPort(buffer.GetBounds(), buffer.GetBounds());
}
