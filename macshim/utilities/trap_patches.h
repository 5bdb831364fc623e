// Toolbox calls that a program may replace while it runs. The manager that owns such a call keeps its own procedure
// here and lets the exported call run through it:
//
//     void OwnSetOrigin(int16_t h, int16_t v);
//     ReplaceableCall setOrigin(0xA878, OwnSetOrigin);
//     void SetOrigin(int16_t h, int16_t v) { setOrigin(h, v); }
#pragma once

#include "macshim/toolbox_types.h"

struct TrapPatch {
    uint16_t trap;
    ProcPtr own, current;
    TrapPatch* next;  // all of the library

    TrapPatch(uint16_t trap, ProcPtr own);
};

template <typename Result, typename... Arguments>
class ReplaceableCall {
  public:
    using Procedure = Result (*)(Arguments...);
    ReplaceableCall(uint16_t trap, Procedure own) : patch(trap, reinterpret_cast<ProcPtr>(own)) {}
    Result operator()(Arguments... arguments) const { return reinterpret_cast<Procedure>(patch.current)(arguments...); }

  private:
    TrapPatch patch;
};

// The procedure that runs now; the number itself for the four traps that only tell whether a feature is there; -1 for a
// call that cannot be replaced.
intptr_t NGetTrapAddress(uint16_t trap, int8_t kind);
intptr_t GetTrapAddress(uint16_t trap);
intptr_t GetToolboxTrapAddress(uint16_t trap);
void NSetTrapAddress(ProcPtr procedure, uint16_t trap, int8_t kind);
void SetTrapAddress(ProcPtr procedure, uint16_t trap);
