// A character: the body parts that belong together, the materials they share and the IK chains that pose them.
//
// One .cpp for each concern: figure (members, names, materials), proportions, guides, posing, balance_and_motion,
// ik_driving; the blocks and library files of figures are in tavex/fileformat.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "tavex/base/math_types.h"
#include "tavex/base/pointer_list.h"
#include "tavex/scene/figure/ik_chains.h"
#include "tavex/scene/geometry/material.h"
#include "tavex/scene/geometry/mesh.h"
#include "tavex/scene/object_ref.h"
#include "tavex/scene/scene_object_types.h"

class actor;
class figure;
class prop;

enum FigureFlag : uint32_t {
    kAllowsBending = 1,
    kFigureConforming = 2,  // its parts follow those of another figure
    kKeySummaryStale = 4,
    kFigureLocked = 8,
};

// A drawing aid shown over the figure: lines between points in the figure's own units.
struct FigureGuide {
    std::vector<Vector3> points;
    std::vector<std::array<int, 2>> lines;
};

// Recorded motion that a figure can take over, as read from a file.
class FigureMotion {
  public:
    struct JointPose {
        actor* part = nullptr;
        Matrix4 local;  // against its parent, in the axes of the figure
    };

    virtual ~FigureMotion() = default;
    virtual int FrameCount() const = 0;
    virtual float LowestY() const = 0;  // of the recorded skeleton at rest
    virtual float HighestY() const = 0;
    virtual void MapToFigure(figure* target) = 0;  // finds the part for each joint
    virtual const std::vector<JointPose>& PoseAt(int frame) = 0;
};

// What a pose file takes along.
struct PoseFileOptions {
    bool allFrames = false;
    uint32_t extraBits = 0;  // for gSceneIOFlags
    bool bakeIK = false;
    bool keepBody = false;     // with the part that carries the figure's place
    bool pathAsGiven = false;  // the name is a whole path
    bool noRange = false;      // don't ask for frames
    bool markedOnly = false;
    bool warn = false;  // reading: tell about channels that the figure lacks
    // Writing: the first block waits here, and goes to the disk together with the second.
    std::string* firstBlock = nullptr;
};

class figure : public CSceneElement {
  public:
    // Made by the object factory; Init completes it. The scene makes figures with CUniverse::NewFigure.
    figure(CUniverse* scene, CSceneListener* listener);
    ~figure() override;
    void Init(std::string_view name);
    int32_t NotifyOwner(int32_t code, int32_t extra = 0) override;

    // Both names stay unique in the scene; with showMessage the user is told when one had to change.
    void SetName(std::string_view name, bool showMessage = false);
    void SetInternalName(std::string_view name, bool showMessage = false);

    // The members, which the figure owns. Their mesh materials come to share the figure's records.
    void AddActor(actor* part);
    void AddActorFirst(actor* part);
    void RemoveActor(actor* part);
    void ActorDied(actor* part);  // it leaves the members and the IK chains
    bool HasDeformerChannels() const;
    actor* PartNamed(std::string_view internalName) const;  // "lThigh", under the name that the user sees if need be

    // True when both the material and its preset are there; what was found is given in any case.
    bool FindMaterial(std::string_view name, MaterialRecord** material, MaterialRecord** preset);
    void AddMaterial(GeomMaterial* entry);
    void MergeActorMaterials(actor* part);

    bool AllowsBending() const { return flags & kAllowsBending; }
    bool IsDisplayOn() const { return displayOn; }
    void SetDisplayOn(bool on) { displayOn = on; }
    bool IsLocked() const { return flags & kFigureLocked; }
    void SetLocked(bool on);
    void SetFigureType(int32_t type) { figureType = type; }
    int EffectiveDisplayMode() const;

    // Proportions: height in heads, chosen by command number. Missing parts are passed over.
    int CanonTypeCommand() const;
    void ApplyCanonType(int command);
    void NoteCanonType(int command);  // when the channels have the proportions already

    // Guides: what the scene's settings show, drawn with the view's matrix.
    void BuildCanonBox();
    void BuildCanonScale();
    void DrawGuides();

    // Poses. Conforming parts follow the parts of the same name in the target; null ends it.
    void ConformTo(figure* target);
    void ResetRotationsToInitial(actor* part, bool allKeys);
    void ZeroRotations(bool allKeys);
    void DropToFloor(float height);
    float LowestPoint() const;   // of its skin in the world; above everything without one
    float MeasureThighLength();  // 0 without the parts

    // Keys of all members.
    void KeyAllAtCurrentFrame();
    void ReduceKeys(int first, int last);
    void ResampleKeys(int first, int last, int step);
    void RefreshFromKeys();
    void SetQuaternionRotation(bool on);  // actor_keys.cpp
    void MarkKeySummaryStale();
    bool IsKeySummaryStale() const { return flags & kKeySummaryStale; }
    void RebuildKeySummary();

    // Balance: Init when a drag starts, then Balance after each of its steps. Both only while gDoBalance is set.
    void InitBalance(const actor& dragged);
    void Balance(const actor& dragged);
    void UpdateCentreOfMass();
    // The motion becomes keys from the current frame on. False when there was nothing to do.
    bool ApplyMotion(FigureMotion* motion, bool continuous);

    // IK chains.
    int NewInkyChain();  // the new chain's index
    inkyChain* ChainAt(int index) const;
    inkyChain* FindInkyChain(std::string_view internalName) const;
    int FindOrAddLink(inkyChain* chain, actor* part);
    void AddToChain(inkyChain* chain, actor* part, bool asGoal);
    void RemoveFromChain(inkyChain* chain, actor* part);
    void DeleteInkyChain(inkyChain* chain);

    // Moves the parts of every chain that is on so that it reaches its goal, when something moved.
    void SolveChains();
    // A goal hangs under the figure's root while its chain is on, under its own parent otherwise. Null: all chains.
    void AttachInkyGoals(inkyChain* chain);
    void ReleaseInkyGoals(inkyChain* chain, bool keepGoal);
    void UpdateInkyChannels();

    // Baking turns the effect of a chain into keys and switches it off; "FromOff" does the reverse.
    void BakeChain(inkyChain* chain, bool keepGoal);
    void BakeChainFromOff(inkyChain* chain, bool keepGoal);
    void SwitchLegChainsOn();  // the feet stay where they are when the hip is moved
    void BakeAllChains(bool keepGoal);
    void BakeAllChainsFromOff(bool keepGoal);
    int BakeEveryChain();
    void BakeChainRange(int index, int first, int last);  // switches the chain after keying the range

    // tavex/fileformat. The names of library items go without folder and extension. False = nothing was written, or
    // the user cancelled.
    void WriteFigureResFile(SceneWriter& out);  // the names of its actors and their geometry
    void WriteFigureBlock(SceneWriter& out);    // its actors, and how they hang together
    bool WritePoseFile(const char* name, const char* subFolder, const PoseFileOptions& options = {});
    bool ReadPoseFile(const char* name, const char* subFolder, const PoseFileOptions& options = {});
    bool WriteScaleFile(const char* name, const char* subFolder, bool allFrames, uint32_t extraBits,
                        bool withClearKeys);
    bool ReadScaleFile(const char* name, const char* subFolder);
    bool WriteFaceFile(const char* name, const char* subFolder, actor* head, bool markedOnly);
    bool ReadFaceFile(const char* name, const char* subFolder);
    bool WriteHandFile(const char* name, const char* subFolder, bool left);
    bool ReadHandFile(const char* name, const char* subFolder, bool left);
    bool WriteFigureFile(const char* name, const char* subFolder);

    PointerListOf<actor> actors;
    ObjectRef<actor> root;
    ObjectRef<actor> defaultPick;    // selected when the figure is
    std::unique_ptr<prop> baseProp;  // carries the summary of all keys of the figure
    int32_t displayMode = 9;         // 9 = the document's style
    int32_t number = 0;              // in the default name and behind the colon of the parts' internal names
    int32_t figureType = 0;
    int32_t origFigureType = 1078;

    // Choices of the interface, and what they were when the figure was last refreshed from its keys.
    int32_t choiceA = 1236, choiceB = 1241;
    int32_t keptChoiceA = 1236, keptChoiceB = 1241, keptFigureType = 1078;

    float canonType = 8;  // height in heads
    bool displayOn = true;
    FigureGuide canonBox, canonScale;

    MaterialRecord baseMaterial;  // of the figure block's colour keywords
    MaterialRecord baseMaterialCopy;
    MaterialRecord* materials = nullptr;  // owned chains, parallel to each other
    MaterialRecord* presetMaterials = nullptr;

    uint32_t flags = kAllowsBending;
    std::string resourceFile;  // path of the figure's geometry resources
    int16_t resourceId = -1;

    std::vector<std::unique_ptr<inkyChain>> chains;
    bool chainsDirty = true;  // a part has moved since the last solve

    // Of the figure as it was read.
    Vector3 boundsMin, boundsMax, boundsCentre;
    float boundsSize = 0;

    Vector3 centreOfMass;     // world
    Vector3 referenceCentre;  // world: where balance brings the centre of mass back to
    Vector3 centreLocal;      // the same in the root's coordinates
    bool hasBalanceReference = false;
    double totalMass = 0;

  private:
    void MakeGoal(inkyChain* chain, actor* part);
    void ReleaseGoal(inkyChain* chain, actor* part);
    void SolveChain(inkyChain* chain);
    void PrepareBakeKeys(inkyChain* only);
    void BakeWithGoalFrom(inkyChain* chain, Vector3& angles);
    template <typename Visit>
    void ForEachChain(inkyChain* only, Visit visit);
    template <typename Step>
    void BakeAtKeyFrames(Step step);
};

// Limits on the rotations of a part: a goal has none while its chain is on.
void SetRotationClamping(actor* part, bool on);

// The chains of materials that figures and actors own, each with its parallel chain of presets.
bool FindMaterialInChains(MaterialRecord* materials, MaterialRecord* presets, std::string_view name,
                          MaterialRecord** material, MaterialRecord** preset);
void AddMaterialToChains(MaterialRecord** materials, MaterialRecord** presets, GeomMaterial* entry);
void FreeMaterialChain(MaterialRecord*& first);
