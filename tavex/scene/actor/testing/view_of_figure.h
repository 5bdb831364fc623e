// The standard figure before a camera, drawn through a render context into a picture, for tests that look
// at what is drawn.
#pragma once

#include "tavex/render/context/render_context.h"
#include "tavex/render/context/testing/picture.h"
#include "tavex/scene/actor/view_drawing.h"
#include "tavex/scene/deform/testing/standard_figure.h"
#include "tavex/scene/props/camera.h"

class ViewOfFigure {
  public:
    ViewOfFigure(int width, int height) : picture(width, height), keptContext(gCurrentRenderContext, &context) {
        CUniverse& scene = test.scene;
        scene.SetViewRect(0, 0, height, width);
        eye = NewObject<camera>(kCameraType, &scene);
        scene.AddActor(eye, false);
        eye->SetInternalName("MAIN_CAMERA");
        eye->Init(2, 2);
        eye->CreateTransformChannels();
        eye->FindChannelById(kTranslateYId)->SetValue(0.36f);
        eye->FindChannelById(kTranslateZId)->SetValue(-0.35f);
        for (actor* part : scene.currentFigure->actors) part->WeldTo(part->parent);
        scene.currentCamera = eye;
        scene.UpdateAll();

        const TVLPixelMap map = picture.Map();
        context.AttachTarget(&map);
        context.CreateZBuffer();
        context.SyncTarget();
        context.lights.resize(2);
        context.lights[0].direction = Normalized({0.5f, 0.6f, 1});
        context.lights[1].direction = Normalized({-1, 0.3f, 0.2f});
        context.lights[1].color = {0.3f, 0.35f, 0.4f};
        for (MaterialRecord* material = scene.currentFigure->materials; material; material = material->next) {
            const Vector3 colour =
                std::string_view(material->name) == "skin" ? Vector3{0.85f, 0.65f, 0.55f} : Vector3{0.35f, 0.3f, 0.3f};
            for (int i = 0; i < 3; ++i) {
                material->KdColor[i] = colour[i];
                material->KsColor[i] = 0.15f;
            }
        }
    }

    void Draw(int style) {
        test.scene.displayStyle = style;
        test.scene.InvalidateAllForDisplay();
        context.SetBackgroundColor(ColourFloats(gBackgroundColor));
        context.Clear(nullptr);
        eye->RenderView();
    }

    StandardFigure test;
    TestPicture picture;
    TVLRenderContext context;
    Restoring<TVLRenderContext*> keptContext;
    camera* eye;
};
