#include "kelidra/shell/explorer/interface_config.h"

#include "kelidra/engine/files/keyed_section.h"
#include "kelidra/engine/files/message_boxes.h"
#include "kelidra/engine/scene/scene.h"
#include "kelidra/shell/explorer/scene_objects_loader.h"
#include "platform/locale.h"

namespace kelidra {

bool ReadFont(CDPFile& file, const CScene& scene) {
    const auto readPictures = [&] {
        const std::string first = scene.dataFolder + file.ReadString();
        const std::string second = scene.dataFolder + file.ReadString();
        if (!LoadInterfaceFont(first, second)) ShowWarning({"CANNOT LOAD", first, second});
    };
    const auto readColour = [&] {
        gDefaultCaptionColour = {uint8_t(file.ReadInt()), uint8_t(file.ReadInt()), uint8_t(file.ReadInt())};
    };
    return ReadKeyedSection(file, "GUI-Font", {{"system", readPictures}, {"color", readColour}});
}

bool ReadCameraViews(CDPFile& file, CameraViews& views) {
    const std::pair<const char*, CameraMove*> named[] = {
        {"custom", &views.custom}, {"bank", &views.bank}, {"closeup", &views.closeUp}, {"upskirt", &views.lower}};
    CameraMove unnamed;
    CameraMove* view = &unnamed;

    const auto readMode = [&] {
        const std::string mode = file.ReadString();
        for (const auto& [name, each] : named) {
            if (host::EqualIgnoringCase(name, mode)) view = each;
        }
    };
    const auto readVector = [&](CVector& vector, bool& given) {
        ReadPosition(file, vector);
        given = true;
    };
    const auto readFocalLength = [&] {
        view->focalLength = file.ReadFloat();
        view->applyFocalLength = true;
    };
    return ReadKeyedSection(file, "GUI-Cam",
                            {{"mode", readMode},
                             {"target", [&] { readVector(view->target, view->applyTarget); }},
                             {"position", [&] { readVector(view->offset, view->applyOffset); }},
                             {"angles", [&] { readVector(view->angles, view->applyAngles); }},
                             {"focale", readFocalLength}});
}

bool ReadTabCircle(CDPFile& file, TabCircle& circle) {
    return ReadKeyedSection(file, "GUI-Custom",
                            {{"start", [&] { file.ReadVector(circle.start); }},
                             {"delta", [&] { file.ReadVector(circle.delta); }},
                             {"center", [&] { ReadPosition(file, circle.centre); }}});
}

bool ReadWidgetPresets(CDPFile& file, CScene& scene, WidgetPresets& presets) {
    WidgetPreset unknownPreset;
    WidgetPreset* preset = &presets.front();
    WidgetType type = WidgetType::None;

    const auto readNumber = [&] {
        const int number = file.ReadInt();
        preset = number >= 0 && number < kPresetCount ? &presets[number] : &unknownPreset;
    };
    const auto readObject = [&] {
        (*preset)[type].templateObject = scene.FindObject(file.ReadString());
        (*preset)[type].materialSlot = gMaterialTable.Find(file.ReadString());
    };
    const auto readSound = [&] {
        const WidgetSound sound = WidgetSoundNamed(file.ReadString());
        (*preset)[type].Sound(sound) = RegisterSound(scene.dataFolder + file.ReadString());
    };
    const bool found = ReadKeyedSection(file, "GUI-Preset",
                                        {{"preset", readNumber},
                                         {"gadget", [&] { type = WidgetTypeNamed(file.ReadString()); }},
                                         {"Object", readObject},
                                         {"Sound", readSound}});
    presets[kTabPreset][WidgetType::Title].brushFlags = kBrushOwnsMaterial;  // a tab shows a picture, no caption
    return found;
}

bool ReadDialogTexts(CDPFile& file, DialogTexts& texts) {
    return ReadKeyedSection(
        file, "GUI-Dialog",
        {TextKey(file, "QUIT", texts.quit), TextKey(file, "CONFIRM", texts.confirm),
         TextKey(file, "OVERWRITE", texts.overwrite), TextKey(file, "DISCARD", texts.discard),
         TextKey(file, "NOFILE", texts.noFile), TextKey(file, "YESNO", texts.yesNo), TextKey(file, "OK", texts.ok)});
}

}  // namespace kelidra
