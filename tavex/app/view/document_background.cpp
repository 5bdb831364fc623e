#include "classlib/application.h"
#include "macshim/toolbox.h"
#include "platform/files.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/base/vlcore/PublicAPI/blitter.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/interchange/image_engine.h"
#include "tavex/interchange/image_file_request.h"
#include "tavex/interchange/pict_format.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/movie_size.h"
#include "tavex/ui/panes/document_window.h"
#include "tavex/ui/support/centred_alerts.h"
#include "tavex/ui/support/pascal_strings.h"

Rect gProductionFrame;
float gOutputAspect = 4.0f / 3;
int32_t gImageWidth = 640, gImageHeight = 480;
int32_t gRenderWidth = 640, gRenderHeight = 480;

namespace {

constexpr int16_t kResizeAlert = 139, kNoMemoryAlert = 154, kTooSmallAlert = 1257;
constexpr int32_t kLeastSide = 6;
constexpr int16_t kCompanionPicture = 128;

// The image takes the size of the picture.
void TakeBackground(TUIDoc& document, std::unique_ptr<CGWorldBuffer> picture) {
    picture->SetOrigin(0, 0);
    gImageWidth = picture->Width();
    gImageHeight = picture->Height();
    gOutputAspect = float(gImageWidth) / float(gImageHeight);
    document.backgroundBuffer = std::move(picture);
}

// As far as the screen has room for it.
void TakeSizeOfPicture(TUIDoc& document, int32_t width, int32_t height) {
    constexpr int32_t kBeside = 2, kAbove = 131;
    const Rect screen = (*GetGrayRgn())->rgnBBox;
    const int32_t bars = document.DocumentWindow()->Margin().h;
    const double scale =
        std::min({1.0, double(screen.right - bars - kBeside) / width, double(screen.bottom - bars - kAbove) / height});
    document.SetAspect(int(std::lround(width * scale)), int(std::lround(height * scale)));
}

void FitToView(TUIDoc& document) {
    if (!document.mainView) return;
    const Rect view = document.mainView->ViewBounds();
    gProductionFrame = FitProductionFrame(view);
    ComputeRenderSize(view);
    document.mainView->Refresh();
}

PicHandle PictureOf(CGWorldBuffer& image) {
    COffscreenImageAdapter rows(&image);
    const int32_t width = rows.Width(), height = rows.Height();
    std::vector<uint32_t> pixels(size_t(width) * height);
    for (int32_t row = 0; row < height; ++row) rows.ReadRow(row, std::span(pixels).subspan(size_t(row) * width, width));
    return MakePicture({pixels.data(), width, height});
}

// One that also holds meshes may have been opened for them.
void CloseCompanion(int16_t companion, int16_t before) {
    if (Count1Resources('ACTR') == 0 && companion != before) CloseResFile(companion);
    UseResFile(before);
}

bool TakePicture(TUIDoc& document, PicHandle drawn) {
    if (!drawn || GetHandleSize(Handle(drawn)) < kPictureHeaderBytes) return false;
    const Rect frame = (*drawn)->picFrame;
    const Rect whole = {0, 0, int16_t(frame.bottom - frame.top), int16_t(frame.right - frame.left)};
    auto picture = std::make_unique<CGWorldBuffer>();
    if (whole.right < kLeastSide || whole.bottom < kLeastSide ||
        !picture->Create(whole.right, whole.bottom, CGWorldBuffer::kScreenDepth))
        return false;
    picture->SetOrigin(0, 0);
    picture->BeginDrawing();
    PenNormal();
    RGBBackColor(&gBackgroundColor);
    EraseRect(&whole);
    ForeColor(blackColor);
    BackColor(whiteColor);
    DrawPicture(drawn, &whole);
    picture->EndDrawing();
    TVLBlitter().FillAlpha(*picture->LockPixelMap(), nullptr, 0);  // opaque
    TakeBackground(document, std::move(picture));
    FitToView(document);
    return true;
}

}  // namespace

int TUIDoc::ChooseBackgroundImage() {
    CImageFileRequest request;
    request.message = "Import background picture";
    std::string path;
    if (request.AskOpenFile(path) != kImageDone || LoadBackgroundImage(path) != 0) return -1;
    backgroundFile = MakeRelativeToProgramFolder(path);
    return 0;
}

// The picture keeps its own size: the view and final images take of it what they can show.
int TUIDoc::LoadBackgroundImage(const std::string& wanted) {
    std::string path = wanted;
    auto picture = std::make_unique<CGWorldBuffer>();
    CImageFileRequest request(std::make_unique<COffscreenImageAdapter>(picture.get()));
    if (request.LocateAndReadInfo(path) != kImageDone) return -1;
    const int32_t width = request.vitals.width, height = request.vitals.height;
    if (width < kLeastSide || height < kLeastSide) {
        const Str255 least = {1, '0' + kLeastSide};
        ParamText(least, least, nullptr, nullptr);
        ShowAlert(kTooSmallAlert, AlertSign::Stop);
        return -1;
    }
    SetWatchCursor();
    const ImageResult result = request.Load();
    InitCursor();
    if (result != kImageDone) {
        if (result == kImageNoMemory) ShowAlert(kNoMemoryAlert, AlertSign::Stop);
        if (result == kImageUnreadable) TellUnreadableImage(path);
        return -1;
    }
    const bool hasMoved = !host::FileExists(ProgramFilePath(wanted).c_str());
    if (hasMoved) backgroundFile = MakeRelativeToProgramFolder(path);
    TakeBackground(*this, std::move(picture));
    CConstrainedWindow* window = DocumentWindow();
    if (window && HasShapeOfView(width, height)) {
        window->SetConstrainProportions(true);
    } else if (window && !gOpeningDocument && ShowAlert(kResizeAlert, AlertSign::Caution) == 1) {
        TakeSizeOfPicture(*this, width, height);
        window->SetConstrainProportions(true);
    }
    FitToView(*this);
    return 0;
}

// A picture that has no image file of its own stands in a resource file beside the scene, under the same name.
bool TUIDoc::LoadCompanionPicture(const std::string& scenePath) {
    constexpr int8_t kReadOnly = 1;
    FSSpec spec;
    if (!SpecOfPath(SetPathExtension(scenePath, "rsr"), &spec)) return false;
    const int16_t before = CurResFile();
    const int16_t companion = HOpenResFile(spec.vRefNum, spec.parID, spec.name, kReadOnly);
    if (companion == -1) {
        UseResFile(before);
        return false;
    }
    const bool isShown = TakePicture(*this, reinterpret_cast<PicHandle>(Get1Resource('PICT', kCompanionPicture)));
    CloseCompanion(companion, before);
    return isShown;
}

bool TUIDoc::SaveCompanionPicture(const std::string& scenePath) const {
    const std::string path = SetPathExtension(scenePath, "rsr");
    const bool isNeeded = backgroundBuffer && backgroundFile.empty(), isThere = host::FileExists(path.c_str());
    if (!isNeeded && !isThere) return true;

    const int16_t before = CurResFile();
    if (!isThere) CreateResFile(ToolboxText(path));
    const int16_t companion = OpenResFile(ToolboxText(path));
    if (companion == -1) {
        UseResFile(before);
        return !isNeeded;
    }
    UseResFile(companion);
    if (Handle old = Get1Resource('PICT', kCompanionPicture)) {
        RemoveResource(old);
        DisposeHandle(old);
    }
    const PicHandle picture = isNeeded ? PictureOf(*backgroundBuffer) : nullptr;
    if (picture) AddResource(Handle(picture), 'PICT', kCompanionPicture, nullptr);
    UpdateResFile(companion);
    const bool isWritten = ResError() == noErr && (picture || !isNeeded), isEmpty = Count1Types() == 0;
    const host::DWORD why = host::GetLastError();
    CloseCompanion(companion, before);
    if (isWritten ? isEmpty : !isThere) host::DeleteFileA(path.c_str());
    host::SetLastError(why);
    return isWritten;
}
