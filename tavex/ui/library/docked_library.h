// The library of the composited interface: a column at the right edge of the screen with the pictures of the entries.
//
// It shows kinds, libraries and entries of its own choice. Their commands are carried out by the floating palette,
// which stays hidden and is led to the same entry before.
#pragma once

#include <array>

#include "classlib/director.h"
#include "tavex/ui/library/library_items.h"
#include "tavex/ui/toolkit/picture_list.h"

class CVeskPane;

class CLibrariesT3 : public CFloatDirector {
  public:
    ~CLibrariesT3() override;
    void Init(CDirectorOwner* supervisor) override;

    void Open();
    bool Close(bool quitting) override;  // hides it
    bool IsOpen() const { return window->IsVisible(); }
    // It is a part of the screen and leaves the keys to the document.
    void Activate() override {}

    void SelectKindTab(int element);  // of the eight kinds: their entries take the tabs' place
    void ShowKind(LibraryKind kind);  // its entries, read anew
    void ShowEntry(const LibraryEntry& entry);
    void Refresh();  // the buttons follow the scene, the window follows the screen

    // Where it begins and ends, in pixels from its middle.
    int32_t GetUpperSplit() const { return upperSplit; }
    int32_t GetLowerSplit() const { return lowerSplit; }
    void SetUpperSplit(int32_t split);
    void SetLowerSplit(int32_t split);

  private:
    // The library in use of a kind. It is read whenever the kind is shown.
    struct Shelf {
        std::string library;
        std::unique_ptr<CLibraryArray> entries;
    };
    Shelf& Current() { return shelves[size_t(kind) - 1]; }

    // ---- docked_library_elements
    void BuildElements();
    void BuildGrounds();
    void BuildHeader();
    void BuildEntryList();
    void BuildButtons();
    template <typename Element = CInterfaceElement, typename... Arguments>
    Element& Add(int number, int group, Arguments&&... arguments);
    void Dock();
    void ArrangeElements();
    void ShowGroup(int group);
    void ShowKindPictures(LibraryKind shown);
    std::optional<LibraryKind> KindInStripAt(TVLPoint point) const;
    void DockedPaletteClick(const CInterfaceElement& element, const ElementClick& click);
    void DockedPaletteHover(const TVLPoint* point);
    void DragSplit(int32_t& split, TVLPoint start);

    std::vector<std::string> FillLibraryMenu();
    void ChooseLibrary();
    void RebuildEntryList();
    void PerformEntryCommand(int32_t command);
    void SyncFloatingPalette(std::string_view entry);
    void UpdateLibraryButtons();

    LibraryKind kind = LibraryKind::Figure;
    std::array<Shelf, std::size(kLibraryKinds)> shelves;

    CVeskPane* pane = nullptr;
    CInterfaceElement* header = nullptr;
    CPopupElement* title = nullptr;
    CPictureList* entries = nullptr;
    CTextElement* status = nullptr;
    std::vector<std::array<CInterfaceElement*, 2>> buttons;   // the button and its picture
    int32_t upperSplit = -INT16_MAX, lowerSplit = INT16_MAX;  // as far as there is room
};

// The part of an area between two splits: inside it, and high enough for the eight kinds.
TVLRect LayoutDockedPalette(int32_t upper, int32_t lower, const TVLRect& area);
// The picture of an entry, and the number of its frames when it has several.
CPictureList::Preview MakeEntryPreview(const LibraryEntry& entry);

extern CLibrariesT3* gLibrariesT3;
