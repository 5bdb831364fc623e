// The names of the program's commands, read from its own headers: a menu row and its handler use the same word.
#pragma once

#include <map>

#include "tools/rezc/source.h"

namespace rezc {

class CommandNames {
  public:
    void ReadHeader(const std::filesystem::path& header);  // takes every "cmdName = 123"
    void Resolve(Line& line) const;                        // puts numbers for the names, in the line's block too

  private:
    std::map<std::string, std::string> numbers;
};

}  // namespace rezc
