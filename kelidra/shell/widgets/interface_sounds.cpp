#include "kelidra/shell/widgets/interface_sounds.h"

#include <vector>

#include "platform/locale.h"
#include "platform/sound.h"

namespace kelidra {
namespace {

constexpr int kMostSounds = 40;

std::vector<std::string> gSoundFiles;

}  // namespace

int RegisterSound(const std::string& path) {
    const int count = static_cast<int>(gSoundFiles.size());
    for (int index = 0; index < count; ++index) {
        if (host::EqualIgnoringCase(gSoundFiles[index], path)) return index;
    }
    if (count == kMostSounds) return kNoSound;
    gSoundFiles.push_back(path);
    return count;
}

bool PlayInterfaceSound(int index) {
    if (!gInterfaceSoundsEnabled || index < 0 || index >= std::ssize(gSoundFiles)) return false;
    host::PlaySoundA(nullptr, nullptr, host::SND_PURGE);
    return host::PlaySoundA(gSoundFiles[index].c_str(), nullptr,
                            host::SND_FILENAME | host::SND_ASYNC | host::SND_NODEFAULT);
}

}  // namespace kelidra
