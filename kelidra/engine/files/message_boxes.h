// The editor's message boxes. Each of the texts stands on a line of its own:
//
//     ShowWarning({"File Not Found", path});
#pragma once

#include <functional>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

namespace kelidra {

inline constexpr const char* kApplicationTitle = "Kelidra";

using MessageLines = std::initializer_list<std::string_view>;

[[noreturn]] void FatalErrorBox(MessageLines lines);  // ends the program with the exit code -1
void ShowWarning(MessageLines lines);
bool AskYesNo(MessageLines lines);

// A damaged file is complained of by every reader that it passes. While one of these lives the warnings are kept; the
// outermost shows them in one box when it ends.
class GatheredWarnings {
  public:
    GatheredWarnings();
    GatheredWarnings(const GatheredWarnings&) = delete;
    ~GatheredWarnings();

    void Add(MessageLines warning);

  private:
    std::vector<std::string> lines, lastWarning;
};

// The box behind all of these. Style and answer are the host's (MB_..., ID...).
int ShowMessageBox(const std::string& text, unsigned style);

// Puts something else in the place of the host's box, as tests do; an empty function brings it back.
using MessageBoxHandler = std::function<int(const std::string& text, unsigned style)>;
void SetMessageBoxHandler(MessageBoxHandler handler);

}  // namespace kelidra
