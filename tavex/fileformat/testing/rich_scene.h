// Something of everything: two figures, one of them with chains, a magnet, a morph target, linked and following dials
// and clothing, besides a lamp, a camera and a prop with a mesh of its own.
#pragma once

#include "tavex/fileformat/blocks.h"
#include "tavex/scene/channels/value_operations.h"
#include "tavex/scene/deform/joint_bend.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/testing/small_figure.h"

inline std::string RichScene() {
    SmallFigure small;
    CUniverse& scene = small.scene;
    small.Part("chest")->SetOrientation(0, 0, 12, true);
    small.Turn("lForeArm", 1, 30);
    small.Part("lForeArm")->FindChannelById(kRotateYId)->SetValueAtFrame(-5, 12);

    actor* shin = small.Part("lShin");
    auto* joint = NewObject<CJointChannel>(kJointChannel);
    const Vector3 centre = shin->origin;
    joint->Setup(small.Part("lThigh"), "bend joint", 1, kJointXId, shin, kChannelHidden, shin->geometry, &centre, 250,
                 200, 100, 80, 0, 0);
    shin->AddChannel(joint);

    actor* head = small.Part("head");
    GeomMeshPtr shape(CopyGeomMesh(head->geometry));
    shape->verts[3].x += 0.123456f;
    shape->verts[3].y += 5e-7f;  // as a deformer leaves it where it moves nothing
    head->AddMorphTarget(shape.get(), "Smile");
    CChannel* smile = head->FindChannelByName("Smile");
    smile->SetValue(0.5f);
    auto follow = std::make_unique<CValueOp>(kValueOpDeltaAdd, &scene);
    follow->SetSource(small.Part("chest")->FindChannelById(kRotateXId));
    follow->delta = 0.25f;
    smile->AddValueOp(std::move(follow));
    CChannel *left = small.Part("lThigh")->FindChannelById(kScaleId),
             *right = small.Part("rThigh")->FindChannelById(kScaleId);
    left->SetLink(right);
    right->SetLink(left);

    inkyChain* leg = small.body->ChainAt(small.body->NewInkyChain());
    leg->SetInternalName("leftLeg");
    leg->SetDisplayName("Left Leg");
    for (const char* part : {"lThigh", "lShin"}) small.body->AddToChain(leg, small.Part(part), false);
    small.body->AddToChain(leg, small.Part("lFoot"), true);
    scene.AddDeformer(small.Part("chest"), "Magnet", kMagnetPropType, kSphereZonePropType);
    scene.BuildDefaultLights();

    small.AddFigure();
    small.body->ConformTo(scene.figures.GetFirst());

    auto* view = NewObject<camera>(kCameraType, &scene);
    view->Init(2, 2);
    view->SetInternalName("MAIN_CAMERA");
    view->SetDisplayName("MAIN_CAMERA");
    view->CreateTransformChannels();
    scene.AddActor(view, true);
    scene.mainCamera = scene.currentCamera = view;
    actor* box = small.NewActor("box", small.root, kPropType);
    box->SetGeometry(NewTube({1, 0, 0}, {1, 1, 0}, 0.3f));
    box->SetGeometrySource(kGeomCustom);
    box->CreateTransformChannels();

    SceneWriter out;
    scene.Write(out);
    return out.Text();
}
