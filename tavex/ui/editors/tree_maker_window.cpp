#include "tavex/ui/editors/tree_maker_window.h"

#include "macshim/toolbox.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/object_factory.h"
#include "tavex/scene/props/base_prop.h"
#include "tavex/ui/panes/sliders.h"
#include "tavex/ui/support/dialog_commands.h"

namespace {

constexpr char kMaterial[] = "hair";

constexpr struct {
    const char* label;
    float least, greatest, step, exponent;
    float BranchParameters::*value;  // null: the density, a whole number
} kParameters[] = {
    {"Density", 0, 200, 1, 1, nullptr},
    {"LengthScale", 0, 10, 1, 2, &BranchParameters::LengthScale},
    {"subLevels", 1, 8, 1, 1, &BranchParameters::subLevels},
    {"Shrink", 0.001f, 2, 0.01f, 2, &BranchParameters::Shrink},
    {"PtsPerSec", 1, 20, 1, 1, &BranchParameters::PtsPerSec},
    {"SpiralMin", -150, 150, 1, 1, &BranchParameters::SpiralMin},
    {"SpiralMax", -150, 150, 1, 1, &BranchParameters::SpiralMax},
    {"SwerveMin", -150, 150, 1, 1, &BranchParameters::SwerveMin},
    {"SwerveMax", -150, 150, 1, 1, &BranchParameters::SwerveMax},
    {"Upfactor", -1, 1, 0.01f, 1, &BranchParameters::Upfactor},
    {"Stray", 0, 1, 0.01f, 1, &BranchParameters::Stray},
    {"SubPosMin", 0, 1, 0.01f, 1, &BranchParameters::SubPosMin},
    {"SubPosMax", 0, 1, 0.01f, 1, &BranchParameters::SubPosMax},
    {"Seed", 0, 1000, 1, 1, &BranchParameters::Seed},
    {"Droop", 0, 1, 0.01f, 1, &BranchParameters::Droop},
};

// A click or a key that cancels. Both are handled when the growth has stopped.
bool UserWantsToStop() {
    constexpr int kEscape = 27, kBranches = 10000;  // that grow between two looks at the input
    static int asked = 0;
    if (++asked % kBranches) return false;
    StillDown();  // collects what the user has done
    EventRecord event;
    if (OSEventAvail(mDownMask, &event)) return true;
    if (!OSEventAvail(keyDownMask, &event)) return false;
    const int key = event.message & 0xFF;
    return key == kEscape || (event.modifiers & cmdKey && (key == '.' || key == '`'));
}

}  // namespace

void CTreeMaker::Init(CDirectorOwner* document) {
    CFloatDirector::Init(document);
    RegisterSliders();
    BuildWindow(kView);
    grower.isCancelled = UserWantsToStop;
    grower.passDone = [this] { ShowPass(); };
    AddSliders(Item<CWidgetField>(kSliders));
}

void CTreeMaker::AddSliders(CWidgetField& field) {
    BranchParameters& parameters = grower.parameters;
    for (const auto& each : kParameters) {
        field.AddSlider(
            each.label, each.least, each.greatest, each.step, each.exponent,
            [&] { return each.value ? parameters.*each.value : float(parameters.Density); },
            [&, this](float value) {
                each.value ? parameters.*each.value = value : float(parameters.Density = int(value));
                Regrow();
            });
    }
}

void CTreeMaker::Grow() {
    TUIDoc* document = gTavex->document;
    if (!document || !gCurrentActor || !gCurrentActor->geometry) return;
    const std::string name = "Hair 1";
    source = gCurrentActor;
    auto* made = NewObject<prop>(kPropType, document, document->listener);
    made->Reset();
    made->SetInternalName(source->figure ? name + ":" + std::to_string(source->figure->number) : name);
    made->CreateTransformChannels();
    made->SetParent(source);
    source->figure ? source->figure->AddActor(made) : document->AddActor(made, true, true);
    made->SetDisplayName(name);
    document->MakeActorNameUnique(made, false);
    made->SetGeometrySource(kGeomCustom);
    GeomMaterial hair;
    strcpy(hair.name, kMaterial);
    made->AddMaterial(&hair);
    MaterialRecord *look = nullptr, *preset = nullptr;
    if (source->figure) source->figure->FindMaterial(hair.name, &look, &preset);
    if (look) CopyMaterial(hair.material, *look);
    if (look) CopyMaterial(hair.presetMaterial, *look);
    made->UpdateTransforms();
    strands = made;
    document->RebuildActorMenu();
    document->DoCommand(cmdSceneChanged);
    Regrow();
}

// Nothing happens before the first growth, nor after its objects are gone.
void CTreeMaker::Regrow() {
    if (!source || !strands) return;
    grower.SetSourceMesh(source->geometry);
    grower.Regrow();
}

void CTreeMaker::ShowPass() {
    GeomMesh* mesh = CopyGeomMesh(grower.Output());
    if (!mesh || !strands) return DisposeGeomMesh(mesh);
    GeomAddMaterial(mesh, kMaterial);
    strands->SetGeometry(mesh);
    strands->scene->Notify(cmdEvaluateRedraw);
}

void CTreeMaker::DoCommand(int32_t command, intptr_t extra) {
    if (command == cmdGrowBranches) return Grow();
    CFloatDirector::DoCommand(command, extra);
}
