// As long as QuickDraw and the user interface are not there: just what a session calls.
#include "macshim/files/paths_and_volumes.h"
#include "macshim/neighbours.h"
#include "macshim/toolboxui/toolboxui.h"
#include "platform/clock.h"

#define STAND_IN __attribute__((weak))

STAND_IN void InitCursorTable() {}
STAND_IN void FreeCursors() {}
STAND_IN void SetLibraryOptions(uint32_t, uint32_t) {}
STAND_IN void QuickDrawShutdown() {}
STAND_IN uint32_t TickCount() {
    return host::GetTickCount() / 16;
}
STAND_IN void ResetEventQueue() {}
STAND_IN void WindowManagerShutdown() {}
STAND_IN void MSH_DosFSpec2MacSFReply(int32_t, int32_t, int32_t, int32_t, int32_t, const char* path, SFReply* reply) {
    *reply = {.good = !NameIn(path).empty()};
    reply->vRefNum = MSH_CurDirvRefNum(std::string(DirectoryIn(path)).c_str());
    CopyName(NameIn(path), reply->fName);
}

namespace host {
STAND_IN int GetSystemMetrics(int) {
    return 20;
}
}  // namespace host
