#include "macshim/utilities/unsupported_managers.h"

namespace {
int16_t soundLevel = 0;
}

void SetSoundVol(int16_t level) {
    soundLevel = level;
}
void GetSoundVol(int16_t* level) {
    *level = soundLevel;
}
