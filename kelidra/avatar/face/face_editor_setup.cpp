// The face editor's panel, as the scene file describes it.
#include "kelidra/avatar/avatar_maker.h"
#include "kelidra/avatar/face/face_editor.h"
#include "kelidra/engine/files/keyed_section.h"
#include "kelidra/engine/files/message_boxes.h"
#include "kelidra/engine/scene/scene.h"
#include "kelidra/shell/gadgets/pointer_gadget.h"

namespace kelidra {
namespace {

constexpr const char* kSection = "PhotoEdit";

}  // namespace

CFaceEditorGadget* CreateFaceEditor(CGadgetManager& manager, CScene& scene, CDPFile& sceneFile) {
    if (manager.FindGadget(CFaceEditorGadget::kName) || !sceneFile.FindSection(kSection)) return nullptr;
    auto editor = std::make_unique<CFaceEditorGadget>(&manager, scene);
    if (!editor->manager || !editor->Configure(sceneFile)) return nullptr;
    editor->Activate();  // a face that comes from a save file is tinted and taken off before the panel was ever open
    return editor.release();
}

bool CFaceEditorGadget::Configure(CDPFile& sceneFile) {
    pointer = manager->Find<CPointerGadget>();
    if (pointer) pointer->SetPicking(true);
    if (!AddEntry(sceneFile)) return false;
    if (!panel || !ReadSettings(sceneFile)) {
        CPanel* tab = manager->FindByClass<CMenuGadget>(kTabMenu)->FindPanel(kFaceTab);
        tab->RemoveWidgetById(kEntry);
        return false;
    }

    colourPicker = panel->Add<CColorPickerWidget>(WidgetType::PickRgb, "", kColourPicker,
                                                  manager->FindGadget(CAvatarMakerGadget::kName), kEventFaceColour);
    colourPicker->Conceal();
    colourPicker->SetRgb(255, 255, 255);
    fitting.grid = configuredGrid;
    fitting.Restart();
    return true;
}

bool CFaceEditorGadget::AddEntry(CDPFile& sceneFile) {
    const auto readTitle = [&] {
        if (title.empty()) title = sceneFile.ReadString();
    };
    ReadKeyedSection(sceneFile, kSection, {{"TITLE", readTitle}});
    auto* tabs = manager->FindByClass<CMenuGadget>(kTabMenu);
    CPanel* tab = tabs && !title.empty() ? tabs->FindPanel(kFaceTab) : nullptr;
    if (!tab) return false;
    panel = tab->Add<CButtonListWidget>(WidgetType::ButtonList, title, kEntry, this, kEntry)->SubPanel();
    return true;
}

bool CFaceEditorGadget::ReadSettings(CDPFile& file) {
    const auto button = [&](std::string_view key, uint32_t id, WidgetType type = WidgetType::Button) {
        return KeyReader{key, [=, this, &file] { panel->AddWidget(type, file.ReadString(), id, this, kEntry); }};
    };
    const auto modeButton = [&](uint32_t id, std::span<std::string> captions) {
        for (std::string& caption : captions) caption = file.ReadString();
        panel->AddWidget(WidgetType::Button, captions[0], id, this, kEntry);
    };
    const auto readGrid = [&] {
        const std::string path = scene.dataFolder + file.ReadString();
        if (!configuredGrid.Read(path)) ShowWarning({"Cannot read the face grid", path});
    };
    bool complete = true;
    ReadKeyedSection(file, kSection,
                     {TextKey(file, "Path", photoFolder),
                      TextKey(file, "Shipped", shippedFolder),
                      RawTextKey(file, "SaveTitle", exportTitle),
                      RawTextKey(file, "LoadTitle", importTitle),
                      {"GRID", readGrid},
                      {"MASK", [&] { LoadMask(scene.dataFolder + file.ReadString()); }},
                      {"DISPLAY", [&] { complete &= AddDisplay(); }},
                      {"EDIT", [&] { modeButton(kEdit, editCaptions); }},
                      {"TWIN", [&] { modeButton(kTwin, twinCaptions); }},
                      button("APPLY", kApply),
                      button("IMPORT", kImport),
                      button("EXPORT", kExport),
                      button("RESET", kReset),
                      button("INOUT", kImportOrExport, WidgetType::BiBool),
                      button("EXEC", kResetOrApply, WidgetType::BiBool)});
    return complete;
}

bool CFaceEditorGadget::AddDisplay() {
    display = panel->AddWidget(WidgetType::Bitmap, "Display", kDisplay, this, kEntry);
    CTexture* texture = display->brush->Target();
    if (!texture) return false;
    photoTexture = std::make_shared<CTexture>(*texture);
    photo.Create(texture->width, texture->height, true, 0, 0, 0, 255);
    CopyTextureToImage(photo, *texture);
    return true;
}

void CFaceEditorGadget::LoadMask(const std::string& path) {
    if (!mask.LoadFile(path)) return ShowWarning({"Cannot read the picture", path});
    mask.FromGrey(mask.Red(), kAlphaPlane, 1, mask.Width(), mask.Height());
}

}  // namespace kelidra
