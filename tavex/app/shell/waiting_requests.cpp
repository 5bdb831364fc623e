#include "tavex/app/shell/waiting_requests.h"

#include "macshim/toolbox.h"
#include "tavex/app/shell/tui_app.h"

namespace {

std::vector<SFReply> files;
bool isQuitWanted = false;

// An event that means nothing ends its sleep.
void WakeEventLoop() {
    constexpr int16_t kOwnEvent = 12;
    PostMacEvent(kOwnEvent, 0);
}

}  // namespace

void RequestOpening(const SFReply& file) {
    files.push_back(file);
    WakeEventLoop();
}

void RequestQuitting() {
    isQuitWanted = true;
    WakeEventLoop();
}

void ForgetQuitRequest() {
    isQuitWanted = false;
}

bool AreRequestsWaiting() {
    return isQuitWanted || !files.empty();
}

void ServeWaitingRequests() {
    for (SFReply& file : std::exchange(files, {})) OpenDroppedFile(file);
    if (isQuitWanted) gTavex->DoCommand(cmdQuit);
}
