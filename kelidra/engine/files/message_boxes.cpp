#include "kelidra/engine/files/message_boxes.h"

#include <cstdlib>

#include "platform/ui.h"

namespace kelidra {
namespace {

MessageBoxHandler gHandler;

std::string Joined(MessageLines lines) {
    std::string text;
    for (std::string_view line : lines) text.append(line).push_back('\n');
    return text;
}

}  // namespace

void FatalErrorBox(MessageLines lines) {
    ShowMessageBox(Joined(lines), host::MB_ICONERROR | host::MB_OK);
    std::exit(-1);
}

void ShowWarning(MessageLines lines) {
    ShowMessageBox(Joined(lines), host::MB_ICONEXCLAMATION | host::MB_OK);
}

bool AskYesNo(MessageLines lines) {
    return ShowMessageBox(Joined(lines), host::MB_ICONQUESTION | host::MB_YESNO) == host::IDYES;
}

int ShowMessageBox(const std::string& text, unsigned style) {
    if (gHandler) return gHandler(text, style);
    return host::MessageBoxA(host::GetActiveWindow(), text.c_str(), kApplicationTitle, style);
}

void SetMessageBoxHandler(MessageBoxHandler handler) {
    gHandler = std::move(handler);
}

}  // namespace kelidra
