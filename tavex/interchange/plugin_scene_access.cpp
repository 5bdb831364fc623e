// The scene itself for plug-ins that write more than flat tables.
#include <algorithm>
#include <cstring>
#include <memory>

#include "tavex/base/arrays.h"
#include "tavex/interchange/plugin_host.h"
#include "tavex/interchange/suite3d_export.h"
#include "tavex/interchange/suite3d_table.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/geometry/image_maps.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/hierarchy_tree.h"
#include "tavex/scene/universe/universe.h"

namespace {

void CopyText(std::string_view from, std::span<char> to) {
    to[from.copy(to.data(), to.size() - 1)] = 0;
}

// Tells a plug-in's visitor what a walk through the hierarchy comes by.
class CPlugInVisitorAdapter final : public CHierarchyWalker {
  public:
    CPlugInVisitorAdapter(CPlugInSceneAccess* access, PlugInVisitor* visitor) : access(access), visitor(visitor) {}

    int BeginTree(CHierarchyNode*) override { return visitor->StartWalk(access); }
    int EndTree(CHierarchyNode*) override { return visitor->EndWalk(access); }
    int BeginFigure(CHierarchyNode* node) override { return TellFigure(node, &PlugInVisitor::StartFigure); }
    int EndFigure(CHierarchyNode* node) override { return TellFigure(node, &PlugInVisitor::EndFigure); }
    int BeginActor(CHierarchyNode* node) override { return TellActor(node, false); }
    int EndActor(CHierarchyNode* node) override { return TellActor(node, true); }
    int BeginChannels(CHierarchyNode* node) override { return TellChannels(node, &PlugInVisitor::StartChannels); }
    int EndChannels(CHierarchyNode* node) override { return TellChannels(node, &PlugInVisitor::EndChannels); }
    int VisitChannel(CHierarchyNode* node) override {
        CChannel* channel = node->Channel();
        const FigureVisit visit = VisitOf(HierarchyKind::Channel, channel);
        return channel ? visitor->Channel(&visit) : 0;
    }

  private:
    using ActorOperation = int32_t (PlugInVisitor::*)(const ActorVisit*);

    static FigureVisit VisitOf(HierarchyKind kind, CSceneElement* element) {
        FigureVisit visit{.kind = kind, .object = element};
        if (!element) return visit;
        CopyText(element->displayName, visit.displayName);
        CopyText(element->internalName, visit.internalName);
        return visit;
    }

    static ActorVisit VisitOf(actor* object) {
        ActorVisit visit{.kind = HierarchyKind::BodyPart,
                         .mesh = object->geometry,
                         .origin = object->origin,
                         .endPoint = object->endPoint,
                         .orientationMatrix = object->orientationMatrix,
                         .localMatrix = object->localMatrix,
                         .scaleMatrix = object->scaleMatrix,
                         .worldMatrix = object->worldMatrix,
                         .displayMatrix = object->displayMatrix,
                         .actor = object};
        if (object->IsKindOf(kLightType))
            visit.kind = HierarchyKind::Light;
        else if (object->IsKindOf(kCameraType))
            visit.kind = HierarchyKind::Camera;
        else if (object->IsKindOf(kPropType))
            visit.kind = HierarchyKind::Prop;
        CopyText(object->displayName, visit.displayName);
        CopyText(object->internalName, visit.internalName);
        visit.numChildren = int32_t(object->children.GetCount());
        return visit;
    }

    int TellFigure(CHierarchyNode* node, int32_t (PlugInVisitor::*tell)(const FigureVisit*)) {
        const FigureVisit visit = VisitOf(HierarchyKind::Figure, node->Figure());
        return (visitor->*tell)(&visit);
    }

    int TellActor(CHierarchyNode* node, bool isEnd) {
        static constexpr struct {
            HierarchyKind kind;
            ActorOperation start, end;
        } kOperations[] = {
            {HierarchyKind::BodyPart, &PlugInVisitor::StartBodyPart, &PlugInVisitor::EndBodyPart},
            {HierarchyKind::Prop, &PlugInVisitor::StartProp, &PlugInVisitor::EndProp},
            {HierarchyKind::Light, &PlugInVisitor::StartLight, &PlugInVisitor::EndLight},
            {HierarchyKind::Camera, &PlugInVisitor::StartCamera, &PlugInVisitor::EndCamera},
        };
        actor* object = node->Actor();
        if (!object) return 0;
        const ActorVisit visit = VisitOf(object);
        for (const auto& operations : kOperations)
            if (operations.kind == visit.kind) return (visitor->*(isEnd ? operations.end : operations.start))(&visit);
        return 0;
    }

    int TellChannels(CHierarchyNode* node, ActorOperation tell) {
        actor* object = node->Actor();
        if (!object) return 0;
        const ActorVisit visit = VisitOf(object);
        return (visitor->*tell)(&visit);
    }

    CPlugInSceneAccess* access;
    PlugInVisitor* visitor;
};

class SceneAccess final : public CPlugInSceneAccess {
  public:
    explicit SceneAccess(CUniverse& scene) : scene(scene) {}
    ~SceneAccess() override { gImageMaps.SetSizeLimit(0); }  // the scene gets its whole textures back

    int32_t NewScene(int32_t) override { return -1; }
    int32_t GetFrameRate() override { return gCurrentAnimController->framesPerSecond; }
    int32_t GetFrameCount() override { return gCurrentAnimController->FrameCount(); }

    int32_t SetFrame(float frame) override {
        const float last = float(gCurrentAnimController->LastFrame());
        gCurrentAnimController->SetCurrentFrame(std::clamp(frame, 0.0f, std::max(last, 0.0f)), false, false);
        scene.UpdateAndSolve();
        return 0;
    }

    int32_t EnumerateGeometry(TvxGeometryEnumerator* enumerator) override {
        const Restoring receiver(scene.geometryEnumerator, enumerator);
        const auto actors = scene.CollectAllActors();
        for (actor* object : *actors) {
            if (gMemoryFailed) return kDrawingInterrupted;
            if (!object->IsKindOf(kLightType) && object->Draw({})) return -1;
        }
        return 0;
    }

    int32_t WalkHierarchy(PlugInVisitor* visitor) override {
        constexpr uint32_t kEverything = 0x10010E34;
        const HierarchyTree tree = CActorFilter(kEverything).BuildTree(&scene);
        return CPlugInVisitorAdapter(this, visitor).WalkTree(tree.get());
    }

    int32_t GetImageMapRecord(int32_t map, ImageMapFile* file) override {
        return PutRecord(map, gImageMaps.TextureMapCount(), gImageMaps.TextureMapAt(map), file);
    }
    int32_t GetSecondListRecord(int32_t map, ImageMapFile* file) override {
        return PutRecord(map, gImageMaps.BumpMapCount(), gImageMaps.BumpMapAt(map), file);
    }

    int32_t SetMaxTextureSize(int32_t size) override {
        gImageMaps.SetSizeLimit(size);
        return 0;
    }
    int32_t ReleaseImages() override {
        gImageMaps.ReleaseImages();
        return 0;
    }
    int32_t LoadMaterialImages(MaterialRecord* material) override {
        gImageMaps.LoadMaterialImages(material, true, true);
        return 0;
    }

    int32_t SelectTexture(int32_t map, int32_t* width, int32_t* height) override {
        selected = gImageMaps.TextureMapAt(map) ? map : 0;
        if (!selected) return -1;
        const Size size = SizeOfTexture();
        *width = size.width;
        *height = size.height;
        return 0;
    }

    int32_t GetTextureName(char* name) override {
        const ImageMapRecord* map = gImageMaps.TextureMapAt(selected);
        if (!map) return -1;
        CopyText(map->name, {name, 256});
        return 0;
    }

    int32_t ReadTextureRows(int32_t x, int32_t y, int32_t count, int32_t rows, uint8_t* pixels) override;

  private:
    struct Size {
        int32_t width = 1, height = 1;
    };

    static int32_t PutRecord(int32_t number, int32_t count, const ImageMapRecord* map, ImageMapFile* file) {
        if (number < 1 || number > count) return -1;
        if (!file) return -2;
        if (!map) return -3;
        *file = {};
        CopyText(map->path, file->path);
        return 0;
    }

    TVLImage* SelectedImage() const {
        const ImageMapRecord* map = gImageMaps.TextureMapAt(selected);
        return map ? map->image.get() : nullptr;
    }
    Size SizeOfTexture() const;

    CUniverse& scene;
    int32_t selected = 0;  // place of a texture, 0 for none
};

SceneAccess::Size SceneAccess::SizeOfTexture() const {
    const TVLImage* image = SelectedImage();
    return image ? Size{image->Width(), image->Height()} : Size{};
}

int32_t SceneAccess::ReadTextureRows(int32_t x, int32_t y, int32_t count, int32_t rows, uint8_t* pixels) {
    const Size size = SizeOfTexture();
    TVLImage* image = SelectedImage();
    if (!selected || x < 0 || y < 0 || count < 0 || rows < 0) return -1;
    if (image && (int64_t(x) + count > size.width || int64_t(y) + rows > size.height)) return -1;
    if (!image) return std::fill_n(pixels, size_t(count) * rows * 3, 255), 0;
    for (int32_t row = y; row < y + rows; ++row) {
        for (int32_t column = x; column < x + count; ++column) {
            const uint32_t pixel = *image->PixelMap().At<uint32_t>(column, row);
            for (const int shift : {16, 8, 0}) *pixels++ = uint8_t(pixel >> shift);
        }
    }
    return 0;
}

std::unique_ptr<SceneAccess> sceneAccess;

int32_t OpenSceneAccess(SceneAccessInfo* info) {
    SetExportMode(ExportMode::Scene);
    if (!info) return kPlugInBadParameter;
    if (!gCurrentScene || !gCurrentAnimController) return kPlugInCannot;
    sceneAccess = std::make_unique<SceneAccess>(*gCurrentScene);
    *info = {sceneAccess.get(), ExportFrameRange().first, ExportFrameRange().last};
    return kPlugInDone;
}

int32_t CloseSceneAccess() {
    sceneAccess = nullptr;
    return kPlugInDone;
}

}  // namespace

void FillSceneAccessEntries(FileFormat3DSuite& suite) {
    suite.OpenSceneAccess = OpenSceneAccess;
    suite.CloseSceneAccess = CloseSceneAccess;
}
