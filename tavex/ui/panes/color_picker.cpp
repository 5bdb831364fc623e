#include "tavex/ui/panes/color_picker.h"

#include "classlib/application.h"
#include "classlib/dialog.h"
#include "classlib/text.h"
#include "macshim/toolbox.h"
#include "macshim/toolboxui/appearance.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/panes/color_swatch.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

constexpr float kWhole = 65535;

uint32_t PixelOf(const HSVColor& color) {
    RGBColor rgb;
    HSV2RGB(&color, &rgb);
    return 0xFF000000 | uint32_t(rgb.red >> 8) << 16 | uint32_t(rgb.green >> 8) << 8 | rgb.blue >> 8;
}

// Colours side by side, one of which is taken by pressing or dragging.
class CColorPlane : public CPane {
  public:
    // Places from 0 to 1, seen from the upper left corner.
    std::function<HSVColor(float x, float y)> colorAt;
    std::function<void(float x, float y)> take;

    CColorPlane() { wantsClicks = true; }
    void SetMark(float x, float y) {
        markX = x;
        markY = y;
        Refresh();
    }

    void Draw(const Rect&) override {
        if (!colorAt) return;
        const int width = Width(), height = Height();
        std::vector<uint32_t> pixels;
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                pixels.push_back(PixelOf(colorAt(float(x) / float(width - 1), float(y) / float(height - 1))));
        DrawTranslucentPixels(pixels.data(), width, height, 0, 0);

        constexpr int kRadius = 5;
        constexpr RGBColor kBlack = {}, kWhite = {0xFFFF, 0xFFFF, 0xFFFF};
        const int h = int(std::lround(markX * float(width - 1))), v = int(std::lround(markY * float(height - 1)));
        Rect ring = {int16_t(v - kRadius), int16_t(h - kRadius), int16_t(v + kRadius + 1), int16_t(h + kRadius + 1)};
        for (const RGBColor& ink : {kBlack, kWhite}) {
            RGBForeColor(&ink);
            FrameOval(&ring);
            InsetRect(&ring, 1, 1);
        }
        RGBForeColor(&kBlack);
    }

    void DoClick(Point where, int16_t, uint32_t) override {
        class Drag : public CMouseTask {
          public:
            explicit Drag(CColorPlane& plane) : plane(plane) {}
            void BeginTracking(Point start) override { plane.TakeAt(start); }
            void KeepTracking(Point& current, Point, Point) override { plane.TakeAt(current); }

          private:
            CColorPlane& plane;
        };
        Drag drag(*this);
        TrackMouse(&drag, where, ToRect(GetFrame()));
    }

  private:
    void TakeAt(Point where) {
        const auto share = [](int place, int size) { return std::clamp(float(place) / float(size - 1), 0.0f, 1.0f); };
        if (take) take(share(where.h, Width()), share(where.v, Height()));
    }

    float markX = 0, markY = 0;
};

class CColorPicker : public CDialogDirector {
  public:
    CColorPicker(std::string_view title, const RGBColor& start, const std::function<void(const RGBColor&)>& show);
    RGBColor Color() const;
    bool Run(Point beside);

    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;
    bool Validate() override {
        const Restoring complaining(gDesktop->inPlaceEditing, 0);
        return CDialogDirector::Validate();
    }

  private:
    enum Item : int32_t { kSquare = 3, kHues, kRed = 8, kGreen, kBlue, kNew, kOld };

    void Take(const HSVColor& wanted);
    void ShowColor();

    HSVColor color = {};  // a grey keeps its hue
    std::function<void(const RGBColor&)> show;
    bool isShowing = false;
};

CColorPicker::CColorPicker(std::string_view title, const RGBColor& start,
                           const std::function<void(const RGBColor&)>& show)
    : show(show) {
    AttachFactory<CColorPlane>("CColorPlane");
    RegisterColorSwatch();
    CDirector::Init(gApplication);
    BuildFrom("ColorPicker");
    if (!title.empty()) window->SetTitle(ToolboxText(title));
    RGB2HSV(&start, &color);

    auto* square = window->Find<CColorPlane>(kSquare);
    square->colorAt = [this](float x, float y) {
        return HSVColor{color.hue, uint16_t(x * kWhole), uint16_t((1 - y) * kWhole)};
    };
    square->take = [this, square](float x, float y) { Take(square->colorAt(x, y)); };
    auto* hues = window->Find<CColorPlane>(kHues);
    hues->colorAt = [](float, float y) { return HSVColor{uint16_t(y * kWhole), 0xFFFF, 0xFFFF}; };
    hues->take = [this](float, float y) { Take({uint16_t(y * kWhole), color.saturation, color.value}); };
    window->Find<CColorSwatch>(kOld)->SetColor(start);
    ShowColor();
}

RGBColor CColorPicker::Color() const {
    RGBColor rgb;
    HSV2RGB(&color, &rgb);
    return rgb;
}

void CColorPicker::ShowColor() {
    const Restoring showing(isShowing, true);
    const RGBColor rgb = Color();
    window->Find<CColorPlane>(kSquare)->SetMark(float(color.saturation) / kWhole, 1 - float(color.value) / kWhole);
    window->Find<CColorPlane>(kHues)->SetMark(0.5f, float(color.hue) / kWhole);
    window->Find<CColorSwatch>(kNew)->SetColor(rgb);
    for (const auto& [item, part] : {std::pair{kRed, rgb.red}, {kGreen, rgb.green}, {kBlue, rgb.blue}})
        window->Find<CIntegerText>(item)->SetNumber(part >> 8);
}

void CColorPicker::Take(const HSVColor& wanted) {
    color = wanted;
    ShowColor();
    window->Update();
    if (show) show(Color());
}

// A number that was typed leaves the fields alone.
void CColorPicker::ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {
    if (reason != kTextChanged || isShowing) return CDialogDirector::ProviderChanged(provider, reason, info);
    const auto part = [this](int32_t item) {
        return uint16_t(std::clamp(window->Find<CIntegerText>(item)->GetNumber(), 0, 255) * 0x101);
    };
    const RGBColor typed = {part(kRed), part(kGreen), part(kBlue)};
    const uint16_t hue = color.hue;
    RGB2HSV(&typed, &color);
    if (color.saturation == 0) color.hue = hue;
    window->Find<CColorPlane>(kSquare)->SetMark(float(color.saturation) / kWhole, 1 - float(color.value) / kWhole);
    window->Find<CColorPlane>(kHues)->SetMark(0.5f, float(color.hue) / kWhole);
    window->Find<CColorSwatch>(kNew)->SetColor(typed);
    if (show) show(typed);
}

bool CColorPicker::Run(Point beside) {
    constexpr int kDistance = 40, kEdge = 8;
    const Rect screen = (*GetGrayRgn())->rgnBBox;
    const int width = window->GetFrame().Width(), height = window->GetFrame().Height();
    const bool fitsRight = beside.h + kDistance + width + kEdge <= screen.right;
    const int left = fitsRight ? beside.h + kDistance : beside.h - kDistance - width;
    window->Move(std::max(left, screen.left + kEdge),
                 std::clamp(beside.v - height / 2, screen.top + 3 * kEdge, screen.bottom - height - kEdge));
    const Restoring elsewhereAccepts(gDesktop->inPlaceEditing, 1);
    return RunModal() != cmdCancel;
}

}  // namespace

bool PickColor(std::string_view title, RGBColor& color, Point beside,
               const std::function<void(const RGBColor&)>& show) {
    CColorPicker picker(title, color, show);
    if (!picker.Run(beside)) {
        if (show) show(color);
        return false;
    }
    color = picker.Color();
    return true;
}
