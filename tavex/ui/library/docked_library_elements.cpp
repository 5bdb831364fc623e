// How the docked library looks. It shows either the eight kinds, or the entries of one of them.
#include "macshim/toolbox.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/ui/library/docked_library.h"
#include "tavex/ui/library/library_palette.h"
#include "tavex/ui/manager/layout.h"
#include "tavex/ui/panes/sketch_pane.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/toolkit/strings.h"

namespace {

using enum CInterfaceElement::Side;

constexpr LibraryKind kDisplayOrder[] = {LibraryKind::Figure, LibraryKind::Pose,  LibraryKind::Face,
                                         LibraryKind::Hair,   LibraryKind::Hand,  LibraryKind::Prop,
                                         LibraryKind::Light,  LibraryKind::Camera};
constexpr int32_t kKinds = std::size(kDisplayOrder);

enum Element : int {
    kScrollBar = 4,
    kFirstKindTab = 6,
    kTitle = 14,
    kEntryList = 16,
    kKindHeader,
    kLineUnderList,
    kLineOverList,
    kLineUnderHeader,
    kStatusLine = 22,
    kChooserSign,
    kFirstButton = 25,
    kLowerHandle = 33,
    kUpperHandle,
};

constexpr int kChooserGroup = 2, kEntriesGroup = 3;
constexpr int kBetweenSplits = 2;  // the rectangle that the elements are placed in
constexpr int32_t kFirstTabPicture = 17010, kFirstRolloverPicture = 17020;
constexpr int32_t kTabHeight = 58, kStripWidth = 20, kButtonWidth = 28, kButtonHeight = 24, kScrollBarWidthHere = 11;
constexpr int32_t kLeastHeight = 460, kRoomAbove = 12, kRoomBelow = 14;
constexpr int16_t kFirstKindText = 10, kAllKindsText = 18, kLibraryText = 19, kHandleText = 20;

int32_t KindDisplayPosition(LibraryKind kind) {
    return int32_t(std::ranges::find(kDisplayOrder, kind) - kDisplayOrder);
}

int32_t TitleHeight() {
    return InterfaceNumber(kLibraryNumbers, 2);
}

int32_t StatusHeight() {
    return InterfaceNumber(kLibraryNumbers, 6);
}

// From the lower split.
int32_t ListBottom() {
    return -(StatusHeight() + kButtonHeight + 10);
}

}  // namespace

TVLRect LayoutDockedPalette(int32_t upper, int32_t lower, const TVLRect& area) {
    const int32_t middle = (area.top + area.bottom) / 2, highest = area.top + kRoomAbove;
    const int32_t top = std::max(upper + middle, highest);
    const int32_t bottom = std::min(std::max(lower + middle, top + kLeastHeight), area.bottom - kRoomBelow);
    return {area.left, std::max(std::min(top, bottom - kLeastHeight), highest), area.right, bottom};
}

template <typename Element, typename... Arguments>
Element& CLibrariesT3::Add(int number, int group, Arguments&&... arguments) {
    Element& element = pane->GetElementList().Add<Element>(std::forward<Arguments>(arguments)...);
    element.number = number;
    element.group = group;
    return element;
}

void CLibrariesT3::BuildElements() {
    for (int32_t position = 0; position < kKinds; ++position) {
        auto& tab = Add(kFirstKindTab + position, kChooserGroup);
        tab.PlaceIn(kBetweenSplits, RectAt(0, position * kTabHeight, kLibraryWidth, kTabHeight));
        tab.SetNormalImage(SharedImage(kFirstTabPicture + position));
        tab.SetRolloverImage(SharedImage(kFirstRolloverPicture + position));
        tab.caption = GetIndexedString(kLibraryTexts, int16_t(kFirstKindText + position));
        tab.clicked = [this, position](const ElementClick&) { ShowKind(kDisplayOrder[position]); };
    }
    BuildHeader();
    BuildEntryList();
    BuildButtons();

    for (const bool isUpper : {true, false}) {
        auto& handle =
            Add<CButtonElement>(isUpper ? kUpperHandle : kLowerHandle, kEntriesGroup, isUpper ? 17185 : 17178);
        const CInterfaceElement::Side side = isUpper ? Near : Far;
        const int32_t top = isUpper ? -10 : -2;
        handle.SetAnchors({{{Middle, -24}, {side, top}, {Middle, 24}, {side, top + 10}}}, kBetweenSplits);
        handle.caption = GetIndexedString(kLibraryTexts, kHandleText);
        handle.pressed = [this, isUpper](const ElementClick& click) { DragSplit(isUpper, click.point); };
    }
    pane->GetElementList().showCaption = [this](const std::string& caption) { status->SetText(caption); };
    ShowGroup(kChooserGroup);
}

// The strip at its left goes straight to another kind, and shows which beforehand; the rest leads back to all kinds.
void CLibrariesT3::BuildHeader() {
    header = &Add(kKindHeader, kEntriesGroup);
    header->PlaceIn(kBetweenSplits, RectAt(0, 0, kLibraryWidth, kTabHeight));
    header->caption = GetIndexedString(kLibraryTexts, kAllKindsText);
    header->clicked = [this](const ElementClick& click) {
        const std::optional<LibraryKind> kind = KindInStripAt(click.point);
        kind ? ShowKind(*kind) : ShowGroup(kChooserGroup);
    };
    pane->SetDrawHandler([this](const TVLPoint* point) {
        const LibraryKind shown = (point ? KindInStripAt(*point) : std::nullopt).value_or(gLibraries->CurrentKind());
        header->SetRolloverImage(SharedImage(kFirstRolloverPicture + KindDisplayPosition(shown)));
    });

    auto& sign = Add(kChooserSign, kEntriesGroup);
    sign.SetNormalImage(SharedImage(17060));
    sign.SetAnchor({Far, -6}, {Near, 6}, kBetweenSplits);
    sign.SetOpacity(0.5f);
    sign.ignoresMouse = true;

    title = &Add<CPopupElement>(kTitle, kEntriesGroup, CButtonElement::Ground::None, TextStyle{.bold = true});
    title->PlaceIn(kBetweenSplits, RectAt(0, kTabHeight, kLibraryWidth, TitleHeight()));
    title->caption = GetIndexedString(kLibraryTexts, kLibraryText);
    title->pressed = [this](const ElementClick&) { ChooseLibrary(); };
}

void CLibrariesT3::BuildEntryList() {
    const int32_t top = kTabHeight + TitleHeight(), bottom = ListBottom();
    auto& scrollBar = Add<CScrollBarElement>(kScrollBar, kEntriesGroup);
    scrollBar.SetAnchors({{{Far, -kScrollBarWidthHere}, {Near, top}, {Far, 0}, {Far, bottom}}}, kBetweenSplits);
    entries = &Add<CPictureList>(kEntryList, kEntriesGroup, scrollBar);
    entries->SetStretchAnchors(kBetweenSplits, {0, top, -kScrollBarWidthHere, bottom});
    entries->clicked = [this](const ElementClick& click) {
        const TUIDoc* document = gTavex->document;
        const bool isFirstFigure =
            gLibraries->CurrentKind() == LibraryKind::Figure && document && !document->currentFigure;
        if (click.doubleClick) PerformEntryCommand(isFirstFigure ? cmdAddLibraryFigure : cmdApplyEntry);
    };

    const std::pair<int, CInterfaceElement::Anchor> lines[] = {
        {kLineUnderHeader, {Near, kTabHeight}}, {kLineOverList, {Near, top - 1}}, {kLineUnderList, {Far, bottom}}};
    for (const auto& [number, level] : lines) {
        auto& line = Add(number, kEntriesGroup);
        line.SetAnchors({{{Near, 0}, level, {Far, 0}, {level.side, level.offset + 1}}}, kBetweenSplits);
        line.SetColor(Argb(look::kSeparator));
        line.ignoresMouse = true;
    }
}

void CLibrariesT3::BuildButtons() {
    constexpr struct {
        int32_t command, picture;
        int16_t text;
        CInterfaceElement::Anchor place;
    } kButtons[] = {
        {cmdApplyEntry, 17103, 1, {Near, 10}},
        {cmdAddLibraryFigure, 17105, 3, {Near, 11 + kButtonWidth}},
        {cmdStoreEntry, 17102, 4, {Far, -11 - kButtonWidth}},
        {cmdDeleteEntry, 17104, 5, {Far, -10}},
    };
    const int32_t top = ListBottom() + 2;
    status = &Add<CTextElement>(kStatusLine, kEntriesGroup,
                                TextStyle{.colour = look::kTextSecondary, .size = look::TextSize::Small});
    status->SetAnchors({{{Near, 8}, {Far, top}, {Far, -4}, {Far, top + StatusHeight()}}}, kBetweenSplits);
    status->ignoresMouse = true;

    for (const auto& each : kButtons) {
        auto& button = Add<CButtonElement>(kFirstButton + int(buttons.size()), kEntriesGroup, each.picture,
                                           CButtonElement::Ground::Raised);
        button.SetBounds(RectAt(0, 0, kButtonWidth, kButtonHeight));
        button.SetAnchor(each.place, {Far, top + StatusHeight() + kButtonHeight}, kBetweenSplits);
        button.command = each.command;
        button.caption = GetIndexedString(kLibraryTexts, each.text);
        button.clicked = [this, &button](const ElementClick&) { PerformEntryCommand(button.command); };
        buttons.push_back(&button);
    }
}

void CLibrariesT3::ShowGroup(int group) {
    for (const auto& element : pane->GetElementList().Elements()) element->SetHidden(element->group != group);
}

void CLibrariesT3::ShowKindPictures(LibraryKind kind) {
    header->SetNormalImage(SharedImage(kFirstTabPicture + KindDisplayPosition(kind)));
    header->SetRolloverImage(SharedImage(kFirstRolloverPicture + KindDisplayPosition(kind)));
    const bool isWhole = kind == LibraryKind::Pose || kind == LibraryKind::Figure;
    entries->SetMarker(isWhole ? SharedImage(17065) : kind == LibraryKind::Face ? SharedImage(17070) : nullptr);
    ShowGroup(kEntriesGroup);
}

std::optional<LibraryKind> CLibrariesT3::KindInStripAt(TVLPoint point) const {
    const TVLRect& bounds = header->Bounds();
    if (!bounds.Contains(point) || point.x >= bounds.left + kStripWidth) return std::nullopt;
    return kDisplayOrder[(point.y - bounds.top) * kKinds / bounds.Height()];
}

// ---- Its place ----

void CLibrariesT3::Dock() {
    const Rect screen = (*GetGrayRgn())->rgnBBox;
    const Rect docked = {GetMBarHeight(), int16_t(screen.right - kLibraryWidth), screen.bottom, screen.right};
    if (window->GetBounds() != docked) {
        window->ChangeSize(kLibraryWidth, docked.bottom - docked.top);
        window->Move(docked.left, docked.top);
    }
    SetSplits(upperSplit, lowerSplit);  // the desktop may have fitted the window to a smaller screen
}

void CLibrariesT3::SetSplits(int32_t upper, int32_t lower) {
    upperSplit = upper;
    lowerSplit = lower;
    CElementList& elements = pane->GetElementList();
    elements.SetNamedRect(LayoutDockedPalette(upper, lower, elements.NamedRect()), kBetweenSplits);
    entries->FitScrollBar();
}

void CLibrariesT3::DragSplit(bool isUpper, TVLPoint start) {
    const TVLRect before = pane->GetElementList().NamedRect(kBetweenSplits);
    const int32_t middle = pane->Height() / 2;
    for (TVLPoint now = start; pane->TrackMove(now);) {
        const int32_t way = now.y - start.y;
        SetSplits(before.top - middle + (isUpper ? way : 0), before.bottom - middle + (isUpper ? 0 : way));
    }
}
