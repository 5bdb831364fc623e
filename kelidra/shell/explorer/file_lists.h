// The contents of a folder, for the browser and the open dialog: names, their pictures, and pages with zones to click.
#pragma once

#include <string>
#include <vector>

#include "kelidra/engine/mesh/textures.h"

namespace kelidra {

class CDPFile;

std::string NormalizeFolderPath(std::string path);  // without "\.."

class CFileList {
  public:
    enum Flag { kFolders = 0, kFiles = 1, kWithIcons = 4, kWithParentFolder = 8 };

    CFileList(size_t capacity, int flags) : capacity(capacity), flags(flags) {}
    virtual ~CFileList() = default;

    virtual bool List(const std::string& newFolder, const std::string& newFilter);  // sorted without regard to case
    virtual int Count() const { return int(names.size()); }
    TexturePtr Icon(int entry) const;  // null for an entry without a picture

    std::string folder, filter;
    std::vector<std::string> names;

  protected:
    const size_t capacity;
    std::vector<TexturePtr> icons;

  private:
    bool Takes(const std::string& name, uint32_t attributes) const;
    void LoadIcons();

    const int flags;
};

// With the filter "*.brz" its entries are the pages in those files.
class CPageList : public CFileList {
  public:
    static constexpr const char* kPageFilter = "*.brz";

    explicit CPageList(size_t capacity) : CFileList(capacity, kFiles) {}

    bool List(const std::string& newFolder, const std::string& newFilter) override;
    int Count() const override { return filter == kPageFilter ? int(pages.size()) : CFileList::Count(); }
    std::string ZoneAt(int page, float u, float v) const;  // its name

  private:
    struct Zone {
        int id = 0;
        float x = 0, y = 0, width = 0, height = 0;  // fractions of the page
        std::string name;
    };
    using Page = std::vector<Zone>;  // the first zone is the whole page; later ones lie over earlier ones

    bool ReadPage(CDPFile& file, const std::string& section);

    std::vector<Page> pages;
};

}  // namespace kelidra
