// The folder that is being filled. Only the files that are written are touched, and only when they change.
#pragma once

#include "tools/mkavatars/kit/model.h"

// Names are those that the editor's files use, with \ between folders. Failures throw std::runtime_error.
class DataFolder {
  public:
    explicit DataFolder(std::filesystem::path root) : root(std::move(root)) {}

    void MakeFolder(const std::string& name) const;
    void WriteBytes(const std::string& name, const std::string& bytes) const;
    void WriteText(const std::string& name, const std::string& lines) const;  // LF becomes CR LF
    void Write(const std::string& name, const Picture& picture) const { WriteBytes(name, TgaOf(picture)); }
    void Write(const std::string& name, const Model& model) const { WriteBytes(name, FileOf(model)); }

  private:
    std::filesystem::path PathOf(std::string name) const;

    std::filesystem::path root;
};
