#include "tavex/ui/library/library_panes.h"

#include "classlib/application.h"
#include "classlib/view_loader.h"
#include "macshim/toolbox.h"
#include "macshim/toolboxui/appearance.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/app/view/tool_mouse_tasks.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/interchange/preview_picture.h"
#include "tavex/ui/library/library_lists.h"
#include "tavex/ui/support/pascal_strings.h"
#include "tavex/ui/support/port_colours.h"

namespace {

constexpr int kSmallPicture = 40;

// Each pixel is the mean of those that it stands for.
InterfacePicture Shrink(const InterfacePicture& from, int size) {
    InterfacePicture to{size, size, std::vector<uint32_t>(size_t(size) * size)};
    if (!from) return {};
    for (int y = 0; y < size; ++y) {
        for (int x = 0; x < size; ++x) {
            uint32_t sums[4] = {}, count = 0;
            for (int v = y * from.height / size; v < std::max((y + 1) * from.height / size, 1); ++v) {
                for (int h = x * from.width / size; h < std::max((x + 1) * from.width / size, 1); ++h, ++count) {
                    const uint32_t pixel = from.pixels[size_t(v) * from.width + h], alpha = pixel >> 24;
                    for (int part = 0; part < 3; ++part) sums[part] += (pixel >> part * 8 & 0xFF) * alpha;
                    sums[3] += alpha;
                }
            }
            if (sums[3] == 0) continue;
            uint32_t& pixel = to.pixels[size_t(y) * size + x];
            for (int part = 0; part < 3; ++part) pixel |= sums[part] / sums[3] << part * 8;
            pixel |= sums[3] / count << 24;
        }
    }
    return to;
}

bool IsInMainView(Point global) {
    const TUIDoc* document = gTavex ? gTavex->document : nullptr;
    WindowPtr under = nullptr;
    if (!document || !document->mainView || FindWindow(global, &under) != inContent) return false;
    CWindow* window = WindowObject(under);
    if (!window || window != document->mainView->Window()) return false;
    const Rect bounds = window->GetBounds();
    return window->ViewAt({global.v - bounds.top, global.h - bounds.left}, true) == document->mainView;
}

}  // namespace

void RegisterLibraryPaneClasses() {
    AttachFactory<CLibraryTable>("CLibraryTable");
    AttachFactory<CLibPreviewPane>("CLibPreviewPane");
    AttachFactory<CLibraryButton>("CLibraryButton");
}

InterfacePicture LoadEntryPicture(const std::string& entryPath) {
    const PicHandle stored = ReadPreviewPicture(entryPath);
    if (!stored) return {};
    InterfacePicture picture = MakeInterfacePicture(stored);
    KillPicture(stored);
    constexpr uint32_t kAlpha = 0xFF000000;
    const bool standsFree = std::ranges::any_of(picture.pixels, [](uint32_t pixel) { return pixel < kAlpha; });
    if (standsFree)
        for (uint32_t& pixel : picture.pixels) pixel ^= kAlpha;
    return picture;
}

// ---- Entries

const InterfacePicture& CLibraryTable::PictureOf(int32_t row) {
    const auto& entries = static_cast<const CLibraryArray&>(*array);
    const auto [place, isNew] = pictures.try_emplace(entries.PathAt(row + 1));
    if (isNew) place->second = Shrink(LoadEntryPicture(place->first), kSmallPicture);
    return place->second;
}

void CLibraryTable::GetCellText(int32_t row, Str255 text) {
    CArrayPane::GetCellText(row, text);
    const std::string name = WindowsText(text), file = name.substr(name.rfind(':') + 1);
    memcpy(text, ToolboxText(file.substr(0, file.rfind('.'))).text, sizeof(Str255));
}

void CLibraryTable::DrawCell(int32_t row, const Rect& cell) {
    constexpr int kGap = 6, kTextSize = 12, kBaseline = 4;
    const bool isChosen = row == selected;
    if (isChosen) Fill(cell, host::look::kRowWithIcons);
    DrawInterfacePicture(PictureOf(row), cell.left + kGap, cell.top + (rowHeight - kSmallPicture) / 2);

    Str255 text;
    GetCellText(row, text);
    TextFont(0);
    TextSize(kTextSize);
    TextFace(isChosen ? bold : 0);
    SetPenColour(isChosen ? host::look::kTextOnAccent : host::look::kText);
    MoveTo(ToShort(cell.left + kSmallPicture + 2 * kGap), ToShort((cell.top + cell.bottom) / 2 + kBaseline));
    DrawString(text);
    TextFace(0);
    SetPenColour(host::look::kText);
}

void CLibraryTable::HiliteCell(int32_t) {}

void CLibraryTable::DoClick(Point where, int16_t modifiers, uint32_t when) {
    const int32_t command = doubleClickCommand;
    CBureaucrat* const chief = supervisor;
    if (gClicks > 1 || where.v / rowHeight >= (array ? array->Count() : 0))
        return CArrayPane::DoClick(where, modifiers, when);

    CArrayPane::DoClick(where, modifiers, when);
    Window()->Update();
    Point now;
    bool isInView = false;
    while (StillDown()) {
        GetMouse(&now);
        LocalToGlobal(&now);
        if (std::exchange(isInView, IsInMainView(now)) == isInView) continue;
        isInView ? ShowToolCursor(kMoveCursor) : InitCursor();
    }
    if (!isInView) return;
    InitCursor();
    chief->DoCommand(command);
}

// ---- The chosen entry

void CLibPreviewPane::ShowEntry(const std::string& entryPath) {
    picture = entryPath.empty() ? InterfacePicture() : LoadEntryPicture(entryPath);
    Refresh();
}

void CLibPreviewPane::Draw(const Rect&) {
    const Rect frame = ToRect(GetFrame());
    Fill(frame, host::look::kInactiveTitle);
    DrawInterfacePicture(picture, (frame.right - picture.width) / 2, (frame.bottom - picture.height) / 2);
}

// ---- Buttons

void CLibraryButton::ReadView(const ViewItem& item) {
    CPictureButton::ReadView(item);
    item.GetText("text", title);
}

void CLibraryButton::SetTitle(const Str255 text) {
    memcpy(title, text, sizeof(Str255));
    Refresh();
}

void CLibraryButton::Draw(const Rect&) {
    constexpr int kIconPlace = 12, kTextPlace = 26, kTextSize = 11, kBaseline = 4;
    const Rect frame = ToRect(GetFrame());
    DrawButtonGround(&frame, highlighted ? ButtonGround::Pressed : ButtonGround::None);
    InterfacePicture icon = LoadInterfacePicture(pictures[0]);
    if (!IsActive())
        for (uint32_t& pixel : icon.pixels) pixel = (pixel >> 24) * 35 / 100 << 24 | (pixel & 0xFFFFFF);
    const int middle = (frame.top + frame.bottom) / 2;
    DrawInterfacePicture(icon, frame.left + kIconPlace - icon.width / 2, middle - icon.height / 2);

    TextFont(0);
    TextSize(kTextSize);
    TextFace(0);
    SetPenColour(IsActive() ? host::look::kText : host::look::kTextDisabled);
    MoveTo(ToShort(frame.left + kTextPlace), ToShort(middle + kBaseline));
    DrawString(title);
    SetPenColour(host::look::kText);
}
