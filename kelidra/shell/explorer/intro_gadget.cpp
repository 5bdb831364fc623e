#include "kelidra/shell/explorer/intro_gadget.h"

#include <algorithm>

#include "kelidra/avatar/avatar_maker.h"
#include "kelidra/engine/files/keyed_section.h"
#include "kelidra/shell/app/world.h"
#include "kelidra/shell/explorer/explorer_gadget.h"
#include "kelidra/shell/explorer/scene_objects_loader.h"
#include "kelidra/shell/gadgets/pointer_gadget.h"
#include "platform/ui.h"

namespace kelidra {
namespace {

constexpr size_t kMostGroups = 8, kMostChoices = 8;

}  // namespace

void CIntroGadget::RadioGroup::Select(int index) {
    current = index;
    if (index < 0) return;
    for (int each = 0; each < std::ssize(choices); ++each) {
        if (choices[each].plain) choices[each].plain->hidden = each == current;
        if (choices[each].lit) choices[each].lit->hidden = each != current;
    }
}

int CIntroGadget::RadioGroup::IndexOf(const CTransformNode* part) const {
    const auto found = std::ranges::find(choices, part, &Choice::plain);
    return found == choices.end() ? -1 : int(found - choices.begin());
}

std::string CIntroGadget::RadioGroup::CurrentFile(int mode) const {
    if (current < 0 || current >= std::ssize(choices)) return {};
    const std::vector<std::string>& files = choices[current].files;
    return mode >= 0 && mode < std::ssize(files) ? files[mode] : "";
}

CIntroGadget* CreateIntroGadget(CGadgetManager& manager, CScene& scene, CDPFile& sceneFile) {
    auto intro = std::make_unique<CIntroGadget>(&manager, scene);
    return intro->ReadSections(sceneFile) ? intro.release() : nullptr;
}

bool CIntroGadget::ReadSections(CDPFile& sceneFile) {
    if (!LoadObjectSection(scene, sceneFile, "Intro-Objects")) return false;
    objectA = scene.FindObject("Intro-A");
    objectB = scene.FindObject("Intro-B");
    scene.HideObject(objectA);
    scene.HideObject(objectB);
    return objectA && objectB && ReadModes(sceneFile) && ReadGroups(sceneFile);
}

bool CIntroGadget::ReadModes(CDPFile& file) {
    return ReadKeyedSection(file, "Intro-modes", {{"radio", [&] { modes.initial = std::max(file.ReadInt(), 0) - 1; }}},
                            [&](const std::string& partName) { ReadChoice(file, partName, 1, modes); });
}

bool CIntroGadget::ReadGroups(CDPFile& file) {
    bool hasRadioLine = false;
    const auto beginGroup = [&] {
        // Choices before the first of these lines belong to its group.
        if (std::exchange(hasRadioLine, true) || groups.empty()) groups.emplace_back();
        groups.back().initial = std::max(file.ReadInt(), 0) - 1;
    };
    const auto readChoice = [&](const std::string& partName) {
        if (groups.empty()) groups.emplace_back();
        ReadChoice(file, partName, modes.choices.size(), groups.back());
    };
    const auto readDismiss = [&] { dismissPart = objectA->FindNode(file.ReadString()); };
    const bool found =
        ReadKeyedSection(file, "Intro-groups", {{"radio", beginGroup}, {"dismiss", readDismiss}}, readChoice);
    groups.resize(std::min(groups.size(), kMostGroups));
    return found;
}

void CIntroGadget::ReadChoice(CDPFile& file, const std::string& partName, size_t fileCount, RadioGroup& group) {
    if (group.choices.size() == kMostChoices) return;
    Choice choice{objectA->FindNode(partName), objectB->FindNode(partName), {}};
    while (choice.files.size() < fileCount) choice.files.push_back(file.ReadString());
    group.choices.push_back(std::move(choice));
}

void CIntroGadget::Start() {
    manager->Broadcast(kEventIntroStarted, nullptr, nullptr, true);
    pointer = manager->Find<CPointerGadget>();
    if (CGadget* explorer = manager->FindGadget(CExplorerGadget::kName)) explorer->Deactivate();
    manager->PushFocus(this);

    modes.Select(modes.initial);
    for (RadioGroup& group : groups) group.Select(group.initial);
    scene.ShowObject(objectA);
    scene.ShowObject(objectB);
    LoadSelection();
    Activate();
}

int CIntroGadget::Frame(uint32_t) {
    if (!pointer || !pointer->Pressed(MouseButton::Left) || pointer->pressPick.object.get() != objectA.get()) return 0;
    const CTransformNode* part = &objectA->nodes[pointer->pressPick.part];
    part == dismissPart || &objectA->Root() == dismissPart ? End() : Press(part);
    return 0;
}

void CIntroGadget::Press(const CTransformNode* part) {
    const WorldWait wait;
    if (const int mode = modes.IndexOf(part); mode >= 0) {
        modes.Select(mode);
        return LoadSelection();
    }
    for (RadioGroup& group : groups) {
        const int choice = group.IndexOf(part);
        if (choice < 0) continue;
        group.Select(choice);
        return LoadFile(group.CurrentFile(modes.current));
    }
}

void CIntroGadget::LoadSelection() {
    LoadFile(modes.CurrentFile(0));
    for (auto group = groups.rbegin(); group != groups.rend(); ++group) LoadFile(group->CurrentFile(modes.current));
}

void CIntroGadget::LoadFile(const std::string& fileName) {
    auto* maker = manager->Find<CAvatarMakerGadget>();
    if (maker && !fileName.empty()) maker->LoadByExtension(scene.dataFolder + fileName);
}

void CIntroGadget::KeyUp(int key, int, int) {
    if (key == host::VK_RETURN) End();
}

void CIntroGadget::End() {
    scene.HideObject(objectA);
    scene.HideObject(objectB);
    Deactivate();
    if (CGadget* explorer = manager->FindGadget(CExplorerGadget::kName)) explorer->Activate();
    manager->Broadcast(kEventIntroEnded, nullptr, nullptr, true);
    manager->RemoveFocus(this);
}

}  // namespace kelidra
