// Keeps the latest messages of the sectioned files, and shows the serious ones.
#pragma once

#include <deque>
#include <string>

namespace kelidra {

enum class ErrorType {
    Severe = 1,  // shown; the program quits with -1
    Stop = 2,    // shown; the program goes on
    Note = 3,    // only kept
};

class CErrorLog {
  public:
    struct Entry {
        std::string text;
        ErrorType type = ErrorType::Note;
    };

    virtual ~CErrorLog() = default;

    // The answer of the box for a stop error, else the type's number less 2.
    [[gnu::format(printf, 3, 4)]] int Report(ErrorType type, const char* format, ...);

    const std::deque<Entry>& Entries() const { return entries; }  // the oldest first

  private:
    void Store(ErrorType type, const std::string& text);

    std::deque<Entry> entries;
    int reports = 0;
};

}  // namespace kelidra
