// The gadget at the centre of the editor. It owns the avatar on the podium and all that makes it (outfit, shape,
// gestures, clothing), keeps them in step when one of them changes, and turns drags on it into edits.
#pragma once

#include <memory>
#include <string>

#include "kelidra/avatar/clothes/outfit_assembler.h"
#include "kelidra/engine/scene/scene.h"
#include "kelidra/shell/gadgets/gadget_manager.h"

namespace kelidra {

class CDeformation;
class CKeyFramer;
class CMichuGadget;
class CPointerGadget;
class FileMan;

class CAvatarMakerGadget : public CGadget {
  public:
    static constexpr const char* kName = "Tamrik";
    enum class Mode { Body, Head };

    explicit CAvatarMakerGadget(CGadgetManager* manager);
    ~CAvatarMakerGadget() override;

    bool Init(CScene& newScene, CDPFile& sceneFile);
    bool AttachScene(CScene& newScene);

    // A new base body. The items are gone with the old one: FileMan::ResolveItems brings them back.
    bool LoadModel(const std::string& path);
    bool SetModel(MeshPtr mesh);
    void SetModelMesh(const CMesh* mesh);
    void RefreshModel(bool force);  // after a change of outfit or shape
    void SetMode(Mode newMode);
    void PlaceModel();
    void SwitchModel(bool useEditingModel);
    bool AskModelFile();
    void RaisePodium(const CVector& delta);

    std::string ProposedFile(const std::string& folder,
                             const std::string& extension) const;  // by its name, or a free one
    void PromptSave();
    bool PromptOpen();                              // false when no dialog opens
    bool HasUnsavedWork() const;                    // since the avatar was begun, opened or saved
    void LoadByExtension(const std::string& path);  // a package or a save file
    void ClearSaveExtras();                         // before another avatar takes the place
    bool WriteSaveExtras(CDPFile& file) const;
    void ReadSaveExtras(CDPFile& file);

    // avatar_file.cpp
    bool SaveSections(CDPFile& file);
    void LoadSections(CDPFile& file);
    void MergeSections(CDPFile& file);
    void SaveModifiedDeformation(CDeformation& deformation, const std::string& title);

    int Frame(uint32_t now) override;
    int Tick() override;
    int HandleEvent(EventCode code, const void* data, void* object) override;

    CScene* scene = nullptr;
    std::unique_ptr<CSceneObject> model;  // named "Model"; its mesh is the assembled one, shaped
    COutfitAssembler assembler;
    std::unique_ptr<CMichuGadget> michu;
    CKeyFramer* keyFramer = nullptr;  // the manager's; there may be none
    std::unique_ptr<FileMan> fileMan;

    std::string modelPath, avatarPath;  // the fine model for editing; the coarse one for export, or empty
    bool editingModelLoaded = false;
    std::string uploaderName = "Upload.exe";
    std::string avatarName;  // as it was saved, opened or first exported; empty for a new one
    Mode mode = Mode::Body;

  private:
    struct Settings {
        std::string model, avatar, podium;
    };
    Settings ReadSettings(CDPFile& sceneFile);
    void MeasurePodium();
    void ReadModelSection(CDPFile& file);
    void ChooseModel(const std::string& path);
    void PutNodesOnParts();
    void SaveChosen(const std::string& path);
    void SetSavedName(const std::string& path);
    void OpenChosen(const std::string& path);

    // avatar_handling.cpp
    void PlaceHandle();
    bool MayBeTouched() const;
    void FollowPointer();
    void DragClothing();
    void PullClothingOff();
    void DragModelInPosing(bool begins);
    void DragPodium(bool begins);
    void DragHandle(bool begins);
    void TurnPodium();

    MeshPtr referenceMesh;  // the model's mesh before it was shaped
    CPointerGadget* pointer = nullptr;
    ObjectRef podium;
    ObjectRef handle;                           // of the deformation that is being edited
    std::unique_ptr<CSceneObject> draggedCopy;  // of the garment that is being pulled off

    std::string chosenModelPath;
    bool hasConfiguredModel = false;  // avatar files do not replace it
    float modelScale = 1;
    uint8_t loadCount = 0;  // gives each loaded mesh a name of its own
    std::string walkFile, lastPresetPath;
    std::string saveFolder, saveTitle, loadTitle;
    bool isSaved = false;  // under its name

    bool isDragging = false;       // since the press began
    float podiumHeightOffset = 0;  // above the camera's target
    float dragTurnFactor = 1;      // 4096ths of a turn for a unit of the drag
    static constexpr float kFacingFront = kEngineTurn / 2;
    float turnOffset = kFacingFront;
};

// Active and owned by the manager. Null when there is one already, the file has no section "Mibu", or no model loads.
CAvatarMakerGadget* CreateAvatarMaker(CGadgetManager& manager, CScene& scene, CDPFile& sceneFile);

}  // namespace kelidra
