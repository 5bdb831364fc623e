// The names in a host folder as Windows programs see them: sorted without regard to case, found without regard to case.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace host {

class FolderNames {
  public:
    struct Name {
        std::string host, windows;
    };

    // The listing is kept until the folder changes, so that a walk by index or a search for missing files does not read
    // the folder each time. Null when there is no such folder; errno tells why.
    static std::shared_ptr<const FolderNames> Of(const std::string& hostFolder);

    const std::vector<Name>& Sorted() const { return names; }
    const std::string* FindIgnoringCase(std::string_view windowsName) const;  // the host's name of the first match

  private:
    std::vector<Name> names;
    std::unordered_map<std::string, size_t> byLowerCase;
};

}  // namespace host
