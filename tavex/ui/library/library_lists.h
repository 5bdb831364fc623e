// The library: entries of eight kinds. Each kind has a folder, each folder in it is a library, each file of the kind in
// a library is an entry.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "classlib/table.h"
#include "macshim/toolbox_types.h"

class CResFile;

enum class LibraryKind : int32_t { Pose = 1, Figure, Light, Camera, Hand, Face, Hair, Prop };

struct LibraryKindInfo {
    int16_t folder;          // in the list of the program's folders
    int16_t defaultLibrary;  // there, too
    const char* extension;
    int32_t selectCommand;  // of the palette
    int32_t button;
    OSType indexType;  // the resource that remembers the library in use
    const char* indexName;

    // Libraries of old versions were resource files with records. Only some kinds had them.
    OSType recordType = 0;
    int32_t recordSize = 0, recordVersion = 0;
    bool deletesRecords = false;
};
constexpr LibraryKind kLibraryKinds[] = {LibraryKind::Pose,   LibraryKind::Figure, LibraryKind::Light,
                                         LibraryKind::Camera, LibraryKind::Hand,   LibraryKind::Face,
                                         LibraryKind::Hair,   LibraryKind::Prop};
const LibraryKindInfo& InfoOf(LibraryKind kind);
bool NeedsFigure(LibraryKind kind);  // its entries are made of a figure, and given to one

// Seen from the program's folder. An entry has the extension of its kind, whatever its name says.
std::string LibraryFolder(LibraryKind kind, std::string_view library = {});
std::string EntryPath(LibraryKind kind, std::string_view library, std::string_view entry);
std::vector<std::string> LibrariesOf(LibraryKind kind);
bool EnsureLibraryFolders();  // that of the library, and one for each kind. False: one can't be made
bool MakeLibraryFolder(LibraryKind kind, std::string_view library = {});  // false: there is none afterwards
// What the user calls an entry or a library names one file, wherever it would lead as a path.
std::string SafeFileName(std::string name);
std::string EntryTitle(std::string_view name);  // without its folders and its extension

bool HoldsRecords(CResFile& file, LibraryKind kind);  // an old library of the kind

#pragma pack(push, 2)
// What a list holds of an entry. The records of old libraries go on with its values.
struct LibraryEntryRecord {
    Str255 name = {};  // of the file, seen from its library
    int32_t version = 0;
    int16_t resourceId = 0;
};
#pragma pack(pop)

// The entries of one library.
class CLibraryArray : public CArray {
  public:
    void FillFromFolder(std::string_view libraryName);  // empty when there is no such folder
    std::string NameAt(int32_t index) const;
    std::string PathAt(int32_t index) const { return EntryPath(kind, library, NameAt(index)); }
    int32_t FindEntry(std::string_view name) const;  // folder, extension and case don't count; -1: none
    void SortByName(bool ascending);

    // Old libraries. Records of older versions get the values that they lacked.
    void FillFromResources(CResFile& file);
    void SetLibraryFile(CResFile* file) { libraryFile = file; }  // what is removed here is also removed there
    void AddEntryResource(CResFile& file, LibraryEntryRecord* record) const;
    void Remove(int32_t index) override;  // cameras and lights with their resources

    const LibraryKind kind;

  protected:
    explicit CLibraryArray(LibraryKind kind) : kind(kind) { SetRecordSize(sizeof(LibraryEntryRecord)); }

  private:
    std::string library;
    CResFile* libraryFile = nullptr;
};

// The kinds that old libraries had.
template <LibraryKind ofKind>
struct CRecordArray : CLibraryArray {
    CRecordArray() : CLibraryArray(ofKind) {}
};
using CPoseArray = CRecordArray<LibraryKind::Pose>;
using CCharacterArray = CRecordArray<LibraryKind::Figure>;
using CLightArray = CRecordArray<LibraryKind::Light>;
using CCameraArray = CRecordArray<LibraryKind::Camera>;

// The kinds that have always been files.
struct CTavex3Array : CLibraryArray {
    explicit CTavex3Array(LibraryKind ofKind) : CLibraryArray(ofKind) {}
};

std::unique_ptr<CLibraryArray> NewLibraryArray(LibraryKind kind);
