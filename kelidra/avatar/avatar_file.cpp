// The sections of an avatar file (.mib): its models, items, shape presets and gestures. The world opens the file.
#include "kelidra/avatar/avatar_maker.h"
#include "kelidra/avatar/clothes/clothing_packages.h"
#include "kelidra/avatar/shape/presets.h"
#include "kelidra/engine/files/message_boxes.h"
#include "kelidra/engine/files/sectioned_file.h"
#include "platform/locale.h"
#include "platform/ui.h"

namespace kelidra {

bool CAvatarMakerGadget::SaveSections(CDPFile& file) {
    const std::string& folder = scene->dataFolder;
    file.AddSection("MODEL");
    file.WriteLine(Quoted(StringAfterPrefix(folder, modelPath)));
    file.AddSection("AVATAR");
    file.WriteLine(Quoted(StringAfterPrefix(folder, avatarPath)));
    assembler.WriteBank(file, folder);

    for (const MichuSlot* preset = michu->FirstSlot(); preset; preset = michu->NextSlot(*preset)) {
        for (const auto& deformation : preset->deformations) {
            if (deformation->changed) SaveModifiedDeformation(*deformation, "Save MODIFIED deformation as ...");
        }
    }
    michu->WriteSection(file, folder);
    return WriteSaveExtras(file);
}

void CAvatarMakerGadget::SaveModifiedDeformation(CDeformation& deformation, const std::string& title) {
    host::FileDialog dialog{.title = title,
                            .name = deformation.name,
                            .folder = GetFileFolder(deformation.path.empty() ? lastPresetPath : deformation.path),
                            .filters = {{"D\351formations (*.dfm)", {"dfm"}}}};
    if (!host::AskForFileToSave(dialog)) return;
    if (!deformation.Write(dialog.path, assembler.Assembled())) return ShowWarning({"CANNOT SAVE", dialog.path});
    lastPresetPath = dialog.path;
}

void CAvatarMakerGadget::LoadSections(CDPFile& file) {
    ReadModelSection(file);
    if (file.FindSection("AVATAR")) {
        const std::string fileName = file.ReadString();
        avatarPath = fileName.empty() ? "" : scene->dataFolder + fileName;
    }
    ClearSaveExtras();
    ReadSaveExtras(file);
    for (file.FindSection("SAPFILE"); !file.EndOfSection(); file.NextLine()) {
        fileMan->AddPackage(scene->dataFolder + file.ReadString(), false);
    }
    assembler.ClearActive();
    michu->Clear();
    fileMan->ForgetPresets();
    MergeSections(file);
}

void CAvatarMakerGadget::ReadModelSection(CDPFile& file) {
    file.FindSection("MODEL");
    const std::string path = scene->dataFolder + file.ReadString();
    if (hasConfiguredModel || host::EqualIgnoringCase(path, chosenModelPath)) return;
    if (chosenModelPath.empty() || AskYesNo({"Remplace model", chosenModelPath, "par", path})) ChooseModel(path);
}

void CAvatarMakerGadget::MergeSections(CDPFile& file) {
    assembler.ReadBank(file, scene->dataFolder);
    michu->ReadSection(file, scene->dataFolder, assembler.Assembled());
    RefreshModel(true);
}

}  // namespace kelidra
