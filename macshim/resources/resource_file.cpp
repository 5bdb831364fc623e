#include "macshim/resources/resource_file.h"

#include "macshim/files/directory_services.h"
#include "macshim/files/open_files.h"
#include "macshim/files/paths_and_volumes.h"

namespace {

constexpr uint64_t kSharedFileSize = 512;  // what is known of a fork inside another file, before its header is read

}  // namespace

std::unique_ptr<ResourceFile> ResourceFile::Open(int16_t refNum, uint32_t base, OSErr* error) {
    auto file = std::make_unique<ResourceFile>();
    file->refNum = refNum;
    file->base = base;
    file->path = *OpenFilePath(refNum);

    std::vector<uint8_t> bytes(resfile::kDataOffset);
    int32_t size = 0;
    *error = ioErr;
    if (GetEOF(refNum, &size) != noErr || !file->ReadAt(0, bytes.data(), bytes.size())) return nullptr;
    *error = mapReadErr;
    const uint64_t room = static_cast<uint64_t>(size) - std::min<uint64_t>(base, size);
    const auto header = resfile::ReadHeader(bytes, std::max(room, base ? kSharedFileSize : 0));
    if (!header) return nullptr;

    bytes.resize(header->mapLength);
    if (!file->ReadAt(header->mapOffset, bytes.data(), bytes.size())) return nullptr;
    auto map = resfile::ReadMap(bytes);
    if (!map) return nullptr;

    file->header = *header;
    file->reserved = map->reserved;
    file->byID.reserve(map->resources.size());
    for (resfile::Resource& stored : map->resources) {
        Resource& resource = file->storage.emplace_back();
        resource.type = stored.type;
        resource.id = stored.id;
        resource.attributes = stored.attributes;
        resource.name = std::move(stored.name);
        resource.offset = stored.offset;
        file->Index(&resource);
    }
    *error = noErr;
    return file;
}

std::string ResourceFile::Key(ResType type, const std::string& name) {
    return std::string(reinterpret_cast<const char*>(&type), sizeof type) + name;
}

void ResourceFile::Index(Resource* resource) {
    const auto [place, isNew] = typePlaces.try_emplace(resource->type, types.size());
    if (isNew) types.push_back({resource->type, {}});
    types[place->second].resources.push_back(resource);
    byID.try_emplace(Key(resource->type, resource->id), resource);
    if (resource->name) byName.try_emplace(Key(resource->type, *resource->name), resource);
}

// Its number and name may now lead to another resource that has the same.
void ResourceFile::Unindex(Resource* resource) {
    const auto& others = FindType(resource->type)->resources;
    auto replace = [&](auto& index, const auto& key, auto isSame) {
        const auto found = index.find(key);
        if (found == index.end() || found->second != resource) return;
        const auto other =
            std::find_if(others.begin(), others.end(), [&](Resource* r) { return r != resource && isSame(r); });
        if (other == others.end())
            index.erase(found);
        else
            found->second = *other;
    };
    replace(byID, Key(resource->type, resource->id), [&](Resource* other) { return other->id == resource->id; });
    if (resource->name)
        replace(byName, Key(resource->type, *resource->name),
                [&](Resource* other) { return other->name == resource->name; });
}

const ResourceFile::Type* ResourceFile::FindType(ResType type) const {
    const auto place = typePlaces.find(type);
    return place == typePlaces.end() ? nullptr : &types[place->second];
}

ResourceFile::Resource* ResourceFile::Find(ResType type, int16_t id) const {
    const auto found = byID.find(Key(type, id));
    return found == byID.end() ? nullptr : found->second;
}

ResourceFile::Resource* ResourceFile::Find(ResType type, const std::string& name) const {
    const auto found = byName.find(Key(type, name));
    return found == byName.end() ? nullptr : found->second;
}

ResourceFile::Resource* ResourceFile::Find(Handle handle) const {
    const auto found = byHandle.find(handle);
    return found == byHandle.end() ? nullptr : found->second;
}

ResourceFile::Resource* ResourceFile::Add(ResType type, int16_t id, const std::optional<std::string>& name) {
    Resource& resource = storage.emplace_back();
    resource.type = type;
    resource.id = id;
    resource.name = name;
    Index(&resource);
    mapChanged = true;
    return &resource;
}

void ResourceFile::Remove(Resource* resource) {
    SetHandle(resource, nullptr);
    resource->waiting.reset();
    Unindex(resource);
    auto& type = types[typePlaces[resource->type]];
    std::erase(type.resources, resource);
    if (type.resources.empty()) {
        types.erase(types.begin() + static_cast<ptrdiff_t>(typePlaces[resource->type]));
        typePlaces.clear();
        for (size_t i = 0; i < types.size(); ++i) typePlaces[types[i].code] = i;
    }
    mapChanged = true;
}

void ResourceFile::Rename(Resource* resource, int16_t id, const std::optional<std::string>& name) {
    Unindex(resource);
    if (name != resource->name) mapChanged = true;
    resource->id = id;
    resource->name = name;
    byID.try_emplace(Key(resource->type, id), resource);
    if (name) byName.try_emplace(Key(resource->type, *name), resource);
}

void ResourceFile::SetHandle(Resource* resource, Handle handle) {
    if (resource->handle) byHandle.erase(resource->handle);
    resource->handle = handle;
    if (handle) byHandle[handle] = resource;
}

bool ResourceFile::ReadAt(uint64_t offset, void* buffer, size_t count) const {
    const uint64_t position = base + offset;
    return position <= INT32_MAX && count <= INT32_MAX &&
           MSH_FHLSeek(refNum, static_cast<int32_t>(position), host::FILE_BEGIN) >= 0 &&
           MSH_FHRead(refNum, buffer, static_cast<int32_t>(count)) == static_cast<int32_t>(count);
}

std::optional<int32_t> ResourceFile::StoredSize(const Resource& resource) const {
    if (resource.waiting) return static_cast<int32_t>(resource.waiting->size());
    uint8_t length[4];
    if (!resource.offset || uint64_t{*resource.offset} + 4 > header.dataLength) return {};
    if (!ReadAt(resfile::kDataOffset + *resource.offset, length, sizeof length)) return {};
    const uint32_t size = MSH_GetByteSwapLONG(length);
    return size <= header.dataLength - *resource.offset - 4 ? std::optional(static_cast<int32_t>(size)) : std::nullopt;
}

std::optional<std::vector<uint8_t>> ResourceFile::ReadData(const Resource& resource, OSErr* error) const {
    if (resource.waiting) return resource.waiting;
    const auto size = StoredSize(resource);
    *error = size ? ioErr : mapReadErr;
    if (!size) return {};
    std::vector<uint8_t> data(*size);
    if (!ReadAt(resfile::kDataOffset + *resource.offset + 4, data.data(), data.size())) return {};
    *error = noErr;
    return data;
}

bool ResourceFile::IsChanged() const {
    return mapChanged ||
           std::any_of(storage.begin(), storage.end(), [](const Resource& resource) { return resource.waiting; });
}

OSErr ResourceFile::Save() {
    // A file that nobody may write must not be replaced either.
    if (const OSErr error = ReopenForWriting(refNum)) return error;

    std::vector<Resource*> saved;
    for (const Type& type : types)
        for (Resource* resource : type.resources)
            if (resource->waiting || resource->offset) saved.push_back(resource);

    std::vector<std::vector<uint8_t>> data(saved.size());
    std::vector<resfile::Item> items(saved.size());
    for (size_t i = 0; i < saved.size(); ++i) {
        const Resource& resource = *saved[i];
        OSErr error = noErr;
        auto bytes = ReadData(resource, &error);
        if (!bytes) return error;
        data[i] = std::move(*bytes);
        items[i] = {.type = resource.type,
                    .id = resource.id,
                    .attributes = resource.attributes,
                    .name = resource.name,
                    .data = data[i],
                    .place = resource.offset.value_or(UINT32_MAX)};
    }
    const auto bytes = resfile::Write(items, header, reserved);
    if (!bytes) return mapReadErr;

    if (!host::ReplaceWholeFile(path, {reinterpret_cast<const char*>(bytes->data()), bytes->size()}))
        return FileManagerError(host::GetLastError());
    // The open file is still the old one.
    MSH_FHReOpen(0, refNum);
    MSH_FHReOpen(1, refNum);

    header = *resfile::ReadHeader(*bytes, bytes->size());
    for (size_t i = 0; i < saved.size(); ++i) {
        saved[i]->offset = items[i].offset;
        saved[i]->waiting.reset();
    }
    mapChanged = false;
    return noErr;
}
