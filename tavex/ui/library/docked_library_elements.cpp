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
    kUpperGround,
    kLowerGround,
    kHeaderShade,
    kHandleShade,
    kScrollGroove,
    kListShade,
    kFirstKindTab,
    kTitle = 14,
    kEntryList = 16,
    kKindHeader,
    kLineUnderList,
    kLineOverList,
    kLineUnderHeader,
    kStatusLine = 22,
    kChooserSign,
    kFirstButton = 25,
    kFirstButtonPicture = 29,
    kLowerHandle = 33,
    kUpperHandle,
    kLineUnderButtons,
    kElements,
};

constexpr int kChooserGroup = 2, kEntriesGroup = 3;
constexpr int kBetweenSplits = 2;  // the rectangle that the elements are placed in
constexpr int32_t kFirstTabPicture = 17010, kFirstRolloverPicture = 17020, kFirstGroundPicture = 17040,
                  kLinePicture = 17050;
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
    Element& element = pane->GetElementList().Replace<Element>(number, std::forward<Arguments>(arguments)...);
    element.group = group;
    return element;
}

void CLibrariesT3::BuildElements() {
    pane->ReserveElements(kElements);
    pane->SetEventHandler(
        [this](const CInterfaceElement& element, const ElementClick& click) { DockedPaletteClick(element, click); });
    pane->SetDrawHandler([this](const TVLPoint* point) { DockedPaletteHover(point); });
    pane->GetElementList().showCaption = [this](const std::string& caption) { status->SetText(caption); };

    BuildGrounds();
    for (int32_t position = 0; position < kKinds; ++position) {
        auto& tab = Add(kFirstKindTab + position, kChooserGroup);
        tab.PlaceIn(kBetweenSplits, RectAt(0, position * kTabHeight, kLibraryWidth, kTabHeight));
        tab.SetNormalImage(SharedImage(kFirstTabPicture + position));
        tab.SetRolloverImage(SharedImage(kFirstRolloverPicture + position));
        tab.caption = GetIndexedString(kLibraryTexts, int16_t(kFirstKindText + position));
    }
    BuildHeader();
    BuildEntryList();
    BuildButtons();

    // These act as soon as they are pressed.
    for (const int number : {kTitle, kUpperHandle, kLowerHandle}) {
        CInterfaceElement* element = pane->GetElementList().GetElement(number);
        element->pressed = [this, element](const ElementClick& click) { DockedPaletteClick(*element, click); };
    }
    ShowKindPictures(kind);
    ShowGroup(kChooserGroup);
}

void CLibrariesT3::BuildGrounds() {
    for (const bool isUpper : {true, false}) {
        auto& ground = Add(isUpper ? kUpperGround : kLowerGround, 0);
        const CInterfaceElement::Side top = isUpper ? Near : Middle, bottom = isUpper ? Middle : Far;
        ground.SetAnchors({{{Near, 0}, {top, 0}, {Far, 0}, {bottom, 0}}});
        ground.SetTiled(true);
        ground.ignoresMouse = true;

        constexpr int32_t kShadeHeight = 12;
        auto& shade = Add(isUpper ? kHeaderShade : kHandleShade, kEntriesGroup);
        const CInterfaceElement::Anchor edge =
            isUpper ? CInterfaceElement::Anchor{Near, -kShadeHeight} : CInterfaceElement::Anchor{Far, -2};
        shade.SetAnchors({{{Near, 0}, edge, {Far, 0}, {edge.side, edge.offset + kShadeHeight}}}, kBetweenSplits);
        shade.SetNormalImage(SharedImage(isUpper ? 17184 : 17183));
        shade.SetOpacity(0.7f);
        shade.ignoresMouse = true;

        auto& handle =
            Add<CButtonElement>(isUpper ? kUpperHandle : kLowerHandle, kEntriesGroup, isUpper ? 17185 : 17178);
        const CInterfaceElement::Side side = isUpper ? Near : Far;
        const int32_t above = isUpper ? -10 : -2;
        handle.SetAnchors({{{Middle, -24}, {side, above}, {Middle, 24}, {side, above + 10}}}, kBetweenSplits);
        handle.caption = GetIndexedString(kLibraryTexts, kHandleText);
    }
}

// The strip at its left goes straight to another kind, and shows which beforehand; the rest leads back to all kinds.
void CLibrariesT3::BuildHeader() {
    header = &Add(kKindHeader, kEntriesGroup);
    header->PlaceIn(kBetweenSplits, RectAt(0, 0, kLibraryWidth, kTabHeight));
    header->caption = GetIndexedString(kLibraryTexts, kAllKindsText);

    auto& sign = Add(kChooserSign, kEntriesGroup);
    sign.SetNormalImage(SharedImage(17060));
    sign.SetAnchor({Far, -6}, {Near, 6}, kBetweenSplits);
    sign.SetOpacity(0.5f);
    sign.ignoresMouse = true;

    title = &Add<CPopupElement>(kTitle, kEntriesGroup, CButtonElement::Ground::None, TextStyle{.bold = true});
    title->PlaceIn(kBetweenSplits, RectAt(0, kTabHeight, kLibraryWidth, TitleHeight()));
    title->caption = GetIndexedString(kLibraryTexts, kLibraryText);
}

void CLibrariesT3::BuildEntryList() {
    const int32_t top = kTabHeight + TitleHeight(), bottom = ListBottom();
    constexpr struct {
        int number;
        int32_t picture, width, fromRight;
    } kEdges[] = {{kScrollGroove, 17091, 4, 4}, {kListShade, 17093, 8, 12}};
    for (const auto& edge : kEdges) {
        auto& strip = Add(edge.number, kEntriesGroup);
        strip.SetAnchors({{{Far, -edge.fromRight - edge.width}, {Near, top}, {Far, -edge.fromRight}, {Far, bottom}}},
                         kBetweenSplits);
        strip.SetNormalImage(SharedImage(edge.picture));
        strip.SetTiled(true);
        strip.ignoresMouse = true;
    }

    auto& scrollBar = pane->GetElementList().Add<CScrollBarElement>();
    scrollBar.group = kEntriesGroup;
    scrollBar.SetAnchors({{{Far, -kScrollBarWidthHere}, {Near, top}, {Far, 0}, {Far, bottom}}}, kBetweenSplits);
    scrollBar.SetArrows(SharedImage(17096), SharedImage(17097));
    entries = &Add<CPictureList>(kEntryList, kEntriesGroup, scrollBar);
    entries->SetStretchAnchors(kBetweenSplits, {0, top, -kScrollBarWidthHere, bottom});

    const std::pair<int, CInterfaceElement::Anchor> lines[] = {{kLineUnderHeader, {Near, kTabHeight}},
                                                               {kLineOverList, {Near, top - 1}},
                                                               {kLineUnderList, {Far, bottom}},
                                                               {kLineUnderButtons, {Far, -3}}};
    for (const auto& [number, level] : lines) {
        auto& line = Add(number, kEntriesGroup);
        line.SetAnchors({{{Near, 0}, level, {Far, 0}, {level.side, level.offset + 1}}}, kBetweenSplits);
        line.SetNormalImage(SharedImage(kLinePicture));
        line.ignoresMouse = true;
    }
}

// A button with the picture of its command on it.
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
        auto& button = Add(kFirstButton + int(buttons.size()), kEntriesGroup);
        auto& picture = Add(kFirstButtonPicture + int(buttons.size()), kEntriesGroup);
        for (CInterfaceElement* part : {&button, &picture}) {
            part->SetBounds(RectAt(0, 0, kButtonWidth, kButtonHeight));
            part->SetAnchor(each.place, {Far, top + StatusHeight() + kButtonHeight}, kBetweenSplits);
        }
        button.SetNormalImage(SharedImage(17101));
        button.SetRolloverImage(SharedImage(17100));
        button.SetOpacity(0.5f);
        button.command = each.command;
        button.caption = GetIndexedString(kLibraryTexts, each.text);
        picture.SetNormalImage(SharedImage(each.picture));
        picture.ignoresMouse = true;
        buttons.push_back({&button, &picture});
    }
}

// ---- What it shows, and what a click does ----

void CLibrariesT3::ShowGroup(int group) {
    for (const auto& element : pane->GetElementList().Elements())
        if (element->group) element->SetHidden(element->group != group);
}

void CLibrariesT3::SelectKindTab(int element) {
    ShowKind(kDisplayOrder[std::clamp(element - kFirstKindTab, 0, kKinds - 1)]);
}

void CLibrariesT3::ShowKindPictures(LibraryKind shown) {
    const int32_t position = KindDisplayPosition(shown);
    for (const int ground : {kUpperGround, kLowerGround})
        pane->GetElementList().GetElement(ground)->SetNormalImage(SharedImage(kFirstGroundPicture + position));
    header->SetNormalImage(SharedImage(kFirstTabPicture + position));
    header->SetRolloverImage(SharedImage(kFirstRolloverPicture + position));
    const bool isWhole = shown == LibraryKind::Pose || shown == LibraryKind::Figure;
    entries->SetMarker(isWhole ? SharedImage(17065) : shown == LibraryKind::Face ? SharedImage(17070) : nullptr);
    ShowGroup(kEntriesGroup);
}

std::optional<LibraryKind> CLibrariesT3::KindInStripAt(TVLPoint point) const {
    const TVLRect& bounds = header->Bounds();
    if (!header->IsShown() || !bounds.Contains(point) || point.x >= bounds.left + kStripWidth) return std::nullopt;
    return kDisplayOrder[(point.y - bounds.top) * kKinds / bounds.Height()];
}

void CLibrariesT3::DockedPaletteHover(const TVLPoint* point) {
    const int32_t position = KindDisplayPosition((point ? KindInStripAt(*point) : std::nullopt).value_or(kind));
    header->SetRolloverImage(SharedImage(kFirstRolloverPicture + position));
}

void CLibrariesT3::DockedPaletteClick(const CInterfaceElement& element, const ElementClick& click) {
    if (element.group == kChooserGroup) return SelectKindTab(element.number);
    if (element.command) return PerformEntryCommand(element.command);
    switch (element.number) {
        case kKindHeader: {
            const std::optional<LibraryKind> other = KindInStripAt(click.point);
            return other ? ShowKind(*other) : ShowGroup(kChooserGroup);
        }
        case kTitle: return ChooseLibrary();
        case kEntryList: {
            const TUIDoc* document = gTavex->document;
            const bool isFirstFigure = kind == LibraryKind::Figure && document && !document->currentFigure;
            if (click.doubleClick) PerformEntryCommand(isFirstFigure ? cmdAddLibraryFigure : cmdApplyEntry);
            return;
        }
        case kUpperHandle: return DragSplit(upperSplit, click.point);
        case kLowerHandle: return DragSplit(lowerSplit, click.point);
    }
}

// ---- Its place ----

void CLibrariesT3::Dock() {
    const Rect screen = (*GetGrayRgn())->rgnBBox;
    const Rect docked = {GetMBarHeight(), int16_t(screen.right - kLibraryWidth), screen.bottom, screen.right};
    if (window->GetBounds() != docked) {
        window->ChangeSize(kLibraryWidth, docked.bottom - docked.top);
        window->Move(docked.left, docked.top);
    }
    ArrangeElements();  // the desktop may have fitted the window to a smaller screen
}

void CLibrariesT3::SetUpperSplit(int32_t split) {
    upperSplit = split;
    ArrangeElements();
}

void CLibrariesT3::SetLowerSplit(int32_t split) {
    lowerSplit = split;
    ArrangeElements();
}

void CLibrariesT3::ArrangeElements() {
    CElementList& elements = pane->GetElementList();
    elements.SetNamedRect(LayoutDockedPalette(upperSplit, lowerSplit, elements.NamedRect()), kBetweenSplits);
    entries->FitScrollBar();
}

// From where both are shown, which may be less than what was asked for.
void CLibrariesT3::DragSplit(int32_t& split, TVLPoint start) {
    const TVLRect shown = pane->GetElementList().NamedRect(kBetweenSplits);
    const int32_t middle = pane->Height() / 2;
    upperSplit = shown.top - middle;
    lowerSplit = shown.bottom - middle;
    const int32_t before = split;
    for (TVLPoint now = start; pane->TrackMove(now);) {
        split = before + now.y - start.y;
        ArrangeElements();
    }
}
