#include "macshim/quickdraw/quickdraw.h"
#include "macshim/utilities/toolbox.h"
#include "tavex/base/arrays.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/render/context/render_context.h"
#include "tavex/render/lines/line_renderer.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/view_drawing.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/geometry_enumerator.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/universe/universe.h"

std::vector<Vector3> gLockMarkers;
PicHandle gLockMarkerPicture = nullptr;

namespace {

constexpr int kLockTool = 6;  // shows what it has locked

Matrix4 TranslationBy(const Vector3& offset) {
    Matrix4 result;
    MatrixTranslation(offset.x, offset.y, offset.z, result);
    return result;
}

bool DrawsShadowsOnly(const CUniverse* scene) {
    return scene && scene->drawingStage == CUniverse::DrawingStage::Shadows;
}

}  // namespace

int actor::Draw(const Matrix4& view) {
    if ((HasFlag(kActorOff) && !figure) || !IsDrawnInPass()) return 0;
    if (gCustomRendered || (scene && scene->rebuildAll)) SetChangedForDisplay(true);
    bool isUpToDate = scene && scene->drawingStage == CUniverse::DrawingStage::Bodies;
    if (IsGoalOutOfReach() && !DrawsShadowsOnly(scene)) {
        if (const int error = DrawGhost(view)) return error;
        isUpToDate = false;
    }

    BindMaterialsInView();
    if (!isUpToDate) UpdateMeshInView(view);
    return gMemoryFailed ? -1 : DrawGeometry();
}

void actor::UpdateMeshInView(const Matrix4& view) {
    if (IsBoxMode())
        UpdateAltDisplayGeometry(view);
    else if (changedForDisplay || gFourViews || IsDrawnOnScreen(scene) || (displayMesh && displayMesh->isProjected))
        UpdateDisplayGeometry(view);
}

// Actors can share a mesh: its materials are bound to those of the one that is drawn.
void actor::BindMaterialsInView() {
    for (GeomMesh* mesh : {geometry, altGeometry.get()})
        if (mesh && mesh->numbMaterials == 0) GeomAddPreviewMaterial(mesh);
    if (!figure || HasFlag(kActorCustomMaterial)) return BindGeometryMaterials();
    if (GeomMesh* mesh = MeshInView().mesh) {
        for (GeomMaterial& entry : mesh->Materials())
            figure->FindMaterial(entry.name, &entry.material, &entry.presetMaterial);
    }
}

bool actor::IsGoalOutOfReach() const {
    return goalOfChain && IsChainGoal() && goalOfChain->outOfReach && parent == inkyParent && !gCustomRendered &&
           gAnimationPlaying && !(gCurrentAnimController && gCurrentAnimController->IsPlaying());
}

// While a goal is dragged away from its chain, it also shows where it wants to be: as grey lines.
int actor::DrawGhost(const Matrix4& view) {
    const Matrix4 place = worldMatrix;
    SetFlag(kActorGhost, true);
    SetWorldMatrix(goalOfChain->goalMatrix);
    int error = 0;
    {
        const Restoring stiff(gBendBodies, false);
        const Restoring overlay(gOverlayDraw, true);
        UpdateMeshInView(view);
        error = DrawGeometry();
    }
    SetWorldMatrix(place);
    SetFlag(kActorGhost, false);
    return error;
}

// While the group editor shows one object alone, with the lights on it.
static bool IsLeftOut(const actor& object) {
    return ShowsAids() && object.scene && object.scene->group.Hides(&object) && !object.IsKindOf(kLightType) &&
           !object.IsKindOf(kCameraType) && !object.IsKindOf(kMatSphereType);
}

int actor::DrawGeometry() {
    if (scene && scene->geometryEnumerator) return ReportGeometry();
    if (gMemoryFailed) return -1;
    if (HasFlag(kActorOff) || IsLeftOut(*this)) return 0;
    if (!colourSet) colour = gForegroundColor;
    const ShownMesh shown = MeshInView();
    if (!shown.display || shown.display->numbEdges == 0) return 0;

    if (DrawsShadowsOnly(scene)) return DrawMesh(shown.mesh, shown.display, true), 0;
    if (!gOverlayDraw && ShowsAids() && scene && scene->drawingState == 1) {
        if (showOrigin || showCentreMarker) DrawMesh(markerGeometry.get(), originMarkerMesh.get(), false);
        if (showEndMarker) DrawMesh(markerGeometry.get(), endMarkerMesh.get(), false);
    }
    DrawMesh(shown.mesh, shown.display, true);
    if (!gAnimationPlaying && !gOverlayDraw) SetChangedForDisplay(false);
    if (gMemoryFailed) return -2;

    if (dynamicsLock && gCurrentTool == kLockTool && !gOverlayDraw && ShowsAids()) {
        if (gCurrentRenderContext)
            gLockMarkers.push_back({screenCentre.x, screenCentre.y, 0});
        else if (!gShadowPixMapActive)
            RecordLockMarker();
    }
    return 0;
}

// Recording starts anew with each sign: it takes the signs so far along.
void actor::RecordLockMarker() const {
    ViewRect view;
    scene->GetViewRect(&view);
    const auto inRange = [](float value) { return int16_t(ToInt(std::clamp(value, -32768.0f, 32767.0f))); };
    const auto rect = [&](float left, float top, float right, float bottom) {
        return Rect{inRange(top), inRange(left), inRange(bottom), inRange(right)};
    };
    const Rect frame = rect(float(view.left), float(view.top), float(view.right), float(view.bottom));
    const PicHandle picture = OpenPicture(&frame);
    if (!picture) return;
    scene->currentCamera->ClipToView();
    if (gLockMarkerPicture) {
        DrawPicture(gLockMarkerPicture, &frame);
        KillPicture(gLockMarkerPicture);
    }
    constexpr int16_t kLockIcon = 139;
    constexpr float kHalf = 11;
    const Rect place =
        rect(screenCentre.x - kHalf, screenCentre.y - kHalf, screenCentre.x + kHalf, screenCentre.y + kHalf);
    RGBBackColor(&gBackgroundColor);
    RGBForeColor(&colour);
    PlotIcon(&place, GetIcon(kLockIcon));
    ClosePicture();
    gLockMarkerPicture = picture;

    constexpr RGBColor kBlack = {}, kWhite = {0xFFFF, 0xFFFF, 0xFFFF};
    RGBBackColor(&kWhite);
    RGBForeColor(&kBlack);
}

int actor::ReportGeometry() {
    if (!geometry || !displayMesh || displayMesh->numbEdges == 0) return 0;
    PoseForExport();  // what the view shows may lack normals, or lie on the screen
    ComputeDisplayNormals(geometry, displayMesh.get(), false);
    if (IsBendingOn()) FollowSeams(true);
    SetMarked(HasFlag(kActorMarked));
    const Restoring posed(geometry->verts, displayMesh->positions);
    return scene->geometryEnumerator->Enumerate(internalName.c_str(), displayName.c_str(), geometry,
                                                displayMesh->vertexNormals, displayMesh->elemNormals)
               ? -1
               : 0;
}

void actor::UpdateMarker(GeomDisplayMesh* marker, Matrix4 place, const Matrix4& view) {
    if (!marker || !markerGeometry) return;
    const Vector3 size = boundsMax - boundsMin;
    const float length = std::max(0.4f * std::max({size.x, size.y, size.z}), 0.05f);
    Matrix4 scale;
    MatrixScale(length, length, length, scale);
    place = AffineProduct(AffineProduct(scale, place), worldMatrix);
    if (IsDrawnOnScreen(scene)) MatrixMultiply(place, view, place);
    std::fill_n(marker->faceAway, marker->numbElems, 0);
    MatrixTransformPointsW(markerGeometry->verts, marker->positions, marker->vertexValues, markerGeometry->numbVerts,
                           place);
}

void actor::UpdateOriginMarker(const Matrix4& view) {
    if (!showOrigin && !showCentreMarker) return;
    const Matrix4 place = TranslationBy(origin);
    UpdateMarker(originMarkerMesh.get(), HasFlag(kActorOriented) ? AffineProduct(place, orientationMatrix) : place,
                 view);
}

void actor::UpdateEndMarker(const Matrix4& view) {
    if (!showEndMarker) return;
    Matrix4 place = TranslationBy(endPoint);
    if (HasFlag(kActorOriented))
        place = AffineProduct(
            AffineProduct(AffineProduct(TranslationBy(origin), orientationMatrix), TranslationBy(-origin)), place);
    UpdateMarker(endMarkerMesh.get(), place, view);
}

void ProjectPoints(const Vector3* source, Vector3* out, int count, const Matrix4& matrix) {
    Matrix4 toPixels;
    MatrixMultiply(matrix, gViewMatrix, toPixels);
    for (int i = 0; i < count; ++i) {
        Vector3 point;
        float w;
        MatrixTransformPointsW(source + i, &point, &w, 1, toPixels);
        out[i] = {point.x / w, point.y / w, -1 / w};
    }
}

void DrawCircle(const Vector3& centre, float radius, float red, float green, float blue) {
    if (!gCurrentRenderContext) return;
    constexpr int kSteps = 32;
    TVLLineRenderer* lines = gCurrentRenderContext->LineRenderer();
    lines->color = LineColour({red, green, blue});
    Vector3 last = centre + Vector3{radius, 0, 0};
    for (int i = 1; i <= kSteps; ++i) {
        const double angle = 2 * kPi * i / kSteps;
        const Vector3 next = centre + Vector3{radius * FastCos(angle), radius * FastSin(angle), 0};
        lines->DrawLine(last, next);
        last = next;
    }
}

Vector3 ColourFloats(const RGBColor& colour) {
    return Vector3{float(colour.red), float(colour.green), float(colour.blue)} * (1 / 65536.0f);
}

Vector3 GetShadowColorFloats() {
    return ColourFloats(gShadowColor);
}

uint32_t LineColour(const Vector3& colour) {
    uint32_t result = 0;
    for (int i = 0; i < 3; ++i)
        result = result << 8 | uint32_t(std::clamp(std::lrint(colour[i] * 65536) >> 8, 0L, 255L));
    return result;
}
