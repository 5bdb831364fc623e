// A prop takes the place of a body part's geometry: a hook in place of a hand.

#include "tavex/app/commands/document_commands.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/ui/dialogs/chooser_dialogs.h"
#include "tavex/ui/support/centred_alerts.h"

namespace {

constexpr int16_t kPropIsDeleted = 149;

void CopyMaterial(MaterialRecord* to, const MaterialRecord* from) {
    if (!to || !from) return;
    MaterialRecord* const next = to->next;
    *to = *from;
    to->next = next;
}

}  // namespace

void TUIDoc::ReplacePart() {
    CReplacePart dialog;
    dialog.Init(this, *this);
    if (dialog.RunModal() != cmdOK) return;
    actor* const prop = dialog.ChosenProp();
    if (!prop || !ReplacePartWith(*prop)) return;

    actor* const part = gCurrentActor;
    NoteAlertCentered(kPropIsDeleted);
    SelectActor(prop);
    DeleteCurrentActor(false);
    SelectActor(part);
    FinishChange(*this);
}

bool TUIDoc::ReplacePartWith(actor& prop) {
    actor* const part = gCurrentActor;
    if (!part || part == &prop || !prop.geometry) return false;
    prop.BeginVertexEdit();
    GeomMesh* mesh = CopyGeomMesh(prop.geometry);
    prop.EndVertexEdit();
    if (!mesh) return false;

    // The part looks as the prop does now, where the prop is now.
    part->UpdateInverseDisplayMatrix();
    for (Vector3& vertex : mesh->Vertices()) vertex = MatrixTransformPoint(vertex, part->inverseDisplayMatrix);
    part->SetGeometrySource(kGeomCustom);
    part->SetFlag(kActorCustomMaterial, true);
    part->SetGeometry(mesh);
    for (GeomMaterial& entry : part->geometry->Materials()) {
        MaterialRecord *material = nullptr, *preset = nullptr;
        FindMaterialInChains(prop.MaterialList(), prop.presetMaterials, entry.name, &material, &preset);
        CopyMaterial(entry.material, material);
        CopyMaterial(entry.presetMaterial, preset);
    }
    part->SetForGood(kGeomChanId, 0);  // no other shape in its place
    UpdateActor(part);
    return true;
}
