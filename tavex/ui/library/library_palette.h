// The library palette: the entries of one kind at a time, with buttons that apply them, add to them and delete them.
#pragma once

#include <array>
#include <memory>
#include <string>

#include "tavex/ui/library/library_items.h"
#include "tavex/ui/support/view_dialog.h"

class CLibPreviewPane;
class CLibraryTable;
class TUIDoc;

struct x_CLibraries {
    static constexpr ViewName kView = {"Libraries", 40};
    enum {
        kTable = 2,
        kApply,
        kStore,
        kDelete,
        kLibraryPopup = 12,
        kAddFigure,
        kPreview,
        kCaption = 16,
        kApplyLeft = 20,
        kApplyRight,
        kStoreLeft,
        kStoreRight
    };
};

class CLibraries : public CViewPalette, public x_CLibraries {
  public:
    void Init(CDirectorOwner* supervisor) override;

    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void UpdateMenus() override;
    void CloseWindow(CWindow* closing) override;
    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;

    void OpenPalette();
    void KeepPlace() const;  // in the preferences
    void SelectKind(LibraryKind kind);
    bool NewLibrary(const std::string& name);  // or one that is there. It becomes the kind's current one
    void AskNewLibrary();
    void ReopenLibrary();  // its files may have changed
    void ShowEntry(const LibraryEntry& entry);
    void SelectEntry(std::string_view name);  // the first one when there is none of that name

    void ApplyFirstPose();
    bool AskLibraryFileName();  // false: cancelled. Poses have no file to ask for

    // Libraries of old versions, in legacy_library_import. The path is empty when the user cancels.
    static std::string AskLibraryFile();
    void ImportLibraryFile(const std::string& path);

    void ArrangeButtons();  // when there may be other figures

    LibraryKind CurrentKind() const { return kind; }
    const std::string& GetLibraryName() const { return shelves[size_t(kind) - 1].library; }
    const CLibraryArray* Entries() const { return shelves[size_t(kind) - 1].entries.get(); }
    LibraryEntry SelectedEntry() const;  // without a name when there is none

  private:
    // The library in use of a kind. It is read when the kind is first shown.
    struct Shelf {
        std::string library;
        std::unique_ptr<CLibraryArray> entries;
    };
    Shelf& Current() { return shelves[size_t(kind) - 1]; }

    void SwitchKind(LibraryKind kind);  // nothing when it is the current one
    void ChooseLibrary(int item);
    void FillLibraryPopup();
    void ClearLibraryPopup();
    void InsertLibraryPopupName(const std::string& name);
    void ShowLibraryName(const std::string& name);
    void OpenCurrentLibrary();
    void RebuildEntryList();
    void ShowSelectedEntry();
    void SaveLibraryIndex() const;
    void SortEntries(bool ascending);
    void ApplyEntry(int32_t command);
    void AddFigure();
    void AddToLibrary(int32_t command);
    void DeleteEntry();
    void DeleteEntryFiles(const LibraryEntry& entry);

    LibraryKind kind = LibraryKind::Pose;
    std::array<Shelf, std::size(kLibraryKinds)> shelves;
    CLibraryTable* table = nullptr;
    CPopupPane* popup = nullptr;
    CLibPreviewPane* preview = nullptr;
};

extern CLibraries* gLibraries;
