#include "macshim/toolbox_globals.h"

#include <cstddef>
#include <cstring>

namespace {

constexpr size_t kFirstSlot = offsetof(ToolboxGlobalsTable, SFSaveDisk);
constexpr size_t kSlots = (sizeof(ToolboxGlobalsTable) - kFirstSlot) / sizeof(void*);
constexpr size_t kLargestVariable = 128;

}  // namespace

void UseOwnVariables(ToolboxGlobalsTable& table) {
    alignas(16) static char variables[kSlots][kLargestVariable];
    char* slot = reinterpret_cast<char*>(&table) + kFirstSlot;
    for (size_t i = 0; i < kSlots; ++i, slot += sizeof(void*)) {
        void* variable;
        memcpy(&variable, slot, sizeof variable);
        if (variable) continue;
        variable = variables[i];
        memcpy(slot, &variable, sizeof variable);
    }
}

ToolboxGlobalsTable toolboxGlobals = [] {
    ToolboxGlobalsTable table;
    UseOwnVariables(table);
    return table;
}();
