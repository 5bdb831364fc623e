#include "kelidra/avatar/clothes/outfit_assembler.h"

#include <algorithm>

#include "kelidra/avatar/clothes/seam_welder.h"
#include "kelidra/engine/files/message_boxes.h"
#include "kelidra/engine/files/sectioned_file.h"
#include "kelidra/engine/mesh/import_3ds.h"
#include "platform/locale.h"

namespace kelidra {

CMesh* COutfitAssembler::SetBase(MeshPtr mesh, float scale) {
    if (!mesh || mesh->parts.empty()) return nullptr;
    importScale = scale;
    mesh->SetScale(scale);
    centre = mesh->parts.front().position;
    Recentre(*mesh);

    firstMaterial = mesh->materials.empty() ? 0 : std::ranges::min(mesh->materials);
    lastMaterial = mesh->materials.empty() ? -1 : std::ranges::max(mesh->materials);
    active.clear();
    entries.clear();
    entries.resize(kMostEntries);
    entries[kBaseEntry] = std::make_unique<CWearable>(std::move(mesh), "");
    return Reassemble();
}

void COutfitAssembler::Recentre(CMesh& mesh) const {
    for (MeshPart& part : mesh.parts) part.position.Sub(centre);
    for (CVector& vertex : mesh.vertices) vertex.Sub(centre);
}

CWearable* COutfitAssembler::Entry(int entry) const {
    return entry >= 0 && entry < std::ssize(entries) ? entries[entry].get() : nullptr;
}

int COutfitAssembler::Import(const std::string& path) {
    if (path.empty() || !assembled) return kNoEntry;
    const auto known = std::ranges::find_if(
        entries, [&](const auto& entry) { return entry && host::EqualIgnoringCase(entry->path, path); });
    if (known != entries.end()) return int(known - entries.begin());

    const auto empty = std::ranges::find_if(entries, [](const auto& entry) { return !entry; });
    if (empty == entries.end()) {
        ShowWarning({path, "I CANT WEAR ANIMORE"});
        return kNoEntry;
    }
    MeshPtr mesh = ImportMesh3DS(path);
    if (!mesh) {
        ShowWarning({"Custom Import Error :", path});
        return kNoEntry;
    }
    mesh->name = GetFileTitle(path);
    mesh->SetScale(importScale);
    Recentre(*mesh);
    *empty = std::make_unique<CWearable>(std::move(mesh), path);
    return int(empty - entries.begin());
}

int COutfitAssembler::ReplaceParts(int entry) {
    const CWearable* item = Entry(entry);
    if (!item) return 0;
    int replaced = 0;
    for (int member = 0; member < std::ssize(item->mesh->parts); ++member) {
        const int target = entries[kBaseEntry]->mesh->FindPart(item->mesh->parts[member].name);
        if (target == kNoPart) continue;
        sources[target] = {entry, member};
        ++replaced;
    }
    return replaced;
}

CMesh* COutfitAssembler::Wear(int entry) {
    if (!Entry(entry)) return Assembled();
    AddActive(entry);
    Reassemble();
    ForgetUnseenItems();
    return Assembled();
}

void COutfitAssembler::ForgetUnseenItems() {
    for (int entry = kBaseEntry + 1; entry < kMostEntries; ++entry) {
        if (!entries[entry] || IsWorn(entry) || (isEntryNamed && isEntryNamed(entry))) continue;
        RemoveActive(entry);
        entries[entry].reset();
    }
}

CMesh* COutfitAssembler::Reassemble() {
    if (!Entry(kBaseEntry)) return nullptr;
    sources.resize(entries[kBaseEntry]->mesh->parts.size());
    for (int member = 0; member < std::ssize(sources); ++member) sources[member] = {kBaseEntry, member};
    for (int entry : active) ReplaceParts(entry);
    return Rebuild();
}

CMesh* COutfitAssembler::Rebuild() {
    std::vector<MemberSource> members;
    for (const Source& source : sources) members.push_back({entries[source.entry]->mesh.get(), source.member});
    assembled = WeldMembers(*entries[kBaseEntry]->mesh, members);
    MakeRelative(*assembled);
    rebuilt = true;
    return Assembled();
}

MeshPtr COutfitAssembler::TakeOff(int entry) {
    const CWearable* item = Entry(entry);
    if (!item) return nullptr;
    MeshPtr copy = item->mesh->Clone();
    RemoveActive(entry);
    Reassemble();
    for (MeshFace& face : copy->faces) face.hidden = IsBodyMaterial(face.material);
    MakeRelative(*copy);
    return copy;
}

int COutfitAssembler::SourceOf(int member) const {
    if (!assembled) return kBaseEntry;
    if (member < 0 || member >= std::ssize(sources)) return kNoEntry;
    const int entry = sources[member].entry;
    return std::ranges::count(active, entry) ? entry : kNoEntry;
}

bool COutfitAssembler::IsWorn(int entry) const {
    return std::ranges::count(sources, entry, &Source::entry) > 0;
}

int COutfitAssembler::AddActive(int entry) {
    RemoveActive(entry);
    if (Entry(entry)) active.push_back(entry);
    return int(active.size());
}

void COutfitAssembler::RemoveActive(int entry) {
    std::erase(active, entry);
}

void COutfitAssembler::SetTint(int entry, Rgb8 tint) {
    if (CWearable* item = Entry(entry)) item->SetTint(tint);
}

void COutfitAssembler::ApplyPattern(int entry, const std::string& patternName) {
    if (CWearable* item = Entry(entry)) item->ApplyPattern(patternName);
}

void COutfitAssembler::WriteBank(CDPFile& file, const std::string& folder) const {
    file.AddSection("BANK");
    for (int entry : active) file.WriteLine(Quoted(StringAfterPrefix(folder, entries[entry]->path)));
    file.WriteLine(";------------------------------");
}

void COutfitAssembler::ReadBank(CDPFile& file, const std::string& folder) {
    const GatheredWarnings warnings;
    for (file.FindSection("BANK"); !file.EndOfSection(); file.NextLine()) {
        const std::string path = folder + ChangeExtension(file.ReadString(), "3ds");
        const int entry = Import(path);
        if (entry == kNoEntry) ShowWarning({"CANNOT LOAD", path});
        AddActive(entry);
    }
    Reassemble();
}

}  // namespace kelidra
