#include "classlib/director.h"

#include "classlib/application.h"
#include "classlib/commands.h"
#include "classlib/text.h"
#include "macshim/toolboxui/toolboxui.h"

CDirectorOwner::~CDirectorOwner() {
    DeleteDirectors();
}

void CDirectorOwner::DeleteDirectors() {
    while (!directors.empty()) {
        CDirector* last = directors.back();
        directors.pop_back();
        delete last;
    }
}

void CDirectorOwner::AddDirector(CDirector* director) {
    directors.push_back(director);
}

void CDirectorOwner::RemoveDirector(CDirector* director) {
    std::erase(directors, director);
}

void CDirectorOwner::SuspendDirectors() {
    for (CDirector* director : std::vector(directors)) {
        director->Suspend();
        director->SuspendDirectors();
    }
}

void CDirectorOwner::ResumeDirectors() {
    for (CDirector* director : std::vector(directors)) {
        director->Resume();
        director->ResumeDirectors();
    }
}

CDirector::~CDirector() {
    ReattachDirector(nullptr);
    DeleteDirectors();
    if (window) {
        window->TakeApart();
        if (gApplication)
            gApplication->FreeLater(std::move(window));
        else
            window.reset();
    }
    if (gApplication && lastTask && gApplication->LastTask() == lastTask) gApplication->SetLastTask(nullptr);
}

void CDirector::Init(CDirectorOwner* chief) {
    ReattachDirector(chief);
}

void CDirector::ReattachDirector(CDirectorOwner* newSupervisor) {
    if (owner) owner->RemoveDirector(this);
    owner = newSupervisor;
    supervisor = newSupervisor;
    if (owner) owner->AddDirector(this);
}

void CDirector::Activate() {
    active = true;
    CBureaucrat* receiver = firstReceiver ? firstReceiver : this;
    receiver->BecomeGopher(true);
}

void CDirector::Deactivate() {
    active = false;
}

void CDirector::Suspend() {
    hilited = window && window->IsHilited();
    if (hilited) window->Deactivate();
}

void CDirector::Resume() {
    if (hilited && window) window->Activate();
}

void CDirector::CloseWindow(CWindow*) {
    Close(false);
}

bool CDirector::Close(bool) {
    delete this;
    return true;
}

void CDirector::DoCommand(int32_t command, intptr_t extra) {
    if (command == cmdClose) {
        Close(false);
        return;
    }
    CDirectorOwner::DoCommand(command, extra);
}

// Tab goes on to what else takes keys, but elsewhere than in fields and controls it means something else.
void CDirector::DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) {
    constexpr int16_t kTab = 9;
    const bool isAtControl = dynamic_cast<CEditText*>(gGopher) || dynamic_cast<CControl*>(gGopher);
    if (character != kTab || !window || !(window->IsModal() || isAtControl))
        return CDirectorOwner::DoKeyDown(character, keyCode, event);
    window->TakeKeyboard(window->NextTabStop(gGopher, event && event->modifiers & shiftKey));
}

void CDirector::UpdateMenus() {
    CDirectorOwner::UpdateMenus();
    if (window && window->HasCloseBox()) gBartender->Enable(cmdClose);
}

void CDirector::NotifyTask(CTask* task) {
    lastTask = task;
    CDirectorOwner::NotifyTask(task);
}

void CFloatDirector::OpenAt(Point corner) {
    window->Move(corner.h, corner.v);
    gDesktop->KeepOnScreen(window.get());
    window->Show();
    BringToFront(window->MacWindow());
}

void CFloatDirector::OpenFirst(Point kept, Point unplaced) {
    if (kept != unplaced) return OpenAt(kept);
    gDecorator->PlaceNewWindow(window.get());
    const Rect place = window->GetBounds();
    OpenAt({place.top, place.left});
}

void CFloatDirector::CloseWindow(CWindow* closing) {
    auto* chief = dynamic_cast<CDirector*>(supervisor);
    if (!chief || !chief->ChildWindowClosing(closing)) closing->Hide();
}

bool CFloatDirector::Close(bool) {
    if (window) CloseWindow(window.get());
    return true;
}
