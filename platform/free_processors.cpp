#include "platform/free_processors.h"

#include <fcntl.h>
#include <unistd.h>

#include "platform/basics.h"

namespace host {

int FreeProcessorCount() {
    static const int loads = open("/proc/loadavg", O_RDONLY | O_CLOEXEC);
    char text[64] = {};
    int running = 1;  // of all threads of the machine
    if (pread(loads, text, sizeof text - 1, 0) > 0) sscanf(text, "%*s %*s %*s %d", &running);
    return std::clamp(ProcessorCount() - running + 1, 1, ProcessorCount());
}

}  // namespace host
