#include "tavex/ui/editors/material_dialog.h"

#include "macshim/toolbox.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/interchange/image_file_request.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/geometry/image_maps.h"
#include "tavex/ui/editors/bump_map_maker.h"
#include "tavex/ui/panes/color_swatch.h"
#include "tavex/ui/panes/sliders.h"
#include "tavex/ui/support/centred_alerts.h"
#include "tavex/ui/support/dialog_commands.h"
#include "tavex/ui/support/popup_menus.h"

namespace {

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
} kColors[] = {{20, cmdObjectColour, &MaterialRecord::KdColor},
               {19, cmdHighlightColour, &MaterialRecord::KsColor},
               {25, cmdAmbientColour, &MaterialRecord::KaColor},
               {39, cmdReflectionColour, &MaterialRecord::ReflectionColor}};

constexpr struct {
    int32_t item;
    MaterialFlag flag;
    bool isInverted = false, canBeShared = false;
} kFlags[] = {{26, kKsIgnoreTexture, true, true}, {37, kReflectThruLights}, {41, kReflectThruKd}};

constexpr struct {
    int32_t item, addCommand;
    int32_t MaterialRecord::*place;
    bool isBump = false;
} kMaps[] = {{kTextureMap, cmdAddTextureMap, &MaterialRecord::textureIndex},
             {6, cmdAddBumpMap, &MaterialRecord::bumpIndex, true},
             {33, cmdAddReflectionMap, &MaterialRecord::reflectionIndex},
             {44, cmdAddTransparencyMap, &MaterialRecord::transparencyIndex}};

RGBColor ToRGB(const float color[4]) {
    const auto channel = [&](int i) { return uint16_t(std::clamp(color[i] * color[3], 0.0f, 1.0f) * 65535); };
    return {channel(0), channel(1), channel(2)};
}

bool HasOwnMaterials(const actor& object) {
    if (!object.materials || object.HasBaseName("UNIVERSE")) return false;
    if (object.HasFlag(kActorHidden) && !object.HasBaseName("GROUND")) return false;
    return object.IsKindOf(kAnyProp) || object.HasFlag(kActorCustomMaterial);
}

bool HasFacesOf(const GeomMesh* mesh, std::string_view material) {
    return mesh && std::ranges::any_of(mesh->Elements(), [&](const GeomElement& face) {
               return face.material < mesh->numbMaterials && mesh->materials[face.material].name == material;
           });
}

// An object may have others: one for faces that name none, and those of a figure's hair, which has its own.
bool IsSeen(const MaterialRecord& material, const figure* body, const actor* prop) {
    if (!body) return HasFacesOf(prop->geometry, material.name);
    return std::ranges::any_of(body->actors, [&](const actor* part) {
        return !HasOwnMaterials(*part) && HasFacesOf(part->geometry, material.name);
    });
}

}  // namespace

void TUISmoothParmsDLOGDirector::Init(TUIDoc* newDocument) {
    document = newDocument;
    CDirector::Init(document);
    RegisterSliders();
    RegisterColorSwatch();
    BuildWindow({"DLOG144"});
    StandAside();
    const Restoring quiet(busy, true);
    for (const SliderSetting& slider : kSliders) {
        auto& pane = Item<CQuenfaSlider>(slider.item);
        pane.SetRange(slider.least, slider.greatest, slider.step);
        pane.Connect([&, this] { return Shown() ? Mirrored(slider, slider.of(*Shown())) : 0; },
                     [&, this](float value) {
                         if (Shown()) slider.of(*Shown()) = Mirrored(slider, value);
                     });
    }
    SetItem(kForAll, gChangeAllMaterials);
    ListObjects();
    ShowObjects();
    ShowMapNames();
    ShowMaterials();
}

// The figure is mostly in the middle of the screen, or left of it.
void TUISmoothParmsDLOGDirector::StandAside() {
    constexpr int kEdge = 8;
    const Rect screen = (*GetGrayRgn())->rgnBBox, bounds = window->GetBounds();
    window->Move(std::max(screen.right - (bounds.right - bounds.left) - kEdge, 0), bounds.top);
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
        const std::string owner = object->figure ? ", " + object->figure->displayName : "";
        if (HasOwnMaterials(*object)) add(object->displayName + owner, nullptr, object);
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
    PopupPaneFill(&Item<CPopupPane>(kObjects), names, objects.empty() ? 0 : int(shownObject) + 1 + isBehindLine);
}

void TUISmoothParmsDLOGDirector::ShowMapNames() {
    for (const auto& map : kMaps) {
        std::vector<std::string> names = map.isBump ? gImageMaps.BumpMapNames() : gImageMaps.TextureMapNames();
        names.insert(names.begin(), NoneText());
        PopupPaneFill(&Item<CPopupPane>(map.item), names, 1);
    }
}

void TUISmoothParmsDLOGDirector::ShowMaterials() {
    std::vector<std::string> names;
    offered.clear();
    if (!objects.empty()) {
        const Object& object = objects[shownObject];
        const auto isSeen = [&](const MaterialRecord& each) { return IsSeen(each, object.body, object.prop); };
        const bool hasSeen = std::ranges::any_of(object.materials, isSeen);
        for (size_t i = 0; i < object.materials.size(); ++i) {
            if (hasSeen && !isSeen(object.materials[i])) continue;
            names.push_back(DisplayMaterialName(object.materials[i].name));
            offered.push_back(i);
        }
    }
    shownMaterial = offered.empty() ? 0 : offered[0];
    PopupPaneFill(&Item<CPopupPane>(kMaterials), names, !names.empty());
    Refresh();
}

MaterialRecord* TUISmoothParmsDLOGDirector::Shown() {
    if (objects.empty() || shownMaterial >= objects[shownObject].materials.size()) return nullptr;
    return &objects[shownObject].materials[shownMaterial];
}

void TUISmoothParmsDLOGDirector::Refresh() {
    const MaterialRecord* material = Shown();
    if (!material) return;
    const Restoring quiet(busy, true);
    for (const SliderSetting& slider : kSliders) Item<CQuenfaSlider>(slider.item).ReadValue();
    for (const auto& color : kColors) Item<CColorSwatch>(color.item).SetColor(ToRGB(material->*color.color));
    for (const auto& box : kFlags) SetItem(box.item, ((material->flags & box.flag) != 0) != box.isInverted);
    for (const auto& map : kMaps) SetItem(map.item, std::max(material->*map.place, 1));
}

// ---- Changes

// Sliders, colours and maps are in the shown material since they were changed: what the panes cannot show exactly
// stays as it is.
void TUISmoothParmsDLOGDirector::StoreMaterial() {
    gChangeAllMaterials = IsOn(kForAll);
    MaterialRecord* const shown = Shown();
    if (!shown) return;
    for (MaterialRecord& material : objects[shownObject].materials) {
        if (&material != shown && !gChangeAllMaterials) continue;
        for (const auto& box : kFlags) {
            if (&material != shown && !box.canBeShared) continue;
            material.flags = IsOn(box.item) != box.isInverted ? material.flags | box.flag : material.flags & ~box.flag;
        }
        for (const SliderSetting& slider : kSliders)
            if (slider.canBeShared) slider.of(material) = slider.of(*shown);
        for (const auto& map : kMaps) material.*map.place = shown->*map.place;
    }
}

void TUISmoothParmsDLOGDirector::ValueChanged(const ItemValue& value, int32_t item) {
    for (const auto& map : kMaps) {
        if (map.item != item || !Shown()) continue;
        for (MaterialRecord& material : objects[shownObject].materials)
            if (&material == Shown() || IsOn(kForAll)) material.*map.place = value.value;
    }
    if (item != kObjects && item != kMaterials) return;
    StoreMaterial();
    const auto chosen = size_t(value.value - 1);
    if (item == kMaterials) {
        shownMaterial = offered[chosen];
        return Refresh();
    }
    const bool isBehindLine = figureCount > 0 && chosen > figureCount;
    shownObject = chosen - isBehindLine;
    ShowMaterials();
}

void TUISmoothParmsDLOGDirector::AskForColor(int32_t command) {
    for (const auto& color : kColors) {
        if (color.command != command || !Shown()) continue;
        auto* swatch = &Item<CColorSwatch>(color.item);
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
    Refresh();
}

void TUISmoothParmsDLOGDirector::AddImage(int32_t command) {
    const auto& map = *std::ranges::find(kMaps, command, [](const auto& each) { return each.addCommand; });
    const auto nameOf = [](const std::string& path) { return path.substr(path.find_last_of('\\') + 1); };

    CImageFileRequest request;
    request.EnableOwnBitmapFormat(map.isBump);
    request.message = map.isBump ? "Add bump map" : "Add texture";
    std::string path;
    if (request.AskOpenFile(path) != kImageDone) return;
    const bool isBumpMap = StrEqualNoCase(SetPathExtension(path, "bum"), path);
    if (map.isBump && !isBumpMap && !MakeBumpMap(path)) return;
    gImageMaps.ReleaseImages();  // what is chosen once more has been painted on
    const int place =
        map.isBump ? gImageMaps.AddBumpMap(nameOf(path), path) : gImageMaps.AddTextureMap(nameOf(path), path);
    if (Shown()) Shown()->*map.place = place;
    StoreMaterial();
    ShowMapNames();
    Refresh();
}

void TUISmoothParmsDLOGDirector::StoreInScene() {
    document->BeginUndoStep();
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
        case cmdOK: StoreMaterial(), StoreInScene(); return EndDialog(cmdOK, false);
        case cmdRevertMaterial: return RevertMaterial();
    }
    if (std::ranges::find(kColors, command, [](const auto& each) { return each.command; }) != std::end(kColors))
        return AskForColor(command);
    if (std::ranges::find(kMaps, command, [](const auto& each) { return each.addCommand; }) != std::end(kMaps))
        return AddImage(command);
    CDLOGDirector::DoCommand(command, extra);
}
