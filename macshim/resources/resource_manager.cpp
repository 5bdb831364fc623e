#include "macshim/resources/resource_manager.h"

#include "macshim/files/open_files.h"
#include "macshim/files/paths_and_volumes.h"
#include "macshim/memory/memory_manager.h"
#include "macshim/quickdraw/cursors.h"
#include "macshim/quickdraw/fonts.h"
#include "macshim/quickdraw/rectangles.h"
#include "macshim/resources/open_resource_files.h"
#include "macshim/session.h"
#include "macshim/utilities/system.h"
#include "platform/clock.h"
#include "platform/gdi.h"
#include "platform/locale.h"
#include "platform/modules.h"

namespace {

using Resource = ResourceFile::Resource;

constexpr int kSlots = 63;

std::array<std::unique_ptr<ResourceFile>, kSlots> slots;  // 0 is the library's own file, 1 the application's
std::vector<ResourceFile*> chain;                         // in the order in which they were opened
ResourceFile* current = nullptr;

void SetResErr(OSErr error) {
    *toolboxGlobals.ResErr = error;
}

int SlotOf(const ResourceFile* file) {
    return static_cast<int>(
        std::find_if(slots.begin(), slots.end(), [&](const auto& slot) { return slot.get() == file; }) - slots.begin());
}

ResourceFile* FindFile(int16_t refNum) {
    const auto found =
        std::find_if(chain.begin(), chain.end(), [&](const ResourceFile* file) { return file->refNum == refNum; });
    return found == chain.end() ? nullptr : *found;
}

// The current file and those behind it, newest first.
std::vector<ResourceFile*> SearchOrder() {
    const auto last = std::find(chain.begin(), chain.end(), current);
    std::vector<ResourceFile*> files(chain.begin(), last == chain.end() ? last : last + 1);
    std::reverse(files.begin(), files.end());
    return files;
}

struct Found {
    ResourceFile* file = nullptr;
    Resource* resource = nullptr;
    explicit operator bool() const { return resource; }
};

Found FindByHandle(Handle handle) {
    if (!IsHandle(handle) || !(HGetState(handle) & kHandleResource)) return {};
    ResourceFile* file = slots[GetHandleResSlot(handle) % kSlots].get();
    return {file, file ? file->Find(handle) : nullptr};
}

// The same for calls that need a resource.
Found NeedByHandle(Handle handle, OSErr otherwise = resNotFound) {
    const Found found = FindByHandle(handle);
    SetResErr(found ? noErr : otherwise);
    return found;
}

void MakeResourceHandle(const Found& found, Handle handle) {
    HSetRBit(handle);
    SetHandleResSlot(handle, SlotOf(found.file));
    found.file->SetHandle(found.resource, handle);
}

// The handle no longer belongs to the file, but stays.
void LetGo(const Found& found) {
    HClrRBit(found.resource->handle);
    found.file->SetHandle(found.resource, nullptr);
}

void Release(const Found& found) {
    const Handle handle = found.resource->handle;
    if (!handle) return;
    if (HoldsCursor(found.resource->type, GetHandleSize(handle)))
        MSH_DrovixCursor(0, found.resource->type == 'crsr', *handle, 1, 0);
    found.resource->attributes &= static_cast<uint8_t>(~resChanged);
    LetGo(found);
    DisposeHandle(handle);
}

// Menus keep the number of their definition procedure in the upper half; the lower one marks it as not bound yet.
void MarkMenuDefinition(Handle menu) {
    constexpr Size kDefinition = 6;
    if (GetHandleSize(menu) >= kDefinition + 2) memset(*menu + kDefinition, 0xFF, 2);
}

void Load(const Found& found) {
    const Handle handle = found.resource->handle;
    if (GetHandleSize(handle) > 0) return;
    OSErr error = noErr;
    auto data = found.file->ReadData(*found.resource, &error);
    if (!data) return SetResErr(error);
    const auto size = static_cast<Size>(data->size());
    if (!SetHandleSize(handle, size)) {
        LetGo(found);
        DisposeHandle(handle);
        return SetResErr(memFullErr);
    }
    if (size == 0) return;
    memcpy(*handle, data->data(), size);
    SwapResourceByType(1, found.resource->type, found.resource->id, size, *handle, found.file->swap);
    if (found.resource->type == 'MENU') MarkMenuDefinition(handle);
}

Handle HandOut(const Found& found) {
    if (!found) return nullptr;
    if (!found.resource->handle) {
        const Handle handle = NewEmptyHandle();
        if (!handle) {
            SetResErr(memFullErr);
            return nullptr;
        }
        MakeResourceHandle(found, handle);
    }
    if (*toolboxGlobals.ResLoad) {
        Load(found);
        if (MemError() == memFullErr && !found.resource->handle) return nullptr;
    }
    return found.resource->handle;
}

Handle ResourceAt(ResourceFile* file, ResType type, int index) {
    const ResourceFile::Type* list = file->FindType(type);
    return list && index >= 1 && index <= static_cast<int>(list->resources.size())
               ? HandOut({file, list->resources[index - 1]})
               : nullptr;
}

int CountIn(const ResourceFile* file, ResType type) {
    const ResourceFile::Type* list = file ? file->FindType(type) : nullptr;
    return list ? static_cast<int>(list->resources.size()) : 0;
}

// Puts the data of a resource in line for the next time its file is written.
void Stage(const Found& found) {
    const Handle handle = found.resource->handle;
    const Size size = GetHandleSize(handle);
    std::vector<uint8_t> data(*handle, *handle + size);
    SwapResourceByType(0, found.resource->type, found.resource->id, size, data.data(), found.file->swap);
    found.resource->waiting = std::move(data);
    found.resource->attributes &= static_cast<uint8_t>(~resChanged);
}

OSErr Save(ResourceFile* file) {
    for (const auto& type : file->Types())
        for (Resource* resource : type.resources)
            if ((resource->attributes & resChanged) && resource->handle && *resource->handle) Stage({file, resource});
    if (!file->IsChanged() && !(file->attributes & mapCompact)) return noErr;
    const OSErr error = file->readOnly ? mapReadErr : file->Save();
    if (!error) file->attributes = 0;
    return error;
}

// Some icons belong to the system; 'STR ' -16096 is the owner's name where the system kind keeps one.
Handle SystemResource(ResType type, int16_t id) {
    constexpr int16_t kOwnerName = -16096;
    constexpr host::DWORD kOwnerKeepingSystem = 0x0A03;
    static Handle icons[3];
    if (type == 'ICON' && id >= 0 && id < 3) {
        constexpr host::SystemIcon kIcons[] = {host::IDI_HAND, host::IDI_ASTERISK, host::IDI_EXCLAMATION};
        const host::HICON icon = host::LoadSystemIcon(kIcons[id]);
        if (!IsHandle(icons[id])) PtrToHand(&icon, &icons[id], sizeof icon);
        return icons[id];
    }
    if (type == 'STR ' && id == kOwnerName && (host::GetVersion() & 0xFFFF) == kOwnerKeepingSystem) {
        std::string name = host::LoadModuleString(host::LoadLibraryA("USER.EXE"), 514);
        name.resize(name.find_last_not_of(' ') + 1);
        if (name.empty()) return nullptr;
        Str255 text = {};
        CopyName(name, text);
        Handle handle = nullptr;
        PtrToHand(text, &handle, text[0] + 2);
        return handle;
    }
    return nullptr;
}

std::optional<std::string> NameFrom(ConstStringPtr name) {
    const std::string_view text = TextOf(name);
    return text.empty() ? std::nullopt : std::optional<std::string>(text);
}

int16_t FreeID(const std::vector<ResourceFile*>& files, ResType type) {
    int16_t id = static_cast<int16_t>((Random() + host::GetTickCount() / 16) & 0x7FFF);
    auto isTaken = [&] {
        return std::any_of(files.begin(), files.end(), [&](ResourceFile* file) { return file->Find(type, id); });
    };
    for (int tries = 0; tries < 0x8000 && isTaken(); ++tries) id = static_cast<int16_t>((id + 1) & 0x7FFF);
    return id;
}

// The path of a resource file by its name alone: beside the current directory, with ".rsr" unless it has an extension.
std::string PathByName(std::string name) {
    const bool isLongNameSystem = !(host::GetVersion() & 0x80000000) || (host::GetVersion() & 0xFF) >= 4;
    if (IsAbsolutePath(name)) return name;
    if (!isLongNameSystem && name.find(' ') != name.npos) {
        std::erase_if(name, [](char c) { return c == ' ' || c == '\t'; });
        name.resize(std::min<size_t>(name.size(), 8));
    }
    return name;
}

std::string WithResourceExtension(const std::string& name) {
    const size_t point = name.rfind('.');
    if (point != name.npos && point + 4 >= name.size() && name.size() <= 250) return name;
    return name.substr(0, std::min(name.find('.'), size_t{250})) + ".rsr";
}

int16_t OpenByName(ConstStringPtr name, int16_t vRefNum, bool readOnly) {
    SetResErr(noErr);
    std::string path = PathByName(std::string(TextOf(name)));
    if (!IsAbsolutePath(path)) {
        if (vRefNum == kDefaultVolume) {
            path = host::FullPath(WithResourceExtension(path));
        } else if (const OSErr error = PathOf(kNoDirectory, vRefNum, path, &path)) {
            SetResErr(error);
            return -1;
        }
    }
    return OpenResourceFile(path, readOnly);
}

void Unsupported(const char* name) {
    DebugStr(name);
}

}  // namespace

int16_t OpenResourceFile(const std::string& path, bool readOnly) {
    SetResErr(noErr);
    const auto place = std::find(slots.begin(), slots.end(), nullptr);
    const int slot = static_cast<int>(place - slots.begin());
    const bool shared = slot < 2 && librarySettings[kSettingSharedFile] != -1;
    const std::string canonical = host::CanonicalPath(path);
    for (ResourceFile* file : chain) {
        if (shared || canonical.empty() || !host::EqualIgnoringCase(canonical, host::CanonicalPath(file->path)))
            continue;
        if (file->readOnly && !readOnly && ReopenForWriting(file->refNum) == noErr) file->readOnly = false;
        current = file;
        return file->refNum;
    }
    OSErr error = place == slots.end() ? tmfoErr : noErr;
    int16_t refNum = -1;
    if (shared) {
        refNum = static_cast<int16_t>(librarySettings[kSettingSharedFile]);
        if (!OpenFilePath(refNum)) error = rfNumErr;
    } else if (!error) {
        refNum = readOnly ? -1 : MSH_FHOpen(path.c_str(), kReadWrite, &error);
        if (refNum < 0) refNum = MSH_FHOpen(path.c_str(), kReadOnly, &error);
    }
    std::unique_ptr<ResourceFile> file;
    if (!error) {
        const intptr_t base = !shared ? 0 : librarySettings[slot == 0 ? kSettingFontMapEnd : kSettingApplicationFork];
        file = ResourceFile::Open(refNum, static_cast<uint32_t>(base), &error);
        if (!file && !shared) MSH_FHClose(refNum);
    }
    if (!file) {
        SetResErr(error);
        return -1;
    }
    file->readOnly = readOnly || shared;
    file->shared = shared;
    current = file.get();
    chain.push_back(current);
    *place = std::move(file);
    for (const auto& type : current->Types())
        for (Resource* resource : type.resources)
            if (resource->attributes & resPreload) HandOut({current, resource});
    return refNum;
}

ResourceFile* ResourceFileInSlot(int slot) {
    return slots[slot].get();
}

void ForgetResourceFiles() {
    chain.clear();
    current = nullptr;
    for (auto& slot : slots) slot.reset();
}

void CloseAllResourceFiles() {
    while (!chain.empty()) CloseResFile(chain.back()->refNum);
}

int16_t OpenResFile(ConstStringPtr name) {
    return OpenByName(name, kDefaultVolume, false);
}
int16_t OpenRFPerm(ConstStringPtr name, int16_t vRefNum, int8_t permission) {
    return OpenByName(name, vRefNum, permission == 1);
}

int16_t HOpenResFile(int16_t vRefNum, int32_t dirID, ConstStringPtr name, int8_t permission) {
    std::string path;
    if (PathOf(dirID, vRefNum, TextOf(name), &path)) return -1;
    return OpenResourceFile(path, permission == 1);
}

int16_t FSpOpenResFile(const FSSpec*, int8_t) {
    Unsupported(" FSpOpenResFile");
    return -1;
}
void FSpCreateResFile(const FSSpec*, OSType, OSType, int16_t) {
    Unsupported(" FSpCreateResFile");
}

void CreateResFile(ConstStringPtr name) {
    std::string path = PathByName(std::string(TextOf(name)));
    if (!IsAbsolutePath(path)) {
        path = host::FullPath(WithResourceExtension(path));
        if (path.ends_with('.')) path.pop_back();
    }
    const host::HANDLE existing = host::CreateFileA(path.c_str(), host::GENERIC_READ, 0, nullptr, host::OPEN_EXISTING,
                                                    host::FILE_ATTRIBUTE_NORMAL);
    const bool isFull = existing != host::INVALID_HANDLE_VALUE && host::GetFileSize(existing, nullptr) > 0;
    if (existing != host::INVALID_HANDLE_VALUE) host::CloseHandle(existing);
    if (isFull) return SetResErr(dupFNErr);

    const host::HANDLE file = host::CreateFileA(path.c_str(), host::GENERIC_WRITE, 0, nullptr, host::CREATE_ALWAYS, 0);
    if (file == host::INVALID_HANDLE_VALUE) return SetResErr(bdNamErr);
    const auto bytes = resfile::Write({});
    host::DWORD written = 0;
    host::WriteFile(file, bytes->data(), static_cast<host::DWORD>(bytes->size()), &written);
    SetResErr(host::CloseHandle(file) && written == bytes->size() ? noErr : dskFulErr);
}

void HCreateResFile(int16_t vRefNum, int32_t dirID, ConstStringPtr name) {
    std::string path;
    if (const OSErr error = PathOf(dirID, vRefNum, TextOf(name), &path)) return SetResErr(error);
    Str255 full;
    CopyName(path, full);
    CreateResFile(full);
}

void CloseResFile(int16_t refNum) {
    ResourceFile* file = FindFile(refNum);
    if (!file) return SetResErr(resFNotFound);
    const OSErr error = Save(file);
    for (auto& type : std::vector(file->Types()))
        for (Resource* resource : type.resources) Release({file, resource});
    if (!file->shared) MSH_FHClose(refNum);

    const auto place = std::find(chain.begin(), chain.end(), file);
    const size_t older = static_cast<size_t>(std::max<ptrdiff_t>(place - chain.begin() - 1, 0));
    chain.erase(place);
    if (current == file) current = chain.empty() ? nullptr : chain[older];
    slots[SlotOf(file)].reset();
    SetResErr(error);
}

void UpdateResFile(int16_t refNum) {
    ResourceFile* file = FindFile(refNum);
    SetResErr(file ? Save(file) : resFNotFound);
}

void UseResFile(int16_t refNum) {
    ResourceFile* file = refNum == 0 ? slots[0].get() : FindFile(refNum);
    SetResErr(file ? noErr : resFNotFound);
    if (file) current = file;
}

int16_t CurResFile() {
    SetResErr(noErr);
    return current ? current->refNum : -1;
}

int16_t HomeResFile(Handle resource) {
    const Found found = NeedByHandle(resource);
    return found ? found.file->refNum : -1;
}

int16_t GetResFileAttrs(int16_t) {
    if (!current) return 0;
    const bool changed = current->IsChanged();
    current->attributes = static_cast<uint16_t>((current->readOnly ? mapReadOnly : 0) | (changed ? mapChanged : 0) |
                                                (changed ? current->attributes & mapCompact : 0));
    return static_cast<int16_t>(current->attributes);
}

void SetResFileAttrs(int16_t, int16_t attributes) {
    if (current) current->attributes = static_cast<uint16_t>(attributes);
}

int16_t Count1Types() {
    SetResErr(noErr);
    return current ? static_cast<int16_t>(current->Types().size()) : 0;
}

int16_t CountTypes() {
    SetResErr(noErr);
    size_t count = 0;
    for (const ResourceFile* file : chain) count += file->Types().size();
    return static_cast<int16_t>(count);
}

void Get1IndType(ResType* type, int16_t index) {
    SetResErr(noErr);
    *type = current && index >= 1 && index <= static_cast<int>(current->Types().size())
                ? current->Types()[index - 1].code
                : 0;
}

void GetIndType(ResType* type, int16_t index) {
    SetResErr(noErr);
    int left = index;
    for (auto file = chain.rbegin(); file != chain.rend() && left >= 1; ++file) {
        const auto& types = (*file)->Types();
        if (left <= static_cast<int>(types.size())) {
            *type = types[left - 1].code;
            return;
        }
        left -= static_cast<int>(types.size());
    }
}

int16_t Count1Resources(ResType type) {
    SetResErr(noErr);
    if (type == 'FONT' || type == 'sfnt') return CountFontsOfKind(type == 'sfnt');
    return static_cast<int16_t>(CountIn(current, type));
}

int16_t CountResources(ResType type) {
    SetResErr(noErr);
    if (type == 'FONT' || type == 'sfnt') return CountFontsOfKind(type == 'sfnt');
    int count = 0;
    for (const ResourceFile* file : chain) count += CountIn(file, type);
    return static_cast<int16_t>(count);
}

Handle Get1Resource(ResType type, int16_t id) {
    SetResErr(noErr);
    return current ? HandOut({current, current->Find(type, id)}) : nullptr;
}

Handle GetResource(ResType type, int16_t id) {
    SetResErr(noErr);
    if (type == 'PACK') return reinterpret_cast<Handle>(intptr_t{-1});  // packages are built in
    for (ResourceFile* file : SearchOrder())
        if (Resource* resource = file->Find(type, id)) return HandOut({file, resource});
    const Handle handle = SystemResource(type, id);
    if (!handle) SetResErr(resNotFound);
    return handle;
}

Handle RGetResource(ResType type, int16_t id) {
    return GetResource(type, id);
}

Handle Get1IndResource(ResType type, int16_t index) {
    SetResErr(noErr);
    const Handle handle = current ? ResourceAt(current, type, index) : nullptr;
    if (!handle && !ResError()) SetResErr(resNotFound);
    return handle;
}

Handle GetIndResource(ResType type, int16_t index) {
    SetResErr(noErr);
    int left = index;
    for (auto file = chain.rbegin(); file != chain.rend() && left >= 1; ++file) {
        const int count = CountIn(*file, type);
        if (left <= count) return ResourceAt(*file, type, left);
        left -= count;
    }
    SetResErr(resNotFound);
    return nullptr;
}

Handle Get1NamedResource(ResType type, ConstStringPtr name) {
    SetResErr(noErr);
    return current ? HandOut({current, current->Find(type, std::string(TextOf(name)))}) : nullptr;
}

Handle GetNamedResource(ResType type, ConstStringPtr name) {
    SetResErr(noErr);
    const std::string text(TextOf(name));
    for (ResourceFile* file : SearchOrder())
        if (Resource* resource = file->Find(type, text)) return HandOut({file, resource});
    SetResErr(resNotFound);
    return nullptr;
}

int16_t UniqueID(ResType type) {
    SetResErr(noErr);
    return FreeID(SearchOrder(), type);
}

int16_t Unique1ID(ResType type) {
    SetResErr(noErr);
    return FreeID(current ? std::vector{current} : std::vector<ResourceFile*>{}, type);
}

void LoadResource(Handle resource) {
    if (const Found found = NeedByHandle(resource)) Load(found);
}

void ReleaseResource(Handle resource) {
    const Found found = NeedByHandle(resource, resAttrErr);
    // Data that was never written exists nowhere else: it stays.
    if (found && (found.resource->offset || found.resource->waiting)) Release(found);
}

void DetachResource(Handle resource) {
    const Found found = NeedByHandle(resource);
    if (!found) return;
    // What has changed goes with the handle, as does a resource that was never written.
    found.resource->attributes &= static_cast<uint8_t>(~resChanged);
    LetGo(found);
    if (!found.resource->offset && !found.resource->waiting) found.file->Remove(found.resource);
}

void GetResInfo(Handle resource, int16_t* id, ResType* type, uint8_t* name) {
    const Found found = NeedByHandle(resource);
    if (!found) return;
    if (id) *id = found.resource->id;
    if (type) *type = found.resource->type;
    CopyName(found.resource->name.value_or(""), name);
}

void SetResInfo(Handle resource, int16_t id, ConstStringPtr name) {
    const Found found = NeedByHandle(resource);
    if (found) found.file->Rename(found.resource, id, name ? NameFrom(name) : found.resource->name);
}

int16_t GetResAttrs(Handle resource) {
    const Found found = NeedByHandle(resource);
    return found ? found.resource->attributes : int16_t{0};
}

void SetResAttrs(Handle resource, int16_t attributes) {
    if (const Found found = NeedByHandle(resource)) found.resource->attributes = static_cast<uint8_t>(attributes);
}

Size SizeRsrc(Handle resource) {
    const Found found = NeedByHandle(resource);
    if (!found) return -1;
    const bool isNew = !found.resource->offset && !found.resource->waiting;
    return isNew ? GetHandleSize(resource) : found.file->StoredSize(*found.resource).value_or(0);
}
Size GetResourceSizeOnDisk(Handle resource) {
    return SizeRsrc(resource);
}
Size GetMaxResourceSize(Handle resource) {
    return SizeRsrc(resource);
}

void ChangedResource(Handle resource) {
    const Found found = NeedByHandle(resource);
    if (!found) return;
    found.resource->attributes |= resChanged;
    found.file->mapChanged = true;
}

void AddResource(Handle data, ResType type, int16_t id, ConstStringPtr name) {
    if (!current || !IsHandle(data) || (HGetState(data) & kHandleResource)) return SetResErr(addResFailed);
    SetResErr(noErr);
    Resource* resource = current->Add(type, id, NameFrom(name));
    resource->attributes = resChanged;
    MakeResourceHandle({current, resource}, data);
}

void RemoveResource(Handle resource) {
    const Found found = NeedByHandle(resource);
    if (!found) return;
    LetGo(found);
    found.file->Remove(found.resource);
}

void WriteResource(Handle resource) {
    const Found found = NeedByHandle(resource);
    if (!found || !(found.resource->attributes & resChanged) || !*resource) return;
    if (found.file->readOnly) return SetResErr(mapReadErr);
    Stage(found);
}

void SetResLoad(Boolean load) {
    *toolboxGlobals.ResLoad = load;
}
void SetResPurge(Boolean) {
    SetResErr(noErr);
}
OSErr ResError() {
    return *toolboxGlobals.ResErr;
}

void SetResourceSize(Handle, Size) {
    Unsupported(" SetResourceSize");
}
void ReadPartialResource(Handle, Size, void*, Size) {
    Unsupported(" ReadPartialResource");
}
void WritePartialResource(Handle, Size, const void*, Size) {
    Unsupported(" WritePartialResource");
}

SwapResourceProc MSH_SetSwapResourceProc(int16_t refNum, SwapResourceProc procedure) {
    ResourceFile* file = refNum == 0 ? slots[0].get() : FindFile(refNum);
    if (!file) return nullptr;
    current = file;
    return std::exchange(file->swap, procedure);
}
