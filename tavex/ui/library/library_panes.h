// What stands in the library palette: the list of entries, the picture of the chosen one, the name of their library,
// and buttons that say what they do.
#pragma once

#include <string>

#include "classlib/pictures.h"
#include "classlib/popup.h"
#include "classlib/table.h"
#include "classlib/text.h"

void RegisterLibraryPaneClasses();

// Of the file at a path; lights and cameras fill theirs, others stand free.
InterfacePicture LoadEntryPicture(const std::string& entryPath);

class CLibraryTable : public CArrayPane {
  public:
    void GetCellText(int32_t row, Str255 text) override;
    void HiliteCell(int32_t row) override {}  // the chosen row is drawn with its own ground

  protected:
    void DrawCell(int32_t row, const Rect& cell) override;
};

// Chooses the library, and shows its name left of the arrow.
class CLibNamePopup : public CArrowPopupPane {
  public:
    void Draw(const Rect& area) override;
};

// The name of the library, below the picture of its entry.
class CLibraryName : public CStaticText {
  public:
    void RefreshName(const std::string& name);
};

class CLibraryBG : public CPicture {};

class CLibPreviewPane : public CPane {
  public:
    void ShowEntry(const std::string& entryPath);  // an empty path: nothing
    void Draw(const Rect& area) override;

  private:
    InterfacePicture picture;
};

// A picture with a word behind it; dimmed while it can't be used.
class CLibraryButton : public CPictureButton {
  public:
    void ReadView(const ViewItem& item) override;
    void SetTitle(const Str255 text);
    void Draw(const Rect& area) override;

  private:
    Str255 title = {};
};
