#include "macshim/utilities/trap_patches.h"

#include "macshim/session.h"

namespace {

TrapPatch* patches = nullptr;

TrapPatch* Find(uint16_t trap) {
    TrapPatch* patch = patches;
    while (patch && patch->trap != trap) patch = patch->next;
    return patch;
}

}  // namespace

TrapPatch::TrapPatch(uint16_t trap, ProcPtr own) : trap(trap), own(own), current(own), next(patches) {
    patches = this;
}

intptr_t NGetTrapAddress(uint16_t trap, int8_t) {
    if (const TrapPatch* patch = Find(trap)) return reinterpret_cast<intptr_t>(patch->current);
    const bool onlyTells = trap == 0x0060 || trap == 0x008F || trap == 0xA1AD || trap == 0xAB03;
    return onlyTells ? trap : -1;
}

intptr_t GetTrapAddress(uint16_t trap) {
    return NGetTrapAddress(trap, 0);
}
intptr_t GetToolboxTrapAddress(uint16_t trap) {
    return NGetTrapAddress(trap, 0);
}

void NSetTrapAddress(ProcPtr procedure, uint16_t trap, int8_t) {
    TrapPatch* patch = Find(trap);
    if (!patch || procedure == patch->current) return;
    if (patch->current != patch->own) FreeCallback(patch->current);
    patch->current = procedure && procedure != patch->own ? MakeCallback(procedure) : patch->own;
}

void SetTrapAddress(ProcPtr procedure, uint16_t trap) {
    NSetTrapAddress(procedure, trap, 0);
}
