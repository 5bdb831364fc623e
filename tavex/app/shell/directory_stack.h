// The current folder of the host's file calls: moved for a piece of work, and back.
#pragma once

#include <string>
#include <string_view>
#include <vector>

class CDirectoryStack {
  public:
    void Push(std::string_view path = {});  // without a path the current folder
    void Pop();                             // makes the last one the current folder
    void Clear() { folders.clear(); }

  private:
    std::vector<std::string> folders;
};

// Makes the program's folder the current one, or one below it that a colon path names. False: there is none.
bool GetProgramFolderPath(std::string_view colonPath = {});
