#include "tavex/ui/library/library_lists.h"

#include "classlib/failure.h"
#include "classlib/files.h"
#include "macshim/toolbox.h"
#include "platform/files.h"
#include "platform/host_names.h"
#include "platform/locale.h"
#include "tavex/base/current_resource_file.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/blocks.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

constexpr LibraryKindInfo kKinds[] = {
    {47, 1, "tv2", 545, 10249, 'tvLB', "Kivo Lib", 'tvST', 498, 3},
    {50, 2, "cr2", 546, 10248, 'crLB', "Proportion Lib", 'crST', 622, 3},
    {49, 3, "lt2", 547, 10247, 'ltLB', "Light Lib", 'ltST', 316, 1, true},
    {48, 4, "cm2", 548, 10251, 'cmLB', "Camera Lib", 'cmST', 438, 1, true},
    {57, 61, "hd2", 630, 10255, 'hdLB', "Hand Lib"},
    {58, 62, "fc2", 631, 10257, 'fcLB', "Face Lib"},
    {59, 63, "hr2", 632, 10258, 'hrLB', "Hair Lib"},
    {60, 64, "pp2", 633, 10259, 'ppLB', "Prop Lib"},
};

template <typename T>
void Put(std::vector<char>& record, size_t offset, std::initializer_list<T> values) {
    memcpy(&record[offset], values.begin(), values.size() * sizeof(T));
}

void UpgradeRecord(LibraryKind kind, std::vector<char>& record) {
    constexpr size_t kHands = 478, kPlace = 486, kScales = 606;
    const int32_t version = reinterpret_cast<const LibraryEntryRecord*>(record.data())->version;
    if (kind == LibraryKind::Figure && version < 2) Put(record, kScales, {1.0f, 1.0f, 1.0f, 1.0f});
    if (kind == LibraryKind::Pose && version < 2) Put<int32_t>(record, kHands, {1236, 1241});
    if (kind == LibraryKind::Pose && version < 3) Put(record, kPlace, {0.0f, 0.0f, 0.0f});
}

bool HasExtension(std::string_view name, std::string_view extension) {
    return name.size() > extension.size() && StrEqualNoCase(name.substr(name.size() - extension.size()), extension);
}

bool IsBefore(const std::string& a, const std::string& b) {
    return IUCompString(ToolboxText(a), ToolboxText(b)) < 0;
}

// False: there is none afterwards.
bool MakeFolder(const std::string& path) {
    return host::FileExists(path.c_str()) || host::CreateDirectoryA(path.c_str(), nullptr);
}

template <typename Visit>
void ForEachFile(const std::string& folder, Visit visit) {
    host::WIN32_FIND_DATAA found;
    const host::HANDLE search = host::FindFirstFileA((folder + "\\*.*").c_str(), &found);
    if (search == host::INVALID_HANDLE_VALUE) return;
    do {
        const std::string name = found.cFileName;
        if (!name.starts_with('.')) visit(name, (found.dwFileAttributes & host::FILE_ATTRIBUTE_DIRECTORY) != 0);
    } while (host::FindNextFileA(search, &found));
    host::FindClose(search);
}

// The program's own resource file is the current one again when the work with another is done.
struct OtherResourceFile : CurrentResourceFile {
    explicit OtherResourceFile(CResFile& file) : CurrentResourceFile(-1) { file.MakeCurrent(); }
};

}  // namespace

const LibraryKindInfo& InfoOf(LibraryKind kind) {
    return kKinds[size_t(kind) - 1];
}

bool NeedsFigure(LibraryKind kind) {
    return kind != LibraryKind::Light && kind != LibraryKind::Camera && kind != LibraryKind::Prop;
}

std::string LibraryFolder(LibraryKind kind, std::string_view library) {
    return LibraryPath(InfoOf(kind).folder, "", library);
}

std::string EntryPath(LibraryKind kind, std::string_view library, std::string_view entry) {
    const std::string extension = std::string(".") + InfoOf(kind).extension;
    return LibraryPath(InfoOf(kind).folder, library,
                       std::string(entry) + (HasExtension(entry, extension) ? "" : extension));
}

std::vector<std::string> LibrariesOf(LibraryKind kind) {
    std::vector<std::string> names;
    ForEachFile(ProgramFilePath(LibraryFolder(kind)), [&](const std::string& name, bool isFolder) {
        if (isFolder) names.push_back(name);
    });
    std::ranges::sort(names, IsBefore);
    return names;
}

bool EnsureLibraryFolders() {
    constexpr int16_t kLibraryRoot = 46;
    std::string root = ProgramFilePath(GetIndexedString(kFileNameTexts, kLibraryRoot));
    if (root.ends_with('\\')) root.pop_back();
    return MakeFolder(root) &&
           std::ranges::all_of(kLibraryKinds, [](LibraryKind kind) { return MakeLibraryFolder(kind); });
}

bool MakeLibraryFolder(LibraryKind kind, std::string_view library) {
    return MakeFolder(ProgramFilePath(LibraryFolder(kind, library)));
}

std::string SafeFileName(std::string name) {
    for (char& c : name)
        if (uint8_t(c) < ' ' || std::string_view("\\/:*?\"<>|").find(c) != std::string_view::npos) c = '-';
    name.erase(0, std::min(name.find_first_not_of(". ~"), name.size()));  // hidden files and temporary ones
    constexpr size_t kLongest = 60;
    name.resize(std::min(name.size(), kLongest));
    name.erase(name.find_last_not_of(". ") + 1);  // no file keeps these
    return name;
}

std::string EntryTitle(std::string_view name) {
    return BaseNameOfPath(name.substr(name.rfind(':') + 1));
}

std::unique_ptr<CLibraryArray> NewLibraryArray(LibraryKind kind) {
    switch (kind) {
        case LibraryKind::Pose: return std::make_unique<CPoseArray>();
        case LibraryKind::Figure: return std::make_unique<CCharacterArray>();
        case LibraryKind::Light: return std::make_unique<CLightArray>();
        case LibraryKind::Camera: return std::make_unique<CCameraArray>();
        default: return std::make_unique<CTavex3Array>(kind);
    }
}

void CLibraryArray::FillFromFolder(std::string_view libraryName) {
    library = libraryName;
    SetLibraryFile(nullptr);
    SetRecordSize(sizeof(LibraryEntryRecord));

    const std::string extension = std::string(".") + InfoOf(kind).extension;
    std::vector<LibraryEntryRecord> found;
    const auto collect = [&](const auto& self, const std::string& folder, int depth) -> void {
        constexpr int kDeepest = 8;
        std::vector<std::string> folders;
        ForEachFile(ProgramFilePath(LibraryFolder(kind, library + ":" + folder)),
                    [&](const std::string& name, bool isFolder) {
                        if (isFolder) {
                            folders.push_back(folder + name + ":");
                        } else if (!host::HostSpelling(name).starts_with('~') && HasExtension(name, extension)) {
                            const ToolboxText text(folder + name);
                            memcpy(found.emplace_back().name, text.text, sizeof text.text);
                        }
                    });
        if (depth < kDeepest)
            for (const std::string& next : folders) self(self, next, depth + 1);
    };
    collect(collect, "", 0);
    SetCount(int32_t(found.size()));
    if (!found.empty()) memcpy(At(1), found.data(), found.size() * sizeof found[0]);
}

std::string CLibraryArray::NameAt(int32_t index) const {
    Str255 name = {};
    Get(index, name, sizeof name);
    return WindowsText(name);
}

int32_t CLibraryArray::FindEntry(std::string_view name) const {
    for (int32_t index = 1; index <= Count(); ++index)
        if (NameAt(index) == name) return index;
    const std::string wanted = EntryTitle(name);
    for (int32_t index = 1; index <= Count(); ++index) {
        const std::string other = EntryTitle(NameAt(index));
        constexpr int kEqual = 2;
        if (host::CompareStringA(host::LOCALE_USER_DEFAULT, host::NORM_IGNORECASE | host::NORM_IGNOREWIDTH,
                                 wanted.c_str(), -1, other.c_str(), -1) == kEqual)
            return index;
    }
    return -1;
}

// "Troll" before "Troll T": the extension is no part of what the user reads.
void CLibraryArray::SortByName(bool ascending) {
    const auto title = [&](int32_t index) { return ToolboxText(SetPathExtension(NameAt(index), "")); };
    Sort([&](int32_t i, int32_t j) {
        const int order = IUCompString(title(i), title(j));
        return ascending ? order : -order;
    });
}

bool HoldsRecords(CResFile& file, LibraryKind kind) {
    const OtherResourceFile open(file);
    return InfoOf(kind).recordType && Count1Resources(InfoOf(kind).recordType) > 0;
}

void CLibraryArray::FillFromResources(CResFile& file) {
    const LibraryKindInfo& info = InfoOf(kind);
    SetRecordSize(info.recordSize);
    SetLibraryFile(&file);
    const OtherResourceFile open(file);
    const int16_t count = Count1Resources(info.recordType);
    for (int16_t index = 1; index <= count; ++index) {
        const Handle stored = Get1IndResource(info.recordType, index);
        FailResError(stored);
        std::vector<char> record(size_t(info.recordSize));
        const size_t size = size_t(GetHandleSize(stored));
        memcpy(record.data(), *stored, std::min(size, record.size()));
        ReleaseResource(stored);
        if (size < sizeof(LibraryEntryRecord)) continue;  // damaged
        UpgradeRecord(kind, record);
        Append(record.data());
    }
}

void CLibraryArray::AddEntryResource(CResFile& file, LibraryEntryRecord* record) const {
    const LibraryKindInfo& info = InfoOf(kind);
    record->version = info.recordVersion;
    const Handle stored = NewHandle(info.recordSize);
    FailNil(stored);
    memcpy(*stored, record, size_t(info.recordSize));
    const OtherResourceFile open(file);
    AddResource(stored, info.recordType, record->resourceId, record->name);
    FailOSErr(ResError());
    file.Update();
    ReleaseResource(stored);
}

void CLibraryArray::Remove(int32_t index) {
    LibraryEntryRecord record;
    if (libraryFile && InfoOf(kind).deletesRecords && Get(index, &record, sizeof record)) {
        const OtherResourceFile open(*libraryFile);
        if (const Handle stored = Get1Resource(InfoOf(kind).recordType, record.resourceId)) {
            RemoveResource(stored);
            DisposeHandle(stored);
            libraryFile->Update();
        }
    }
    CArray::Remove(index);
}
