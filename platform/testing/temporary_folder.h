// A folder of its own for a test, gone afterwards.
#pragma once

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include "platform/paths.h"

namespace host {

class TemporaryFolder {
  public:
    TemporaryFolder() {
        std::string name = std::filesystem::temp_directory_path() / "test-XXXXXX";
        host = mkdtemp(name.data());
    }
    ~TemporaryFolder() { std::filesystem::remove_all(host); }
    TemporaryFolder(const TemporaryFolder&) = delete;

    std::string Host(const std::string& name = "") const { return name.empty() ? host : host + "/" + name; }
    std::string Windows(const std::string& name = "") const {
        return WindowsPath(host) + (name.empty() ? "" : "\\" + name);
    }

    // By the host's names, past the layer under test.
    void Write(const std::string& name, const std::string& bytes = "") const {
        std::ofstream(Host(name), std::ios::binary) << bytes;
    }
    std::string Read(const std::string& name) const {
        std::ifstream file(Host(name), std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

  private:
    std::string host;
};

}  // namespace host
