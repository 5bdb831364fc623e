// While it lives, message boxes are collected instead of shown.
#pragma once

#include <string>
#include <vector>

#include "kelidra/engine/files/message_boxes.h"
#include "platform/ui.h"

namespace kelidra {

struct CaughtMessages {
    CaughtMessages() {
        SetMessageBoxHandler([this](const std::string& text, unsigned) {
            texts.push_back(text);
            return answer;
        });
    }
    ~CaughtMessages() { SetMessageBoxHandler({}); }
    CaughtMessages(const CaughtMessages&) = delete;

    std::vector<std::string> texts;
    int answer = host::IDOK;
};

}  // namespace kelidra
