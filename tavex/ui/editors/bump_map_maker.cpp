#include "tavex/ui/editors/bump_map_maker.h"

#include "macshim/toolbox.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/interchange/image_file_request.h"
#include "tavex/scene/geometry/bump_slopes.h"
#include "tavex/ui/panes/status_bar.h"
#include "tavex/ui/support/centred_alerts.h"

bool MakeBumpMap(std::string& path) {
    constexpr int16_t kQuestion = 1143;
    if (ShowAlert(kQuestion, AlertSign::Caution) != 1) return false;

    auto pixels = std::make_unique<CImageAdapter>();
    CImageAdapter& adapter = *pixels;
    CImageFileRequest request(std::move(pixels));
    if (request.ReadInfo(path) || request.Load()) return TellUnreadableImage(path), false;
    CTavexStatusBar status;
    const auto showProgress = [&](float done) {
        status.SetProgress(done);
        return !status.UserCancelled();
    };
    const bool isMade = HeightsToSlopes(adapter.image->PixelMap(), showProgress);
    InitCursor();
    const std::string bumpMap = SetPathExtension(path, "bum");
    if (!isMade) return false;
    if (request.SaveTo(bumpMap)) return ShowNotWritten(bumpMap), false;
    path = bumpMap;
    return true;
}
