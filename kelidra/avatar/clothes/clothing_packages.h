// What the avatar wears. A package (.SAP) brings, at one level, a painted layer, items and shape presets; the file
// manager keeps one package for each level, gives them panels, saves them and exports the result.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "kelidra/avatar/clothes/file_settings.h"
#include "kelidra/avatar/clothes/outfit_assembler.h"
#include "kelidra/avatar/paint/texture_engine.h"
#include "kelidra/engine/files/file_paths.h"
#include "kelidra/shell/gadgets/gadget_manager.h"

namespace kelidra {

class CAvatarMakerGadget;
class CBankPicker;
class CFaceEditorGadget;
class CMenuGadget;
class CMichuGadget;
class CPanel;
class CPointerGadget;
class CWidget;
struct WidgetEvent;

struct CSappe {
    static constexpr float kHighestBodyLevel = 10;  // up to here shapes, and paint on the skin

    struct Item {
        std::string name, exportName;  // file titles, for the fine and the coarse model
        int entry = COutfitAssembler::kNoEntry;
    };

    std::string path, name;
    float level = -1;
    std::unique_ptr<CPatchLayer> layer;
    std::vector<Item> items;
    std::vector<int> presets;  // slots of the CMichuGadget

    // Of the layer and the items. Items are imported anew with every change of the model and get them from here.
    Rgb8 tint = kNoTint;
    std::string pattern = kNoPattern;

    bool modified = false;  // by the user: colour, transparency, pattern
    bool hasMenuEntry = false;
    int menuNumber = 0;  // the id of the tab with its entry

    bool HasEntry(int entry) const;
    bool IsClothing() const { return level > kHighestBodyLevel; }
};

class FileMan {
  public:
    FileMan(CMenuGadget* menuGadget, CAvatarMakerGadget& avatarMaker, COutfitAssembler& assembler, CMichuGadget& michu);
    FileMan(const FileMan&) = delete;
    ~FileMan();

    bool LoadSettings(CDPFile& sceneFile);

    // Without `reload`, a package that is there already and was not modified is refused. So is, after a warning, one
    // that is damaged; what had its level then stays.
    CSappe* LoadPackage(const std::string& path, bool reload);
    bool AddPackage(const std::string& path, bool reload);  // also gives it a panel and paints it
    void ReleasePackage(CSappe& package);                   // undoes all it did, but for the texture
    void RemovePackage(CSappe& package);
    const std::vector<std::unique_ptr<CSappe>>& Packages() const { return packages; }  // by ascending level

    int FindPanelForLevel(float level) const { return settings.FindPanelForLevel(level); }
    void ApplyTab(float tab);  // takes off what lies above the tab's levels; kAllTabs puts it back
    void ReapplyTab();
    void RebuildTexture();
    void ResolveItems();  // after the assembler got another base, or `exportNames` changed
    int WearItem(const std::string& path);
    void ForgetPresets();  // their slots were cleared, and may go to others

    // clothing_panels.cpp
    void CreatePackagePanel(CSappe& package);
    int HandleEvent(EventCode code, const void* data, void* object);
    MeshPtr PickClothing(const CPointerGadget& pointer);  // what was pulled off the avatar
    bool PickedIsItem() const { return pickedIsItem; }
    void EndPick();        // it is off for good
    void PutBackPicked();  // it is worn again

    // save_files.cpp
    bool SaveWork(const std::string& name);
    bool LoadWork(const std::string& path);
    bool HasUnsavedWork() const;  // since the last KeepWork
    void KeepWork();

    // export/export_run.cpp
    bool SaveAvatTex(const std::string& name);

    static constexpr float kAllTabs = -1;
    FileSettings settings;
    TextureEngine textureEngine;
    bool exportNames = false;  // items are those made for the coarse model

  private:
    static bool IsFullPackage(const CDPFile& file);
    const std::string& DataFolder() const;
    CSappe* FindPackage(std::string_view path) const;
    CSappe* PackageAt(float level) const;
    std::unique_ptr<CSappe> ReadPackage(CDPFile& file);
    bool ReadLayer(CDPFile& file, CSappe& package) const;
    bool ImportItems(CSappe& package);
    std::string ItemPath(const CSappe& package, const CSappe::Item& item) const;
    void ReadPresets(CDPFile& file, CSappe& package);
    void Drop(CSappe& package);
    void SetTint(CSappe& package, Rgb8 tint);
    void SetPattern(CSappe& package, const std::string& path);
    void SetOpacity(CSappe& package, float opacity);

    CPanel* AddPackageEntry(CPanel& tab, CSappe& package);
    float LevelOfEntry(const CWidget& entry) const;
    void AddPatternWidgets(CPanel& panel, const std::string& pattern);
    void ChoosePackage(const WidgetEvent* entryReport);
    void ChangeCurrentPackage(const std::function<void(CSappe&)>& change);
    bool NameFaceFiles();
    std::string FacePictureFile() const { return ChangeExtension(facePackageFile, "tga"); }
    bool RunFacePackage(const CImage& face);  // false, with a message, when the face cannot be put on
    void TintFace(Rgb8 tint);
    void AskExportFile();
    void Export(const std::string& name);
    void ShowAllLevels();
    bool CanBeRemoved(const CSappe& package) const;
    MeshPtr PickItem(int part);
    CSappe* LayerAt(int texture, TexCoord place, int reach) const;  // that can be taken off
    MeshPtr PickLayer(int texture, TexCoord place);

    bool WriteWork(const std::string& path, CDPFile& file) const;
    void WritePackages(CDPFile& file) const;
    void WriteWeights(CDPFile& file) const;
    void ReadPackages(CDPFile& file);
    void ReadWeights(CDPFile& file);
    void DropPackages(const std::function<bool(const CSappe&)>& which);

    CMenuGadget* menuGadget;
    CAvatarMakerGadget& avatarMaker;
    COutfitAssembler& assembler;
    CMichuGadget& michu;
    CGadgetManager& gadgets;
    CBankPicker* bankPicker = nullptr;
    CFaceEditorGadget* faceEditor = nullptr;

    std::vector<std::unique_ptr<CSappe>> packages;
    CSappe* currentPackage = nullptr;  // whose entry was pressed last
    CSappe* pickedPackage = nullptr;   // stays until the end, and with it the item's colour
    std::vector<int> wornBeforePick;
    bool pickedIsItem = false;

    float levelLimit = -1;
    bool showAllLevels = true;
    float lastTab = 0;
    Rgb8 faceColour = kNoTint;
    std::string facePackageFile;  // in the temporary folder; empty before there is a photographed face
    std::unique_ptr<CDPFile> keptWork;
    uint32_t nextWidgetId = 0xDEAD0000;
};

}  // namespace kelidra
