#include "platform/folder_names.h"

#include <dirent.h>
#include <sys/stat.h>

#include <list>
#include <mutex>

#include "platform/host_names.h"
#include "platform/locale.h"

namespace host {

namespace {

// Which state of a folder a listing shows.
struct FolderStamp {
    dev_t device = 0;
    ino_t inode = 0;
    int64_t changed = 0;  // nanoseconds
    bool operator==(const FolderStamp&) const = default;
};

struct KeptListing {
    std::string folder;
    FolderStamp stamp;
    std::shared_ptr<const FolderNames> names;
};

constexpr size_t kKeptListings = 16;
// The host stamps changes with the time of its last clock tick. A folder changed this recently may change again without
// a new stamp, so its listing is not kept.
constexpr int64_t kStampGrain = 20'000'000;

std::mutex lock;
std::list<KeptListing> kept;

int64_t Nanoseconds(const timespec& time) {
    return time.tv_sec * 1'000'000'000 + time.tv_nsec;
}

}  // namespace

std::shared_ptr<const FolderNames> FolderNames::Of(const std::string& hostFolder) {
    struct stat info;
    if (stat(hostFolder.c_str(), &info) != 0) return nullptr;
    const FolderStamp stamp = {info.st_dev, info.st_ino, Nanoseconds(info.st_mtim)};

    std::lock_guard guard(lock);
    const auto known =
        std::find_if(kept.begin(), kept.end(), [&](const auto& listing) { return listing.folder == hostFolder; });
    if (known != kept.end()) {
        if (known->stamp == stamp) {
            kept.splice(kept.begin(), kept, known);
            return known->names;
        }
        kept.erase(known);
    }

    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    std::unique_ptr<DIR, int (*)(DIR*)> folder(opendir(hostFolder.c_str()), closedir);
    if (!folder) return nullptr;

    auto listing = std::make_shared<FolderNames>();
    while (const dirent* entry = readdir(folder.get())) {
        const std::string_view name = entry->d_name;
        if (name == "." || name == "..") continue;
        listing->names.push_back({std::string(name), WindowsName(name)});
    }
    std::sort(listing->names.begin(), listing->names.end(), [](const Name& a, const Name& b) {
        const int order = CompareIgnoringCase(a.windows, b.windows);
        return order ? order < 0 : a.host < b.host;
    });
    for (size_t i = 0; i < listing->names.size(); ++i)
        listing->byLowerCase.try_emplace(LowerCase(listing->names[i].windows), i);

    if (Nanoseconds(now) - stamp.changed > kStampGrain) {
        kept.push_front({hostFolder, stamp, listing});
        if (kept.size() > kKeptListings) kept.pop_back();
    }
    return listing;
}

const std::string* FolderNames::FindIgnoringCase(std::string_view windowsName) const {
    const auto found = byLowerCase.find(LowerCase(windowsName));
    return found == byLowerCase.end() ? nullptr : &names[found->second].host;
}

}  // namespace host
