#include "tavex/ui/editors/image_maps_window.h"

#include "classlib/director.h"
#include "classlib/text.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/scene/geometry/image_maps.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

std::vector<std::string> DescribeImageMaps() {
    std::vector<std::string> lines = {"Texture maps"};
    for (const std::string& name : gImageMaps.TextureMapNames()) lines.push_back("    " + name);
    lines.push_back("Bump maps");
    for (const std::string& name : gImageMaps.BumpMapNames()) lines.push_back("    " + name);
    return lines;
}

class CImageMapsWindow : public CFloatDirector {
  public:
    void Init(CDirectorOwner* chief) override {
        constexpr int16_t kWidth = 280, kLine = 18, kMargin = 8;
        CFloatDirector::Init(chief);
        const std::vector<std::string> lines = DescribeImageMaps();
        SetWindow(std::make_unique<CWindow>());
        window->InitNew({0, 0, ToShort(int32_t(lines.size()) * kLine + 2 * kMargin), kWidth}, ToolboxText("Image Maps"),
                        noGrowDocProc, true, true, this);
        int32_t top = kMargin;
        for (const std::string& line : lines) {
            window->Add<CStaticText>(this, kWidth - 2 * kMargin, kLine, kMargin, top, sizFIXEDLEFT, sizFIXEDTOP)
                ->SetText(ToolboxText(line));
            top += kLine;
        }
    }
};

}  // namespace

void OpenImageMapsWindow(CDirectorOwner& supervisor) {
    for (CDirector* director : std::vector(supervisor.Directors())) delete dynamic_cast<CImageMapsWindow*>(director);
    auto* made = new CImageMapsWindow;  // the supervisor deletes it
    made->Init(&supervisor);
    made->OpenFirst();
}
