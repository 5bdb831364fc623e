#include "platform/moved_files.h"

#include <algorithm>

#include "platform/files.h"

namespace host {

std::string FindMovedFile(std::string_view path, const std::vector<std::string>& folders) {
    while (!path.empty()) {
        for (const std::string& folder : folders) {
            const std::string place = folder + std::string(path);
            if (!folder.empty() && FileExists(place.c_str())) return place;
        }
        path.remove_prefix(std::min(path.find('\\'), path.size() - 1) + 1);
    }
    return {};
}

}  // namespace host
