#include "tavex/scene/figure/figure.h"

#include "platform/trimmed.h"
#include "tavex/base/random_numbers.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/scene/actor/prop.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/object_factory.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr size_t kLongestName = 31;

// A material that nobody has given a look yet gets one by chance, so that the parts of a mesh can be told apart.
MaterialRecord* NewRandomMaterial(const char* name) {
    auto* record = new MaterialRecord;
    host::Trimmed(name).copy(record->name, sizeof record->name - 1);
    for (int i = 0; i < 3; ++i) record->KdColor[i] = float(RandomRange(0, 1));
    for (int i = 0; i < 3; ++i) record->KsColor[i] = float(RandomRange(0, 0.2));
    return record;
}

void AppendMaterial(MaterialRecord** first, MaterialRecord* record) {
    while (*first) first = &(*first)->next;
    *first = record;
}

// Files keep the names of meshes without the blanks around them.
MaterialRecord* FindInChain(MaterialRecord* record, std::string_view name) {
    name = host::Trimmed(name);
    while (record && record->name != name) record = record->next;
    return record;
}

}  // namespace

void FreeMaterialChain(MaterialRecord*& first) {
    while (MaterialRecord* record = first) {
        first = record->next;
        delete record;
    }
}

bool FindMaterialInChains(MaterialRecord* materials, MaterialRecord* presets, std::string_view name,
                          MaterialRecord** material, MaterialRecord** preset) {
    *material = FindInChain(materials, name);
    *preset = FindInChain(presets, name);
    return *material && *preset;
}

void AddMaterialToChains(MaterialRecord** materials, MaterialRecord** presets, GeomMaterial* entry) {
    entry->material = NewRandomMaterial(entry->name);
    entry->presetMaterial = NewRandomMaterial(entry->name);
    AppendMaterial(materials, entry->material);
    AppendMaterial(presets, entry->presetMaterial);
}

figure::figure(CUniverse* scene, CSceneListener* listener) {
    typeCode = kFigureType;
    this->scene = scene;
    this->listener = listener;
}

void figure::Init(std::string_view name) {
    SetName(name);
    SetInternalName(name);
    BuildCanonBox();
    BuildCanonScale();
    baseProp.reset(NewObject<prop>(kPropType, scene, nullptr));
    baseProp->Reset();
    baseProp->SetParent(nullptr);
}

figure::~figure() {
    while (actor* part = actors.GetFirst()) {
        actors.RemoveAt(1);
        delete part;
    }
    if (scene) scene->FigureDied(this);
    FreeMaterialChain(materials);
    FreeMaterialChain(presetMaterials);
}

int32_t figure::NotifyOwner(int32_t code, int32_t) {
    return listener ? listener->OnFigure(this, code) : 0;
}

void figure::SetName(std::string_view name, bool showMessage) {
    displayName = name.substr(0, kLongestName);
    if (!scene) return;
    scene->MakeFigureNameUnique(this, showMessage);
    scene->sceneFlags |= kNamesChanged;
}

void figure::SetInternalName(std::string_view name, bool showMessage) {
    internalName = name.substr(0, kLongestName);
    if (scene) scene->MakeFigureNameUnique(this, showMessage);
}

// ---- Members ----

void figure::AddActor(actor* part) {
    part->figure = this;
    if (!actors.Contains(part)) actors.Append(part);
    if (!part->HasFlag(kActorCustomMaterial)) MergeActorMaterials(part);
    if (scene) scene->sceneFlags |= kActorAdded;
}

void figure::AddActorFirst(actor* part) {
    part->figure = this;
    if (!actors.Contains(part)) actors.Prepend(part);
    if (!part->HasFlag(kActorCustomMaterial)) MergeActorMaterials(part);
}

void figure::RemoveActor(actor* part) {
    if (actors.Contains(part) && !part->HasFlag(kActorCustomMaterial)) part->UnbindGeometryMaterials();
    actors.Remove(part);
    if (scene) scene->InvalidateCaches();
}

void figure::ActorDied(actor* part) {
    RemoveActor(part);
    for (const auto& chain : chains) {
        const int link = chain->FindLink(part);
        if (link >= 0) chain->RemoveLink(link);
    }
}

bool figure::HasDeformerChannels() const {
    return actors.Find([](const actor* part) {
        return part->channels.Find([](const CChannel* channel) { return channel->IsKindOf(kDeformerPropChannel); });
    });
}

void figure::SetLocked(bool on) {
    flags = on ? flags | kFigureLocked : flags & ~kFigureLocked;
    for (actor* part : actors) part->SetLocked(on);
    if (scene) scene->sceneFlags |= kSelectionChanged;
}

int figure::EffectiveDisplayMode() const {
    if (displayMode != kUseParent) return displayMode;
    return scene ? scene->displayStyle : kWireframe;
}

// ---- Materials ----

bool figure::FindMaterial(std::string_view name, MaterialRecord** material, MaterialRecord** preset) {
    return FindMaterialInChains(materials, presetMaterials, name, material, preset);
}

void figure::AddMaterial(GeomMaterial* entry) {
    AddMaterialToChains(&materials, &presetMaterials, entry);
}

void figure::MergeActorMaterials(actor* part) {
    if (!part || !part->geometry || part->geometry->Materials().empty()) return;

    for (GeomMesh* mesh : {part->geometry, part->altGeometry.get()}) {
        if (!mesh) continue;
        for (GeomMaterial& entry : mesh->Materials()) {
            if (!FindMaterial(entry.name, &entry.material, &entry.presetMaterial)) AddMaterial(&entry);
        }
    }
}

// ---- IK chains: the list. What they do is in ik_driving.cpp ----

int figure::NewInkyChain() {
    chains.push_back(std::make_unique<inkyChain>());
    return int(chains.size()) - 1;
}

inkyChain* figure::ChainAt(int index) const {
    return index >= 0 && index < int(chains.size()) ? chains[index].get() : nullptr;
}

inkyChain* figure::FindInkyChain(std::string_view internalName) const {
    for (const auto& chain : chains) {
        if (chain->internalName == internalName) return chain.get();
    }
    return nullptr;
}
