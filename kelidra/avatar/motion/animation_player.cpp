#include "kelidra/avatar/motion/animation_player.h"

#include <algorithm>
#include <utility>

#include "kelidra/engine/files/file_paths.h"
#include "kelidra/engine/mesh/import_3ds.h"
#include "kelidra/engine/scene/scene.h"
#include "platform/locale.h"

namespace kelidra {

int CAnimPlayer::NewGeneration() {
    static uint32_t generation = 0;
    return static_cast<int>(++generation % 0x8000 << 16);
}

void CAnimPlayer::Init(int animationCapacity, int playbackCount, CScene* newScene) {
    scene = newScene;
    if (animations.empty()) animations.resize(animationCapacity);
    if (playbacks.empty()) playbacks.resize(playbackCount);
    int id = NewGeneration();
    for (CAnimPlayback& playback : playbacks) {
        playback = {};
        playback.player = this;
        playback.scene = scene;
        playback.id = id++;
    }
}

AnimationPtr* CAnimPlayer::EmptyPlace() {
    const auto found = std::ranges::find(animations, nullptr, &AnimationPtr::get);
    return found == animations.end() ? nullptr : &*found;
}

CAnimPlayback* CAnimPlayer::FreePlayback() {
    const auto found = std::ranges::find_if(playbacks, [](const CAnimPlayback& each) { return !each.animation; });
    return found == playbacks.end() ? nullptr : &*found;
}

CAnimPlayback* CAnimPlayer::Add(CSceneObject* object, const std::string& path) {
    const std::string extension = GetFileExtension(path);
    if (host::EqualIgnoringCase(extension, "3DS")) return Attach(object, LoadAnimation3DS(object, path));

    CAnimPlayback* playback = FreePlayback();
    AnimationPtr* place = EmptyPlace();
    if (!host::EqualIgnoringCase(extension, "GSQ") || !playback || !place) return nullptr;
    playback->object = object;
    playback->ReadGestureFile(path);
    *place = playback->animation;
    if (*place) return playback;
    playback->object = nullptr;
    return nullptr;
}

AnimationPtr CAnimPlayer::LoadAnimation3DS(CSceneObject* object, const std::string& path) {
    const std::string name = GetFileName(path);
    for (const AnimationPtr& known : animations)
        if (known && host::EqualIgnoringCase(known->name, name)) return known;

    AnimationPtr* place = EmptyPlace();
    if (!place || !object) return nullptr;
    *place = ImportAnimation3DS(path, object->mesh.get());
    if (*place) (*place)->name = name;
    return *place;
}

CAnimPlayback* CAnimPlayer::Attach(CSceneObject* object, AnimationPtr animation) {
    if (!animation) return nullptr;
    for (CAnimPlayback& bound : playbacks)
        if (bound.object == object && bound.animation == animation) return &bound;

    CAnimPlayback* playback = FreePlayback();
    if (!playback) return nullptr;
    playback->object = object;
    playback->Bind(std::move(animation));
    playback->loop = true;
    return playback;
}

void CAnimPlayer::Step() {
    StepTo(scene->clock);
}

int CAnimPlayer::StepTo(uint32_t now) {
    for (CAnimPlayback& playback : playbacks) playback.Advance(now);
    return static_cast<int>(playbacks.size());
}

void CAnimPlayer::StopAll() {
    for (CAnimPlayback& playback : playbacks) playback.Stop();
}

bool CAnimPlayer::IsAnyPlaying() const {
    return std::ranges::any_of(playbacks, &CAnimPlayback::playing);
}

void CAnimPlayer::ClearPlayer(int index) {
    if (index < 0 || index >= std::ssize(playbacks)) return;
    CAnimPlayback& playback = playbacks[index];
    playback.Stop();
    playback.notifyTarget = nullptr;
    const AnimationPtr animation = std::exchange(playback.animation, nullptr);
    if (std::ranges::find(playbacks, animation, &CAnimPlayback::animation) == playbacks.end()) FreeAnimation(animation);
}

void CAnimPlayer::Remove(CAnimPlayback* playback) {
    for (int i = 0; i < std::ssize(playbacks); ++i)
        if (&playbacks[i] == playback) ClearPlayer(i);
}

void CAnimPlayer::RemoveObject(const CSceneObject* object) {
    for (int i = 0; i < std::ssize(playbacks); ++i)
        if (playbacks[i].object == object) ClearPlayer(i);
}

void CAnimPlayer::ReplaceAnimation(AnimationPtr old, AnimationPtr replacement) {
    std::ranges::replace(animations, old, AnimationPtr());
    if (AnimationPtr* place = EmptyPlace(); place && std::ranges::count(animations, replacement) == 0)
        *place = replacement;
    for (CAnimPlayback& playback : playbacks)
        if (old && playback.animation == old) playback.animation = replacement;
}

bool CAnimPlayer::FreeAnimation(AnimationPtr animation) {
    if (!animation) return false;
    bool found = std::ranges::count(animations, animation) > 0;
    std::ranges::replace(animations, animation, AnimationPtr());
    for (CAnimPlayback& playback : playbacks) {
        if (playback.animation != animation) continue;
        playback.Stop();
        playback.animation = nullptr;
        found = true;
    }
    return found;
}

void CAnimPlayer::Clear() {
    for (CAnimPlayback& playback : playbacks) playback.notifyTarget = nullptr;
    FreeAll();
}

void CAnimPlayer::FreeAll() {
    StopAll();
    for (CAnimPlayback& playback : playbacks) playback.animation = nullptr;
    std::ranges::fill(animations, nullptr);
}

}  // namespace kelidra
