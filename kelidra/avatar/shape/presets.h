// The presets that shape the avatar: each is a list of deformations with one weight, which the user sets by a slider.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kelidra/avatar/shape/deformation.h"
#include "kelidra/shell/gadgets/gadget_manager.h"

namespace kelidra {

class CAnimation;
class CMenuGadget;
class CPanel;

struct MichuSlot {
    int index = -1;        // its own; -1 while it is free
    std::string menuName;  // the caption of the entry under which its slider is found
    std::string presetName;
    float weight = 1, defaultWeight = 1;
    std::vector<std::unique_ptr<CDeformation>> deformations;
    int order = 0;      // presets are applied by ascending order
    int menuPanel = 0;  // the id of its tab; no slider when negative
    bool enabled = false;
};

class CMichuGadget : public CGadget {
  public:
    static constexpr int kSlots = 256, kNoSlot = -1;

    explicit CMichuGadget(CGadgetManager* manager);

    void Reset();
    void Clear();
    MichuSlot* NewSlot();  // the last in the list; null when all are used
    void FreeSlot(int index);
    int FindSlot(std::string_view menuName, std::string_view presetName) const;
    bool SetOrder(int index, int order, bool move);
    void SetEnabled(int index, bool enabled);

    // Slot 0 heads the list and is never a preset; these two leave it out.
    MichuSlot* FirstSlot() { return NextSlot(slots.front()); }
    MichuSlot* NextSlot(const MichuSlot& before);
    MichuSlot* Slot(int index) { return index >= 0 && index < kSlots ? &slots[index] : nullptr; }
    static CDeformation* FirstDeformation(const MichuSlot& preset);
    static CDeformation* NextDeformation(const MichuSlot& preset, const CDeformation& before);
    CDeformation* CheckSlot(int index, CDeformation* deformation);  // that one if the slot has it, else its first

    void ResolveAll(const CMesh* mesh);
    bool UpdateAll();  // true when they have to be applied anew
    void ApplyAll(CMesh* mesh);

    void RefreshWeights();  // from the slots to their deformations and sliders
    void ResetWeights();
    void AnimateWeights(CAnimation& animation, float previousTime, float time);

    // preset_files.cpp
    static bool HasSection(CDPFile& file);  // and goes to its first line
    void WriteSection(CDPFile& file, const std::string& folder);
    bool ReadSection(CDPFile& file, const std::string& folder, const CMesh* mesh);
    int ReadBlock(CDPFile& file, const std::string& folder, const CMesh* mesh, int menuPanel,
                  const std::string& defaultMenuName);  // the slot that it filled

    int HandleEvent(EventCode code, const void* data, void* object) override;

  private:
    struct Heading {
        int order = 0;
        std::string menuName, presetName;
        float weight = 1;
        int menuPanel = 0;
    };
    MichuSlot* FindOrMakeSlot(const std::string& menuName, const std::string& presetName);
    MichuSlot* BeginPreset(const Heading& heading);
    static void ReadDeformationLine(CDPFile& file, const std::string& path, const CMesh* mesh, MichuSlot* preset);

    static void SetWeight(MichuSlot& preset, float weight);
    CMenuGadget* TabMenu() const;
    CPanel* FindOrAddSliderPanel(CMenuGadget& menu, const MichuSlot& preset);
    void BuildSlider(const MichuSlot& preset);
    void RemoveSlider(const MichuSlot& preset);

    std::vector<MichuSlot> slots;
    std::vector<int> list;  // the slots in use, in the order in which they are applied
    bool needsApply = false;
    uint32_t stamp = 0;  // changes whenever the list does
};

}  // namespace kelidra
