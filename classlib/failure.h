// Failures of the class library: one exception with a code and a message number, raised by the Fail routines, caught by
// the event loop and by dialogs, and shown to the user once.
#pragma once

#include <cstdint>

#include "macshim/toolbox_types.h"

constexpr int16_t kSilentErr = 1;  // nothing is shown

struct CException {
    int16_t code = 0;
    int32_t message = 0;  // string list in the high half, item in the low half; 0 = the text of the code
};

[[noreturn]] void Failure(int16_t code, int32_t message);
void FailOSErr(OSErr err);
void FailNil(const void* pointer);
void FailResError(const void* resource);

// Shows the exception that is being handled: a CException, no memory, or any other by its text.
void ReportFailure();
void ReportFailure(const CException& failure);

// Undoes a setting at the end of a block, whatever way it is left.
template <typename F>
class AtEnd {
  public:
    explicit AtEnd(F action) : action(action) {}
    ~AtEnd() { action(); }
    AtEnd(const AtEnd&) = delete;

  private:
    F action;
};
