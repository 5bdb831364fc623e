#include "kelidra/shell/explorer/scene_objects_loader.h"

#include <optional>

#include "kelidra/avatar/motion/animation_player.h"
#include "kelidra/engine/files/keyed_section.h"
#include "kelidra/shell/app/world.h"
#include "platform/locale.h"

namespace kelidra {
namespace {

constexpr float kDegreesPerRadian = 57.2957763671875f;
constexpr float kUsualKeysPerSecond = 30;
constexpr size_t kLongestObjectName = 15;

struct ObjectAnimation {
    float keysPerSecond = kUsualKeysPerSecond;
    bool loops = false;
};

// What the lines from one "name" to the next say.
struct ObjectLines {
    std::string name, model;
    std::optional<float> scale;
    std::optional<CVector> position, angles;
    std::optional<ObjectAnimation> animation;
    std::string hook, link;
    bool hidden = false, notPickable = false;
};

// Lines before the first "name" go to an object that is never made.
class ObjectList {
  public:
    ObjectLines& Last() { return objects.back(); }
    void Begin(const std::string& name) {
        objects.emplace_back();
        Last().name = Last().model = name;
    }
    bool IsEmpty() const { return objects.size() == 1; }
    std::span<const ObjectLines> Named() const { return std::span(objects).subspan(1); }

  private:
    std::vector<ObjectLines> objects{1};
};

CVector ReadPlainVector(CDPFile& file) {
    CVector vector;
    file.ReadVector(vector);
    return vector;
}

CVector ReadAngles(CDPFile& file) {
    CVector angles = ReadPlainVector(file);
    if (host::EqualIgnoringCase(file.ReadString(), "rad")) angles.Scale(kDegreesPerRadian);
    return angles.Scaled(kUnitsPerDegree);
}

ObjectAnimation ReadAnimation(CDPFile& file) {
    const float speed = file.ReadFloat();
    return {speed > 0 ? speed : kUsualKeysPerSecond, host::EqualIgnoringCase(file.ReadString(), "loop")};
}

void Place(CTransformNode& root, const ObjectLines& lines) {
    if (lines.position) root.position = *lines.position;
    if (lines.angles) root.angles = *lines.angles;
    root.UpdateLocalMatrix();
}

void AnimateStartScreen() {
    if (CWorld* world = CWorld::Current()) world->AnimateStartScreen();
}

void MakeWorldObject(CScene& scene, const ObjectLines& lines) {
    const std::string modelFile = lines.model + ".3DS";
    CSceneObject* object = scene.LoadObject(modelFile);
    if (!object) return;
    if (lines.scale) object->SetScale(*lines.scale);
    Place(object->Root(), lines);
    if (CAnimPlayback* playback = lines.animation ? scene.AddAnimation(object, modelFile) : nullptr) {
        playback->SetLoop(lines.animation->loops);
        playback->SetSpeed(lines.animation->keysPerSecond);
        playback->Start();
    }
    scene.UpdateObjectNodes(object);
    if (lines.hidden) scene.HideObject(object);
}

bool NamesCamera(std::string_view target) {
    return host::EqualIgnoringCase(target, "<camera>");
}

CTransformNode* FindTarget(CScene& scene, const std::string& name) {
    if (name.empty()) return nullptr;
    if (NamesCamera(name)) return &scene.cameras.front();
    CSceneObject* object = scene.FindObject(name);
    return object ? &object->Root() : nullptr;
}

void MakeSectionObject(CScene& scene, const ObjectLines& lines, float scale, ObjectUse use) {
    // Before the object is there: it cannot hang on itself.
    CTransformNode *hook = FindTarget(scene, lines.hook), *link = FindTarget(scene, lines.link);

    CSceneObject* object = scene.LoadObject(lines.model + ".3ds", use == ObjectUse::Scenery);
    if (!object) return;
    if (lines.hidden || use == ObjectUse::GadgetTemplate) scene.HideObject(object);
    object->name = lines.name.substr(0, kLongestObjectName);
    object->SetScale(scale);
    object->notPickable = lines.notPickable;

    CTransformNode& root = object->Root();
    const CVector unhooked = root.position;
    if (hook) root.SetParent(hook);
    if (NamesCamera(lines.hook)) root.position = unhooked;
    Place(root, lines);
    scene.UpdateObjectNodes(object);
    if (link) root.Reparent(link);
}

}  // namespace

void LoadWorldObjects(CDPFile& file, CScene& scene) {
    ObjectList objects;
    ReadKeyedSection(file, "Objects",
                     {{"name", [&] { objects.Begin(file.ReadString()); }},
                      {"scale", [&] { objects.Last().scale = file.ReadFloat(); }},
                      {"pos", [&] { objects.Last().position = ReadPlainVector(file); }},
                      {"rot", [&] { objects.Last().angles = ReadPlainVector(file); }},
                      {"anim", [&] { objects.Last().animation = ReadAnimation(file); }},
                      {"Hidden", [&] { objects.Last().hidden = true; }}});
    for (const ObjectLines& lines : objects.Named()) {
        MakeWorldObject(scene, lines);
        AnimateStartScreen();
    }
    AnimateStartScreen();
}

bool LoadObjectSection(CScene& scene, CDPFile& file, std::string_view section, ObjectUse use) {
    ObjectList objects;
    float masterScale = 1, defaultScale = 1;
    const auto readBeforeObjects = [&](float& scale) {
        if (objects.IsEmpty()) scale = file.ReadFloat();
    };
    const bool found = ReadKeyedSection(file, section,
                                        {{"master scale", [&] { readBeforeObjects(masterScale); }},
                                         {"default scale", [&] { readBeforeObjects(defaultScale); }},
                                         {"name", [&] { objects.Begin(file.ReadString()); }},
                                         {"scale", [&] { objects.Last().scale = file.ReadFloat(); }},
                                         {"pos", [&] { ReadPosition(file, objects.Last().position.emplace()); }},
                                         {"rot", [&] { objects.Last().angles = ReadAngles(file); }},
                                         {"mesh", [&] { objects.Last().model = file.ReadString(); }},
                                         {"nopick", [&] { objects.Last().notPickable = true; }},
                                         {"hook", [&] { objects.Last().hook = file.ReadString(); }},
                                         {"link", [&] { objects.Last().link = file.ReadString(); }},
                                         {"hidden", [&] { objects.Last().hidden = true; }}});
    for (const ObjectLines& lines : objects.Named()) {
        MakeSectionObject(scene, lines, lines.scale.value_or(defaultScale) * masterScale, use);
    }
    return found;
}

bool ReadPosition(CDPFile& file, CVector& position) {
    file.ReadVector(position);
    if (!host::EqualIgnoringCase(file.ReadString(), "cyl")) return true;
    const auto [degrees, radius, height] = position;
    const CAngle angle{TruncateToInt(degrees * float(AngleHalfTurn.units) / 180)};
    position = {CAngle::Cos(angle) * radius, height, CAngle::Sin(angle) * radius};
    return false;
}

}  // namespace kelidra
