// One open resource file: what its map lists, the handles its resources have, and what has changed. Changed data waits
// in memory; the file is always written as a whole, beside the old one, and then takes its place.
#pragma once

#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "macshim/memory/byte_order.h"
#include "macshim/resources/resfile_format.h"

class ResourceFile {
  public:
    struct Resource {
        ResType type = 0;
        int16_t id = 0;
        uint8_t attributes = 0;
        std::optional<std::string> name;
        std::optional<uint32_t> offset;               // of its data in the file
        std::optional<std::vector<uint8_t>> waiting;  // newer data in file order, not in the file yet
        Handle handle = nullptr;
    };
    struct Type {
        ResType code = 0;
        std::vector<Resource*> resources;
    };

    // Reads the map of an open file. Null and the error when it is damaged.
    static std::unique_ptr<ResourceFile> Open(int16_t refNum, uint32_t base, OSErr* error);

    const std::vector<Type>& Types() const { return types; }
    const Type* FindType(ResType type) const;
    Resource* Find(ResType type, int16_t id) const;
    Resource* Find(ResType type, const std::string& name) const;
    Resource* Find(Handle handle) const;

    Resource* Add(ResType type, int16_t id, const std::optional<std::string>& name);
    void Remove(Resource* resource);
    void Rename(Resource* resource, int16_t id, const std::optional<std::string>& name);
    void SetHandle(Resource* resource, Handle handle);

    // The data in file order; nothing and the error when the file is damaged there.
    std::optional<std::vector<uint8_t>> ReadData(const Resource& resource, OSErr* error) const;
    std::optional<int32_t> StoredSize(const Resource& resource) const;

    // Whether there is anything to write.
    bool IsChanged() const;
    OSErr Save();

    std::string path;
    int16_t refNum = -1;
    bool readOnly = false, shared = false;  // shared = one of two in a file that belongs to somebody else
    bool mapChanged = false;
    uint16_t attributes = 0;
    SwapResourceProc swap = nullptr;

  private:
    static uint64_t Key(ResType type, int16_t id) { return uint64_t{type} << 16 | static_cast<uint16_t>(id); }
    static std::string Key(ResType type, const std::string& name);
    void Index(Resource* resource);
    void Unindex(Resource* resource);
    bool ReadAt(uint64_t offset, void* buffer, size_t count) const;

    uint32_t base = 0;
    resfile::Header header;
    std::array<uint8_t, 8> reserved = {};
    std::deque<Resource> storage;  // removed ones stay until the file is closed
    std::vector<Type> types;
    std::unordered_map<ResType, size_t> typePlaces;
    // The first of those that share a number or a name.
    std::unordered_map<uint64_t, Resource*> byID;
    std::unordered_map<std::string, Resource*> byName;
    std::unordered_map<Handle, Resource*> byHandle;
};
