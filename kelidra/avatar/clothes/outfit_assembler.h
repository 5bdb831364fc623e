// Makes one mesh of the base body and the items that it wears. An item is a mesh whose members are named like the
// body's members that they replace; of several, the one put on last wins.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "kelidra/avatar/clothes/wearable.h"

namespace kelidra {

class CDPFile;

class COutfitAssembler {
  public:
    static constexpr int kNoEntry = -1, kBaseEntry = 0, kMostEntries = 500;

    virtual ~COutfitAssembler() = default;

    // Takes an absolute mesh, and forgets all items. This and the two below answer the assembled mesh.
    CMesh* SetBase(MeshPtr mesh, float scale);
    CMesh* Wear(int entry);  // also forgets the items of which nothing is seen any more
    CMesh* Reassemble();
    CMesh* Assembled() const { return assembled.get(); }  // relative; null without a base
    bool TakeRebuiltFlag() { return std::exchange(rebuilt, false); }
    bool IsBodyMaterial(int slot) const { return slot >= firstMaterial && slot <= lastMaterial; }

    int Import(const std::string& path);  // the item's entry; kNoEntry after a warning
    CWearable* Entry(int entry) const;    // null for an empty place
    int ReplaceParts(int entry);          // how many members it now supplies
    MeshPtr TakeOff(int entry);           // the item alone, without the skin that belongs to it
    int SourceOf(int member) const;
    bool IsWorn(int entry) const;

    // The items that are put on, in order. Changes show after Reassemble.
    int AddActive(int entry);  // how many there are now
    void RemoveActive(int entry);
    void ClearActive() { active.clear(); }
    const std::vector<int>& Active() const { return active; }

    void SetTint(int entry, Rgb8 tint);
    void ApplyPattern(int entry, const std::string& patternName);

    void WriteBank(CDPFile& file, const std::string& folder) const;
    void ReadBank(CDPFile& file, const std::string& folder);

    // Answers true for entries that their user still counts on: these are not forgotten.
    std::function<bool(int entry)> isEntryNamed;

  private:
    struct Source {
        int entry = kBaseEntry, member = 0;
    };

    void Recentre(CMesh& mesh) const;
    CMesh* Rebuild();
    void ForgetUnseenItems();

    std::vector<std::unique_ptr<CWearable>> entries;
    std::vector<int> active;
    std::vector<Source> sources;  // for each member of the base
    MeshPtr assembled;
    bool rebuilt = false;
    CVector centre;
    float importScale = 1;
    int firstMaterial = 0, lastMaterial = -1;
};

}  // namespace kelidra
