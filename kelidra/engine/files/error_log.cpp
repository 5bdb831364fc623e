#include "kelidra/engine/files/error_log.h"

#include <cstdarg>
#include <cstdio>

#include "kelidra/engine/files/message_boxes.h"
#include "platform/ui.h"

namespace kelidra {
namespace {

constexpr int kEntries = 50;
constexpr size_t kLongestEntry = 255;
constexpr size_t kLongestMessage = 1280;

}  // namespace

int CErrorLog::Report(ErrorType type, const char* format, ...) {
    char message[kLongestMessage];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(message, sizeof message, format, arguments);
    va_end(arguments);
    Store(type, message);

    if (type == ErrorType::Stop) return ShowMessageBox(std::string("Stop Error Raised :\n") + message, host::MB_OK);
    if (type == ErrorType::Severe) {
        ShowMessageBox(std::string("Severe Error Raised :\n") + message, host::MB_OK);
        host::PostQuitMessage(-1);
    }
    return static_cast<int>(type) - static_cast<int>(ErrorType::Stop);
}

// The last free entry is passed over once: the 50th report already pushes out the first.
void CErrorLog::Store(ErrorType type, const std::string& text) {
    if (reports <= kEntries) ++reports;
    if (reports == kEntries || entries.size() == kEntries) entries.pop_front();
    entries.push_back({text.substr(0, kLongestEntry), type});
}

}  // namespace kelidra
