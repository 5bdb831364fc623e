#include "tavex/ui/walk/walk_preview.h"

#include "macshim/quickdraw/quickdraw.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/render/context/render_context.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/view_drawing.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"

class WalkPreview::InFront {
  public:
    explicit InFront(CUniverse* scene)
        : current(gCurrentScene, scene), time(gCurrentAnimController, scene ? scene->animController.get() : nullptr) {
        // The preview is as a new scene shows it, on the colours of the open one.
        const RGBColor background = gBackgroundColor, foreground = gForegroundColor, shadow = gShadowColor;
        BeginSceneSettings();
        gBackgroundColor = background, gForegroundColor = foreground, gShadowColor = shadow;
    }
    ~InFront() { settings.PutBack(); }

  private:
    const SceneSettings settings;  // of the open scene
    Restoring<CUniverse*> current;
    Restoring<CAnimController*> time;
    Restoring<ObjectRef<camera>> seenThrough{gCurrentCamera, {}};
    Restoring<uint32_t> fileMode{gSceneIOFlags, kNormalIO};
    Restoring<bool> batch{gBatchUpdate, true}, playing{gAnimationPlaying, false};
    Restoring<Matrix4> view{gViewMatrix, gViewMatrix};
    Restoring<float> nearest{gDepthMin, gDepthMin}, farthest{gDepthMax, gDepthMax};
    Restoring<int32_t> figureType{gCurrentFigureType, gCurrentFigureType};
};

WalkPreview::WalkPreview() {
    const InFront front(nullptr);
    scene = std::make_unique<CUniverse>(nullptr, nullptr);
    const InFront made(scene.get());
    scene->LoadDefaultScene();

    scene->displayStyle = kEdgesOnly;

    constexpr float kAngle = -31;  // the main camera looks from the side
    if (CChannel* yaw = scene->mainCamera ? scene->mainCamera->FindChannelById(kRotateYId) : nullptr)
        yaw->SetForGood(kAngle);
    LookThrough(scene->mainCamera);
}

WalkPreview::~WalkPreview() {
    const InFront front(scene.get());
    scene.reset();
}

WalkPreview::Answer WalkPreview::ReadFigure(const std::string& path) {
    const InFront front(scene.get());
    figure* const before = scene->currentFigure;
    if (scene->ReadFile(path.c_str(), {kNewObjectsIO}) != 0) return Answer::Damaged;
    if (!scene->currentFigure || scene->currentFigure == before) return Answer::NoFigure;
    delete before;
    actor* body = scene->currentFigure->PartNamed("BODY");
    for (const int id : {kTranslateXId, kTranslateYId, kTranslateZId})
        if (CChannel* channel = body ? body->FindChannelById(id) : nullptr) channel->SetForGood(0);
    scene->UpdateAndSolve();
    return Answer::Read;
}

void WalkPreview::LookThrough(camera* chosen) {
    if (!chosen) return;
    scene->HideAllCameras();
    chosen->SetVisible(true);
    scene->currentCamera = chosen;
    chosen->SetViewport(0, 1, 1, 0);
}

void WalkPreview::Draw(CGWorldBuffer& picture) {
    if (!scene->currentFigure || !scene->currentCamera) return;
    const InFront front(scene.get());
    scene->SetViewRect(0, 0, picture.Height(), picture.Width());
    scene->drawingBuffer = &picture;
    scene->UpdateAndSolve();
    picture.BeginDrawing();
    TVLRenderContext& context = *picture.RenderContext();
    context.SetBackgroundColor(ColourFloats(gBackgroundColor));
    context.Clear(nullptr);
    context.lights.clear();
    for (light* source : scene->lights) source->AddToRenderContext();
    scene->currentCamera->RenderView();
    picture.EndDrawing();
    scene->drawingBuffer = nullptr;
}

CWalkView::CWalkView() = default;
CWalkView::~CWalkView() = default;

void CWalkView::SetScene(WalkPreview* shown) {
    preview = shown;
    if (buffer || !shown) return;
    auto made = std::make_unique<CGWorldBuffer>();
    if (made->Create(Width(), Height(), CGWorldBuffer::kWithRenderContext)) buffer = std::move(made);
}

void CWalkView::Draw(const Rect&) {
    if (!preview || !buffer) return;
    preview->Draw(*buffer);
    constexpr RGBColor kBlack = {}, kWhite = {0xFFFF, 0xFFFF, 0xFFFF};
    RGBForeColor(&kBlack);
    RGBBackColor(&kWhite);
    const Rect frame = ToRect(GetFrame());
    buffer->CopyToPort(frame, frame);
}
