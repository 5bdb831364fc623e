#include "kelidra/engine/files/message_boxes.h"

#include <algorithm>
#include <cstdlib>

#include "kelidra/engine/files/file_paths.h"
#include "platform/paths.h"
#include "platform/ui.h"

namespace kelidra {
namespace {

constexpr size_t kMostGatheredLines = 16;

MessageBoxHandler gHandler;
GatheredWarnings* gGathering = nullptr;

// The user knows the files by their place in the program's folder, and with the host's slashes.
std::string WithShortPaths(std::string text) {
    const std::string folder = GetFileFolder(host::ProgramPath());
    for (size_t at; !folder.empty() && (at = text.find(folder)) != text.npos;) text.erase(at, folder.size());
    std::ranges::replace(text, '\\', '/');
    return text;
}

std::string Joined(const auto& lines) {
    std::string text;
    for (std::string_view line : lines) {
        if (!line.empty()) text.append(line).push_back('\n');
    }
    return text;
}

}  // namespace

void FatalErrorBox(MessageLines lines) {
    ShowMessageBox(Joined(lines), host::MB_ICONERROR | host::MB_OK);
    std::exit(-1);
}

void ShowWarning(MessageLines lines) {
    if (gGathering) return gGathering->Add(lines);
    ShowMessageBox(Joined(lines), host::MB_ICONEXCLAMATION | host::MB_OK);
}

bool AskYesNo(MessageLines lines) {
    return ShowMessageBox(Joined(lines), host::MB_ICONQUESTION | host::MB_YESNO) == host::IDYES;
}

GatheredWarnings::GatheredWarnings() {
    if (!gGathering) gGathering = this;
}

GatheredWarnings::~GatheredWarnings() {
    if (gGathering != this) return;
    gGathering = nullptr;
    if (lines.size() > kMostGatheredLines) {
        lines.resize(kMostGatheredLines);
        lines.back() = "...";
    }
    if (!lines.empty()) ShowMessageBox(Joined(lines), host::MB_ICONEXCLAMATION | host::MB_OK);
}

void GatheredWarnings::Add(MessageLines warning) {
    for (const std::string_view line : warning) {
        if (!std::ranges::count(lastWarning, line)) lines.emplace_back(line);
    }
    lastWarning.assign(warning.begin(), warning.end());
}

int ShowMessageBox(const std::string& text, unsigned style) {
    if (gHandler) return gHandler(text, style);
    return host::MessageBoxA(host::GetActiveWindow(), WithShortPaths(text).c_str(), kApplicationTitle, style);
}

void SetMessageBoxHandler(MessageBoxHandler handler) {
    gHandler = std::move(handler);
}

}  // namespace kelidra
