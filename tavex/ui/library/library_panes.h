// What stands in the library palette: the list of entries with their pictures, the picture of the chosen one, and
// buttons that say what they do.
#pragma once

#include <string>
#include <unordered_map>

#include "classlib/pictures.h"
#include "classlib/table.h"

void RegisterLibraryPaneClasses();

// Of the file at a path; lights and cameras fill theirs, others stand free.
InterfacePicture LoadEntryPicture(const std::string& entryPath);

// A double click sends the list's command, and so does a drag into the view of the document.
class CLibraryTable : public CArrayPane {
  public:
    void GetCellText(int32_t row, Str255 text) override;
    void HiliteCell(int32_t row) override;
    void DoClick(Point where, int16_t modifiers, uint32_t when) override;
    void ForgetPicture(const std::string& entryPath) { pictures.erase(entryPath); }

  protected:
    void DrawCell(int32_t row, const Rect& cell) override;

  private:
    const InterfacePicture& PictureOf(int32_t row);

    std::unordered_map<std::string, InterfacePicture> pictures;  // small ones, read when they are first seen
};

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
