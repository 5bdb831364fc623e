#include "tavex/ui/library/library_panes.h"

#include "classlib/application.h"
#include "classlib/view_loader.h"
#include "macshim/toolbox.h"
#include "macshim/toolboxui/appearance.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/interchange/preview_picture.h"
#include "tavex/ui/support/pascal_strings.h"
#include "tavex/ui/support/port_colours.h"

void RegisterLibraryPaneClasses() {
    AttachFactory<CLibraryTable>("CLibraryTable");
    AttachFactory<CLibPreviewPane>("CLibPreviewPane");
    AttachFactory<CLibNamePopup>("CLibNamePopup");
    AttachFactory<CLibraryName>("CLibraryName");
    AttachFactory<CLibraryBG>("CLibraryBG");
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

void CLibraryTable::GetCellText(int32_t row, Str255 text) {
    CArrayPane::GetCellText(row, text);
    const std::string name = WindowsText(text), file = name.substr(name.rfind(':') + 1);
    memcpy(text, ToolboxText(file.substr(0, file.rfind('.'))).text, sizeof(Str255));
}

void CLibraryTable::DrawCell(int32_t row, const Rect& cell) {
    constexpr int kGap = 6, kTextSize = 12, kBaseline = 4;
    const bool isChosen = row == selected;
    if (isChosen) Fill(cell, host::look::kRowWithIcons);

    Str255 text;
    GetCellText(row, text);
    TextFont(0);
    TextSize(kTextSize);
    TextFace(isChosen ? bold : 0);
    SetPenColour(isChosen ? host::look::kTextOnAccent : host::look::kText);
    MoveTo(ToShort(cell.left + kGap), ToShort((cell.top + cell.bottom) / 2 + kBaseline));
    DrawString(text);
    TextFace(0);
    SetPenColour(host::look::kText);
}

// ---- Their library

void CLibNamePopup::Draw(const Rect&) {
    Str255 text = {};
    menu->GetItemText(menu->CurrentItem(), text);
    const Rect frame = ToRect(GetFrame());
    DrawPopupBox(&frame, text, IsActive(), false);
}

void CLibraryName::RefreshName(const std::string& name) {
    SetText(ToolboxText(name));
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
