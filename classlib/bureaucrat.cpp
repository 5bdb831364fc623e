#include "classlib/bureaucrat.h"

#include "classlib/application.h"

CBureaucrat* gGopher = nullptr;

CBureaucrat::~CBureaucrat() {
    if (gGopher == this) gGopher = gApplication == this ? nullptr : gApplication;
}

void CBureaucrat::DoCommand(int32_t command, intptr_t extra) {
    if (supervisor) supervisor->DoCommand(command, extra);
}

void CBureaucrat::DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) {
    if (supervisor) supervisor->DoKeyDown(character, keyCode, event);
}

void CBureaucrat::DoAutoKey(int16_t character, int16_t keyCode, const EventRecord* event) {
    if (supervisor) supervisor->DoAutoKey(character, keyCode, event);
}

void CBureaucrat::DoKeyUp(int16_t character, int16_t keyCode, const EventRecord* event) {
    if (supervisor) supervisor->DoKeyUp(character, keyCode, event);
}

void CBureaucrat::UpdateMenus() {
    if (supervisor) supervisor->UpdateMenus();
}

bool CBureaucrat::CanUndo() {
    return supervisor && supervisor->CanUndo();
}

void CBureaucrat::NotifyTask(CTask* task) {
    if (supervisor)
        supervisor->NotifyTask(task);
    else
        delete task;
}

void CBureaucrat::BecomeGopher(bool on) {
    if (on) {
        if (gGopher == this) return;
        if (gGopher) gGopher->BecomeGopher(false);
        gGopher = this;
    } else if (gGopher == this) {
        gGopher = gApplication;
    }
}
