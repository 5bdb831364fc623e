#include "tavex/app/output/render_window.h"

#include "classlib/application.h"
#include "classlib/files.h"
#include "classlib/panorama.h"
#include "macshim/toolbox.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/output/printing.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/dib_holder.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/interchange/image_file_request.h"
#include "tavex/render/pixel_colors.h"
#include "tavex/ui/panes/rendered_image_pane.h"
#include "tavex/ui/support/centred_alerts.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/pascal_strings.h"
#include "tavex/ui/support/port_keeper.h"

TUIRenderWindow* gRenderWindow = nullptr;

namespace {

constexpr int16_t kWindowTemplate = 128, kSaveAlert = 11, kNoRoomAlert = 157;
constexpr int16_t kRenderName = 3;
constexpr int kRowsAtOnce = 24;

class PixelFileAdapter : public CPixelAdapter {
  public:
    explicit PixelFileAdapter(const RenderedImageFile& image) : image(image) {}
    int32_t Width() const override { return image.Width(); }
    int32_t Height() const override { return image.Height(); }
    void ReadRow(int32_t row, std::span<uint32_t> pixels) override { image.ReadRowAt(row, pixels); }

  private:
    const RenderedImageFile& image;
};

class RenderWindowReceiver : public ImageReceiver {
  public:
    bool Begin(int width, int height) override {
        const PortKeeper port;
        window = new TUIRenderWindow;
        window->Open(width, height);
        if (window->BeginRender(width, height, background)) return true;
        Discard();
        StopAlertCentered(kNoRoomAlert);
        return false;
    }
    void StoreRow(int row, std::span<const uint32_t> pixels) override { window->StoreRow(row, pixels); }
    void End(bool complete) override {
        const PortKeeper port;
        complete ? window->EndRender() : Discard();
    }

  private:
    void Discard() {
        window->dirty = false;
        window->Close(false);
        window = nullptr;
    }

    TUIRenderWindow* window = nullptr;  // belongs to the application
};

}  // namespace

std::unique_ptr<ImageReceiver> OpenRenderWindow() {
    return std::make_unique<RenderWindowReceiver>();
}

TUIRenderWindow::TUIRenderWindow() {
    gTavex->AddRenderWindow(this);
}

TUIRenderWindow::~TUIRenderWindow() {
    if (gRenderWindow == this) gRenderWindow = nullptr;
    gTavex->RemoveRenderWindow(this);
    CBureaucrat* next = gTavex;
    if (gTavex->document && gTavex->document->mainPane) next = gTavex->document->mainPane;
    next->BecomeGopher(true);
}

// As large as the image, but not larger than the window of the scene.
void TUIRenderWindow::Open(int imageWidth, int imageHeight) {
    static int count = 0;
    CDocument::Init(gTavex, true);
    gRenderWindow = this;

    auto frame = std::make_unique<CWindow>();
    frame->Init(kWindowTemplate, true, nullptr, this);
    SetWindow(std::move(frame));
    Window()->SetTitle(ToolboxText(GetIndexedString(kTitleTexts, kRenderName) + " " + std::to_string(++count)));

    const CWindow* scene = gTavex->document ? gTavex->document->Window() : nullptr;
    const LongRect room = scene ? scene->GetFrame() : ToLong((*GetGrayRgn())->rgnBBox);
    const int32_t fullWidth = imageWidth + kScrollBarWidth - 1, fullHeight = imageHeight + kScrollBarWidth - 1;
    const int32_t width = std::min(fullWidth, room.right), height = std::min(fullHeight, room.bottom);
    Window()->SetSizeLimits({100, 100, ToShort(fullHeight), ToShort(fullWidth)});
    Window()->ChangeSize(width, height);

    const LongRect inside = Window()->GetFrame();
    scrollPane =
        Window()->Add<CScrollPane>(this, inside.right, inside.bottom, 0, 0, sizELASTIC, sizELASTIC, true, true, true);
    pixelView = scrollPane->Add<TUIPixFile>(this, inside.right, inside.bottom, 0, 0, sizELASTIC, sizELASTIC);
    scrollPane->InstallPanorama(pixelView);
    mainPane = pixelView;
    firstReceiver = pixelView;

    gDecorator->PlaceNewWindow(Window());
    Window()->Show();
    Window()->Select();
    Window()->DrawAll(Window()->GetFrame());
    pixelView->BecomeGopher(true);
}

bool TUIRenderWindow::BeginRender(int width, int height, uint32_t behind) {
    hasClearPixels = false;
    background = behind;
    if (!pixelView->BeginImage(width, height)) return false;
    drawn = {};
    ShowMiddleOf({0, 0, height, width});
    return true;
}

// Of an image larger than the window.
void TUIRenderWindow::ShowMiddleOf(const LongRect& part) {
    pixelView->ScrollTo(
        {(part.top + part.bottom - pixelView->Height()) / 2, (part.left + part.right - pixelView->Width()) / 2}, false);
}

void TUIRenderWindow::StoreRow(int row, std::span<const uint32_t> pixels) {
    hasClearPixels = hasClearPixels || std::ranges::any_of(pixels, [](uint32_t pixel) { return pixel >> 24; });
    pixelView->image.StoreRow(row, pixels);
    const auto isDrawn = [](uint32_t pixel) { return pixel >> 24 != 0xFF; };
    if (const auto first = std::ranges::find_if(pixels, isDrawn); first != pixels.end()) {
        const auto last = std::ranges::find_if(pixels.rbegin(), pixels.rend(), isDrawn).base();
        const auto left = int32_t(first - pixels.begin()), right = int32_t(last - pixels.begin());
        if (drawn.IsEmpty()) drawn = {row, left, row + 1, right};
        drawn = {row, std::min(left, drawn.left), drawn.bottom, std::max(right, drawn.right)};
    }
    if (row % kRowsAtOnce) return;
    const PortKeeper port;
    pixelView->ShowRows(row, std::min(row + kRowsAtOnce, pixelView->image.Height()));
}

void TUIRenderWindow::EndRender() {
    pixelView->image.OpenForReading();
    dirty = true;
    if (!drawn.IsEmpty()) ShowMiddleOf(drawn);
    pixelView->DrawNow();
}

std::string TUIRenderWindow::GetSaveName() const {
    Str255 title;
    Window()->GetTitle(title);
    return WindowsText(title);
}

// ---- Commands ------------------------------------------------------------------------------------------------------

void TUIRenderWindow::DoCommand(int32_t command, intptr_t extra) {
    if (command == cmdCopy) return CopyImage();
    CDocument::DoCommand(command, extra);
}

void TUIRenderWindow::UpdateMenus() {
    CDocument::UpdateMenus();
    for (int32_t command : {cmdSave, cmdCopy}) gBartender->Enable(command);
    gBartender->Disable(cmdRevert);
    gBartender->Disable(cmdPreferences);
    if (!gTavex->document) return;
    gBartender->Disable(cmdNew);
    gBartender->Disable(cmdOpen);
}

bool TUIRenderWindow::SaveAs() {
    CImageFileRequest request(std::make_unique<PixelFileAdapter>(pixelView->image));
    request.message = "Save the rendered picture";
    if (hasClearPixels) request.background = background;
    request.vitals.dotsPerInch = newWinDPI;
    std::string name = GetSaveName();
    const ImageResult result = request.Save(name);
    if (result == kImageDone) dirty = false;
    if (result > kImageCancelled) ShowNotWritten(request.path);
    return result == kImageDone;
}

void TUIRenderWindow::CopyImage() {
    const RenderedImageFile& image = pixelView->image;
    const bool withAlpha = IsShiftKeyDown();
    CDibHolder picture;
    if (!picture.CreateEmpty(image.Width(), image.Height())) return;
    std::vector<uint32_t> pixels(size_t(image.Width()));
    for (int row = 0; row < image.Height() && image.ReadRowAt(row, pixels); ++row) {
        constexpr uint32_t kAlpha = 0xFF000000;  // of images it counts what is clear
        if (withAlpha)
            for (uint32_t& pixel : pixels) pixel = WithoutBackground(pixel ^ kAlpha, background) ^ kAlpha;
        picture.SetRow(pixels.data(), row, withAlpha);
    }
    picture.CopyToClipboard();
}

// ---- Printing: one page --------------------------------------------------------------------------------------------

std::unique_ptr<CPrinter> TUIRenderWindow::MakePrinter() {
    return std::make_unique<TUIPrinter>(this);
}

int16_t TUIRenderWindow::SetPrintRange(int16_t& first, int16_t& last) {
    first = last = 1;
    return CDocument::SetPrintRange(first, last);
}

// ---- Closing -------------------------------------------------------------------------------------------------------

bool TUIRenderWindow::AskSaveChanges() {
    if (!dirty) return true;
    Window()->Select();
    gApplication->CheckReserve();
    const SaveAnswer answer = AskToSave(kSaveAlert, GetSaveName());
    return answer == SaveAnswer::Save ? SaveAs() : answer == SaveAnswer::DontSave;
}

bool TUIRenderWindow::Close(bool quitting) {
    return AskSaveChanges() && CDocument::Close(quitting);
}
