#include "tavex/app/document/tui_doc.h"
#include "tavex/app/document/unknown_change.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/universe/scene_state.h"
#include "tavex/ui/modes/mode_palette.h"

bool gHasUnknownChange = false;

namespace {

class ChangeTask : public CTask {
  public:
    ChangeTask(TUIDoc* document, std::unique_ptr<SceneChange> change, actor* chosenBefore)
        : CTask(kChangeName), document(document), change(std::move(change)), chosenBefore(chosenBefore) {}
    void Undo() override { document->Exchange(*change, chosenBefore); }

  private:
    static constexpr int16_t kChangeName = 7;  // in the list of undo names
    TUIDoc* document;
    std::unique_ptr<SceneChange> change;
    ObjectRef<actor> chosenBefore;
};

}  // namespace

void TUIDoc::BeginUndoStep() {
    EndUndoStep();
    beforeStep = std::make_unique<SceneState>(*this);
    chosenBefore = gCurrentActor;
    wasDirtyBefore = dirty;
}

void TUIDoc::EndUndoStep() {
    const std::unique_ptr<SceneState> before = std::move(beforeStep);
    const bool hasUnknownChange = std::exchange(gHasUnknownChange, false);
    if (!before) return hasUnknownChange ? ForgetUndo() : void();
    if (auto change = before->WhatHasChanged())
        NotifyTask(new ChangeTask(this, std::move(change), chosenBefore));
    else
        dirty = dirty && wasDirtyBefore;
}

void TUIDoc::TakeBackUndoStep() {
    const std::unique_ptr<SceneState> before = std::move(beforeStep);
    if (!before) return;
    if (const auto change = before->WhatHasChanged()) Exchange(*change, chosenBefore);
    dirty = wasDirtyBefore;
    gHasUnknownChange = false;
}

void TUIDoc::ForgetUndo() {
    beforeStep = nullptr;
    NotifyTask(nullptr);
}

// What was chosen before is chosen again where the present choice goes, but no camera: the view would go to it.
void TUIDoc::Exchange(SceneChange& change, actor* before) {
    const camera* const eye = currentCamera;
    change.Exchange();
    RebuildActorMenu();
    const auto isGone = [&](actor* object) { return object && !object->figure && !actors.Contains(object); };
    if (eye != currentCamera && gCurrentMode == kCameraMode)
        SelectActor(currentCamera);
    else if (isGone(gCurrentActor))
        SelectActor(before && !isGone(before) && !before->IsKindOf(kCameraType) ? before : currentCamera);
    if (isGone(gLastBodyPart)) ForgetLastBodyPart();  // the group editor would go on with it
    SelectActor(currentActor, Tools::Stay);           // it may be another figure's again
    if (eye != currentCamera) UpdateWindowTitle();
    if (gModes) gModes->RefreshDialValues();
    DoCommand(cmdSceneChanged);
    DoCommand(cmdEvaluateRedraw);
}
