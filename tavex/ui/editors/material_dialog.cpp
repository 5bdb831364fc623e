#include "tavex/ui/editors/material_dialog.h"

#include "classlib/popup.h"
#include "macshim/quickdraw/quickdraw.h"
#include "tavex/app/document/material_undo.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/interchange/image_file_request.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/geometry/image_maps.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/editors/bump_map_maker.h"
#include "tavex/ui/panes/color_swatch.h"
#include "tavex/ui/panes/sliders.h"
#include "tavex/ui/support/centred_alerts.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/dialog_commands.h"
#include "tavex/ui/support/popup_menus.h"

namespace {

constexpr int16_t kDialog = 144;
enum DialogItem : int32_t { kObjects = 3, kMaterials = 28, kForAll = 40, kTextureMap = 10 };

bool gChangeAllMaterials = false;  // stays for the next time

struct SliderSetting {
    int32_t item;
    float least, greatest, step;
    float& (*of)(MaterialRecord& material);
    bool canBeShared = false;
    float mirroredAt = 0;  // shown is what is missing to this; 0: the number itself
};
constexpr SliderSetting kSliders[] = {
    {22, 0, 1, 0.01f, [](MaterialRecord& material) -> float& { return material.TextureColor[3]; }, true},
    {21, -1, 1, 0.01f, [](MaterialRecord& material) -> float& { return material.bumpStrength; }, true},
    {36, 0, 1, 0.01f, [](MaterialRecord& material) -> float& { return material.reflectionStrength; }, true},
    {23, 1, 100, 1, [](MaterialRecord& material) -> float& { return material.NsExponent; }, false, 101},
    {48, 0, 1, 0.01f, [](MaterialRecord& material) -> float& { return material.tMin; }},
    {50, 0, 1, 0.01f, [](MaterialRecord& material) -> float& { return material.tMax; }},
    {52, 0, 10, 0.02f, [](MaterialRecord& material) -> float& { return material.tExpo; }},
};
float Mirrored(const SliderSetting& slider, float value) {
    return slider.mirroredAt != 0 ? slider.mirroredAt - value : value;
}

constexpr struct {
    int32_t item, command;
    float (MaterialRecord::*color)[4];
} kColors[] = {{20, 1271, &MaterialRecord::KdColor},
               {19, 1272, &MaterialRecord::KsColor},
               {25, 1377, &MaterialRecord::KaColor},
               {39, 1474, &MaterialRecord::ReflectionColor}};

constexpr struct {
    int32_t item;
    MaterialFlag flag;
    bool isInverted = false, canBeShared = false;
} kFlags[] = {{26, kKsIgnoreTexture, true, true}, {37, kReflectThruLights}, {41, kReflectThruKd}};

constexpr struct {
    int32_t item, addCommand;
    int32_t MaterialRecord::*place;
    bool isBump = false;
} kMaps[] = {{kTextureMap, 1221, &MaterialRecord::textureIndex},
             {6, 1222, &MaterialRecord::bumpIndex, true},
             {33, 1473, &MaterialRecord::reflectionIndex},
             {44, 1476, &MaterialRecord::transparencyIndex}};

RGBColor ToRGB(const float color[4]) {
    const auto channel = [&](int i) { return uint16_t(std::clamp(color[i] * color[3], 0.0f, 1.0f) * 65535); };
    return {channel(0), channel(1), channel(2)};
}

bool HasOwnMaterials(const actor& object) {
    if (!object.materials || object.HasBaseName("UNIVERSE")) return false;
    if (object.HasFlag(kActorHidden) && !object.HasBaseName("GROUND")) return false;
    return object.IsKindOf(kAnyProp) || object.HasFlag(kActorCustomMaterial);
}

}  // namespace

template <typename T>
T* TUISmoothParmsDLOGDirector::Item(int32_t item) {
    return Window()->Find<T>(item);
}

void TUISmoothParmsDLOGDirector::Init(TUIDoc* newDocument) {
    document = newDocument;
    CDirector::Init(document);
    RegisterSliders();
    RegisterColorSwatch();
    Build(kDialog);
    const Restoring filling(isFilling, true);
    for (const SliderSetting& slider : kSliders)
        Item<CQuenfaSlider>(slider.item)->SetRange(slider.least, slider.greatest, slider.step);
    Item<CControl>(kForAll)->SetValue(gChangeAllMaterials);
    ListObjects();
    ShowObjects();
    ShowMapNames();
    ShowMaterials();
}

// ---- What can be edited

MaterialRecord* TUISmoothParmsDLOGDirector::Object::Chain(bool presets) const {
    if (body) return presets ? body->presetMaterials : body->materials;
    return presets ? prop->presetMaterials : prop->materials;
}

void TUISmoothParmsDLOGDirector::ListObjects() {
    const auto add = [this](std::string name, figure* body, actor* prop) {
        Object object = {std::move(name), body, prop, {}};
        for (const MaterialRecord* material = object.Chain(false); material; material = material->next)
            object.materials.push_back(*material);
        objects.push_back(std::move(object));
    };
    for (figure* body : document->figures)
        add(body->IsDisplayOn() ? body->displayName : "(" + body->displayName + ")", body, nullptr);
    figureCount = objects.size();
    document->ForEachActor([&](actor* object) {
        if (HasOwnMaterials(*object)) add(object->displayName, nullptr, object);
    });

    // The chosen object, else the figure, else the ground.
    const auto isChosen = [this](const Object& object) { return object.prop && object.prop == gCurrentActor; };
    const auto isCurrentFigure = [this](const Object& object) {
        return object.body && object.body == document->currentFigure;
    };
    const auto isGround = [](const Object& object) { return object.prop && object.prop->HasBaseName("GROUND"); };
    auto found = std::ranges::find_if(objects, isChosen);
    if (found == objects.end()) found = std::ranges::find_if(objects, isCurrentFigure);
    if (found == objects.end()) found = std::ranges::find_if(objects, isGround);
    shownObject = found == objects.end() ? 0 : size_t(found - objects.begin());
}

void TUISmoothParmsDLOGDirector::ShowObjects() {
    std::vector<std::string> names;
    for (const Object& object : objects) names.push_back(object.name);
    const bool isDivided = figureCount > 0 && figureCount < objects.size();
    if (isDivided) names.insert(names.begin() + ptrdiff_t(figureCount), "");
    const bool isBehindLine = isDivided && shownObject >= figureCount;
    PopupPaneFill(Item<CPopupPane>(kObjects), names, objects.empty() ? 0 : int(shownObject) + 1 + isBehindLine);
}

void TUISmoothParmsDLOGDirector::ShowMapNames() {
    constexpr int16_t kNone = 4;
    for (const auto& map : kMaps) {
        std::vector<std::string> names = {GetIndexedString(kTitleTexts, kNone)};
        const int count = map.isBump ? gImageMaps.BumpMapCount() : gImageMaps.TextureMapCount();
        for (int place = 2; place <= count; ++place)
            names.push_back((map.isBump ? gImageMaps.BumpMapAt(place) : gImageMaps.TextureMapAt(place))->name);
        PopupPaneFill(Item<CPopupPane>(map.item), names, 1);
    }
}

void TUISmoothParmsDLOGDirector::ShowMaterials() {
    std::vector<std::string> names;
    if (!objects.empty())
        for (const MaterialRecord& material : objects[shownObject].materials)
            names.push_back(DisplayMaterialName(material.name));
    shownMaterial = 0;
    PopupPaneFill(Item<CPopupPane>(kMaterials), names, names.empty() ? 0 : 1);
    ShowMaterial();
}

MaterialRecord* TUISmoothParmsDLOGDirector::Shown() {
    if (objects.empty() || shownMaterial >= objects[shownObject].materials.size()) return nullptr;
    return &objects[shownObject].materials[shownMaterial];
}

void TUISmoothParmsDLOGDirector::ShowMaterial() {
    changes.clear();
    MaterialRecord* material = Shown();
    if (!material) return;
    const Restoring filling(isFilling, true);
    for (const SliderSetting& slider : kSliders)
        Item<CQuenfaSlider>(slider.item)->SetValue(Mirrored(slider, slider.of(*material)));
    for (const auto& color : kColors) Item<CColorSwatch>(color.item)->SetColor(ToRGB(material->*color.color));
    for (const auto& box : kFlags)
        Item<CControl>(box.item)->SetValue(((material->flags & box.flag) != 0) != box.isInverted);
    for (const auto& map : kMaps) Item<CPopupPane>(map.item)->SetValue(int16_t(std::max(material->*map.place, 1)));
}

// ---- Changes

bool TUISmoothParmsDLOGDirector::IsForAll() {
    return Item<CControl>(kForAll)->GetValue() != 0;
}

void TUISmoothParmsDLOGDirector::Change(int32_t item, const Setting& change, bool canBeShared) {
    MaterialRecord* material = Shown();
    if (!material) return;
    change(*material);
    if (!canBeShared) return;
    changes[item] = change;
    if (IsForAll()) ShareChanges();
}

void TUISmoothParmsDLOGDirector::ShareChanges() {
    for (const auto& [item, change] : changes)
        for (MaterialRecord& material : objects[shownObject].materials) change(material);
}

void TUISmoothParmsDLOGDirector::ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {
    if (isFilling) return;
    const auto* pane = dynamic_cast<CPane*>(provider);
    const int32_t item = pane ? pane->id : 0;
    if (reason == kPopupChosen && (item == kObjects || item == kMaterials)) {
        const auto chosen = size_t(*static_cast<int16_t*>(info) - 1);
        if (item == kMaterials) {
            shownMaterial = chosen;
            return ShowMaterial();
        }
        const bool isBehindLine = figureCount > 0 && chosen > figureCount;
        shownObject = chosen - isBehindLine;
        return ShowMaterials();
    }
    if (item == kForAll) {
        gChangeAllMaterials = IsForAll();
        return gChangeAllMaterials ? ShareChanges() : void();
    }
    for (const SliderSetting& slider : kSliders) {
        if (slider.item != item) continue;
        const float value = Mirrored(slider, Item<CQuenfaSlider>(item)->GetValue());
        return Change(
            item, [&slider, value](MaterialRecord& material) { slider.of(material) = value; }, slider.canBeShared);
    }
    for (const auto& box : kFlags) {
        if (box.item != item) continue;
        const bool isSet = (Item<CControl>(item)->GetValue() != 0) != box.isInverted;
        return Change(
            item,
            [&box, isSet](MaterialRecord& material) {
                material.flags = isSet ? material.flags | box.flag : material.flags & ~box.flag;
            },
            box.canBeShared);
    }
    for (const auto& map : kMaps) {
        if (map.item != item || reason != kPopupChosen) continue;
        const int32_t place = *static_cast<int16_t*>(info);
        return Change(
            item, [&map, place](MaterialRecord& material) { material.*map.place = place; }, true);
    }
    CDLOGDirector::ProviderChanged(provider, reason, info);
}

void TUISmoothParmsDLOGDirector::AskForColor(int32_t command) {
    for (const auto& color : kColors) {
        if (color.command != command || !Shown()) continue;
        auto* swatch = Item<CColorSwatch>(color.item);
        if (!swatch->AskForColor()) return;
        const RGBColor& chosen = swatch->GetColor();
        const float parts[] = {float(chosen.red) / 65535, float(chosen.green) / 65535, float(chosen.blue) / 65535, 1};
        std::ranges::copy(parts, Shown()->*color.color);
    }
}

void TUISmoothParmsDLOGDirector::RevertMaterial() {
    if (!Shown()) return;
    const MaterialRecord* preset = objects[shownObject].Chain(true);
    for (size_t i = 0; preset && i < shownMaterial; ++i) preset = preset->next;
    if (!preset) return;
    CopyMaterial(Shown(), *preset);
    ShowMaterial();
}

void TUISmoothParmsDLOGDirector::AddImage(int32_t command) {
    constexpr int16_t kIsListed = 153;
    const auto& map = *std::ranges::find(kMaps, command, [](const auto& each) { return each.addCommand; });
    const auto nameOf = [](const std::string& path) { return path.substr(path.find_last_of('\\') + 1); };
    const auto isListed = [&map](const std::string& name) {
        return (map.isBump ? gImageMaps.FindBumpMap(name) : gImageMaps.FindTextureMap(name)) != 0;
    };

    CImageFileRequest request;
    request.offersBumpMaps = map.isBump;
    std::string path;
    if (request.AskOpenFile(path) != kImageDone) return;
    if (isListed(nameOf(path))) return void(StopAlertCentered(kIsListed));
    const bool isBumpMap = StrEqualNoCase(SetPathExtension(path, "bum"), path);
    if (map.isBump && !isBumpMap) {
        if (!MakeBumpMap(path, Window())) return;
        if (isListed(nameOf(path))) return void(StopAlertCentered(kIsListed));
    }
    const int place =
        map.isBump ? gImageMaps.AddBumpMap(nameOf(path), path) : gImageMaps.AddTextureMap(nameOf(path), path);
    Change(
        map.item, [&map, place](MaterialRecord& material) { material.*map.place = place; }, true);

    const Restoring filling(isFilling, true);
    ShowMapNames();
    const std::map<int32_t, Setting> changed = changes;
    ShowMaterial();
    changes = changed;
}

void TUISmoothParmsDLOGDirector::StoreInScene() {
    auto* task = new TUIMaterialTask(document);
    task->Remember();
    document->NotifyTask(task);
    for (const Object& object : objects) {
        MaterialRecord* material = object.Chain(false);
        for (const MaterialRecord& edited : object.materials) {
            if (!material) break;
            CopyMaterial(material, edited);
            material = material->next;
        }
    }
    document->InvalidateAllForDisplay();
    document->DoCommand(cmdSceneChanged);
    document->DoCommand(cmdEvaluateRedraw);
}

void TUISmoothParmsDLOGDirector::DoCommand(int32_t command, intptr_t extra) {
    switch (command) {
        case cmdAcceptMaterials:
        case cmdOK: StoreInScene(); return EndDialog(cmdOK, false);
        case cmdRevertMaterial: return RevertMaterial();
    }
    if (std::ranges::find(kColors, command, [](const auto& each) { return each.command; }) != std::end(kColors))
        return AskForColor(command);
    if (std::ranges::find(kMaps, command, [](const auto& each) { return each.addCommand; }) != std::end(kMaps))
        return AddImage(command);
    CDLOGDirector::DoCommand(command, extra);
}
