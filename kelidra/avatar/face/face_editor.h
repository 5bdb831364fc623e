// Puts a photographed face on the avatar. The user imports a photo and fits the grid over it; "apply" sends the warped
// picture to the avatar maker, which paints it on the face texture.
#pragma once

#include "kelidra/avatar/face/face_picture.h"
#include "kelidra/avatar/face/grid_fitting.h"
#include "kelidra/shell/widgets/menus_panels.h"

namespace kelidra {

class CFaceEditorGadget : public CGadget {
  public:
    static constexpr const char* kName = "VisEd";

    CFaceEditorGadget(CGadgetManager* manager, CScene& scene);
    bool Configure(CDPFile& sceneFile);                 // the section "PhotoEdit"
    const std::string& Title() const { return title; }  // also the name of the face's package

    int Frame(uint32_t now) override;
    int HandleEvent(EventCode code, const void* data, void* object) override;
    void Deactivate() override;

    bool ImportPhoto(const std::string& path);
    void Apply();  // the face as it is fitted now

    // The section "Visage" of a save file: the face as it was applied, whatever the panel shows by now. Photo and grid
    // lie beside that file, and are written with it.
    bool HasFace() const { return applied.has_value(); }
    bool HasUnappliedFit() const { return isFitted; }                   // work that no file holds
    bool SaveVisage(const std::string& savePath, CDPFile& file) const;  // false without a face
    // Nothing of the face before stays. A photo or grid that cannot be read is shown to the user.
    bool LoadVisage(const std::string& savePath, CDPFile& file);

  private:
    enum class Twin { None, LeftToRight, RightToLeft, Count };
    enum : uint32_t {
        kEntry = 0xFACE00,  // also the event of all widgets
        kDisplay,
        kApply,
        kImport = 0xFACE04,
        kExport,
        kEdit,
        kTwin,
        kReset,
        kImportOrExport,
        kResetOrApply,
        kColourPicker,
        kExportChosen = 0xFACE0001,
        kExportCancelled,
        kImportChosen,
        kImportCancelled,
    };

    // face_editor_setup.cpp
    bool AddEntry(CDPFile& sceneFile);
    bool ReadSettings(CDPFile& sceneFile);
    bool AddDisplay();
    void LoadMask(const std::string& path);

    // All that makes a face.
    struct Work {
        CImage photo;
        CFaceGrid grid;
        Twin twin = Twin::None;
    };

    void HandleWidget(const WidgetEvent& report);
    void Wake();
    void ShowHint();
    void AskForPhoto();
    void Import(const std::string& path);
    void AskForExport();
    void Export(const std::string& path);
    void MakeFace();
    bool SendFace();  // false when the avatar cannot wear it
    void NextTwinMode();
    void ResetGrid();
    void ForgetFace();
    void StartAnew();

    void ShowPhoto();
    void DrawOverlay();
    void ShowColourPicker();
    void ShowModes();
    void SetModified(bool isModified);

    CScene& scene;
    CPointerGadget* pointer = nullptr;
    CPanel* panel = nullptr;
    CWidget* display = nullptr;
    CColorPickerWidget* colourPicker = nullptr;

    std::string title, photoFolder, exportTitle, importTitle;
    std::string shippedFolder;                // more photos, where none is written
    std::array<std::string, 2> editCaptions;  // quad mode on, off
    std::array<std::string, static_cast<size_t>(Twin::Count)> twinCaptions;
    CFaceGrid configuredGrid;
    CImage mask;

    CImage photo, facePicture;
    TexturePtr photoTexture;  // what the display shows under the grid
    GridFitting fitting;
    Twin twin = Twin::None;
    Rgb8 colour = {255, 255, 255};
    std::optional<Work> applied;
    bool hasPhoto = false;
    bool modified = false;  // since it was applied
    bool isFitted = false;  // likewise, by hand
    bool hidden = true, tabOpen = false;
    std::optional<GridPoint> heldAt;  // while the button is down on the photo
};

// Active and owned by the manager. Null when there is one already, or the scene file or the menus have no place for it.
CFaceEditorGadget* CreateFaceEditor(CGadgetManager& manager, CScene& scene, CDPFile& sceneFile);

}  // namespace kelidra
