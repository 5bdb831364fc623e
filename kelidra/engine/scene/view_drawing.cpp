// From the objects of the display list to triangles on the screen.
#include "kelidra/engine/scene/scene.h"
#include "kelidra/engine/scene/view3d.h"

namespace kelidra {
namespace {

constexpr float kDepthFactor = 1 / CView3D::kFar;
constexpr int kDeepestChain = 512;  // of parents; a ring of them must not hang the program

// Such a face can still be clicked.
bool IsClear(const MeshFace& face) {
    const CMaterial* material = gMaterialTable.At(face.material);
    return material && material->Has(kMaterialTransparent) && material->values.factor >= 1;
}

float Lerp(float from, float to, float t) {
    return from + t * (to - from);
}

}  // namespace

void CView3D::DrawList(std::span<CSceneObject* const> list) {
    CTransformNode::WorldRoot().world = viewMatrix;
    if (gPickView == this) gPick.Clear();
    for (CSceneObject* object : list) {
        if (object->hidden) continue;
        const CMesh& mesh = *object->mesh;
        if (screenVertices.size() < mesh.vertices.size()) screenVertices.resize(mesh.vertices.size());
        for (CTransformNode& node : object->nodes) {
            const bool parentIsDone = node.parent->object == object && node.parent->index < node.index;
            UpdateNode(node, parentIsDone ? 0 : kDeepestChain);
            const MeshPart& part = node.Part();
            TransformVertices(node.world, mesh.VerticesOf(part), screenVertices.data() + part.firstVertex);
        }
        DrawObject(*object, gPickView == this && !object->notPickable);
    }
}

// Parents in other objects may be hidden or come later in the list.
void CView3D::UpdateNode(CTransformNode& node, int levelsAbove) {
    if (levelsAbove > 0 && node.parent->object) UpdateNode(*node.parent, levelsAbove - 1);
    node.UpdateWorldBelowParent();
}

void CView3D::TransformVertices(const CMatrix& matrix, std::span<const CVector> vertices, ScreenVertex* out) const {
    for (const CVector& vertex : vertices) {
        const CVector seen = matrix.Transform(vertex);
        *out = {seen.x, seen.y, seen.z};
        Project(*out++);
    }
}

void CView3D::Project(ScreenVertex& vertex) const {
    const float x = vertex.cameraX, y = vertex.cameraY, z = vertex.cameraZ;
    vertex.clipCode = kClipNear;
    if (!(z > 0)) return;
    vertex.clipCode = (y < -z) * kClipTop | (y > z) * kClipBottom | (x < -z) * kClipLeft | (x > z) * kClipRight |
                      (z > kFar) * kClipFar | (z < kNear) * kClipNear;
    vertex.inverseZ = 1 / z;
    vertex.x = SnapToSixteenths((x * vertex.inverseZ + 1) * centreX);
    vertex.y = SnapToSixteenths((y * vertex.inverseZ + 1) * centreY);
}

void CView3D::DrawObject(CSceneObject& object, bool picking) {
    for (const CTransformNode& node : object.nodes) {
        if (node.hidden) continue;
        for (const MeshFace& face : object.mesh->FacesOf(node.Part())) {
            const ScreenVertex &a = screenVertices[face.vertices[0]], &b = screenVertices[face.vertices[1]],
                               &c = screenVertices[face.vertices[2]];
            if (face.hidden || a.clipCode & b.clipCode & c.clipCode) continue;
            DrawFace(face, node.light, a, b, c);
            if (picking && !((a.clipCode | b.clipCode | c.clipCode) & kClipNear)) gPick.TestFace(object, face, a, b, c);
        }
    }
}

void CView3D::DrawFace(const MeshFace& face, float light, const ScreenVertex& a, const ScreenVertex& b,
                       const ScreenVertex& c) {
    if (pickOnlyFrame || IsClear(face)) return;
    ClipVertex first{a}, second{b}, third{c};
    gMaterialTable.SetupTriangle(face, first, second, third);
    if (light != 1) {
        for (ClipVertex* vertex : {&first, &second, &third}) vertex->colour.Scale(light);
    }
    SubmitTriangle(first, second, third);
}

void CView3D::SubmitTriangle(const ClipVertex& a, const ClipVertex& b, const ClipVertex& c) {
    if (a.clipCode & b.clipCode & c.clipCode) return;
    const int codes = a.clipCode | b.clipCode | c.clipCode;
    if (!(codes & (kClipNear | kClipFar))) return SendTriangle(a, b, c);  // the driver clips at the sides

    auto& [polygon, between] = clipBuffers;
    polygon.count = 0;
    for (const ClipVertex* vertex : {&a, &b, &c}) polygon.vertices[polygon.count++] = *vertex;
    ClipNear(polygon, between);
    ClipFar(between, polygon);
    for (int i = 2; i < polygon.count; ++i)
        SendTriangle(polygon.vertices[0], polygon.vertices[i - 1], polygon.vertices[i]);
}

void CView3D::SendTriangle(const ClipVertex& a, const ClipVertex& b, const ClipVertex& c) {
    driver->R3DbeginPolygon(R3D_POLYGON_TRIANGLE);
    for (const ClipVertex* vertex : {&a, &b, &c}) {
        driver->R3Dcolor(vertex->colour.alpha, vertex->colour.red, vertex->colour.green, vertex->colour.blue);
        driver->R3DtexCoord(0, vertex->uv.u, vertex->uv.v);
        driver->R3Dvertex(vertex->x, vertex->y, vertex->cameraZ * kDepthFactor, vertex->inverseZ);
    }
    driver->R3DendPolygon();
}

void CView3D::Clip(const Polygon& in, Polygon& out, ClipCode side, float plane) const {
    out.count = 0;
    for (int i = 0; i < in.count; ++i) {
        const ClipVertex &p = in.vertices[i], &q = in.vertices[(i + 1) % in.count];
        if ((p.clipCode ^ q.clipCode) & side) {
            const float t = (plane - p.cameraZ) / (q.cameraZ - p.cameraZ);
            ClipVertex& crossing = out.vertices[out.count++];
            crossing = {{Lerp(p.cameraX, q.cameraX, t), Lerp(p.cameraY, q.cameraY, t), plane},
                        p.colour,  // all corners of a face have the same
                        {Lerp(p.uv.u, q.uv.u, t), Lerp(p.uv.v, q.uv.v, t)}};
            Project(crossing);
        }
        if (!(q.clipCode & side)) out.vertices[out.count++] = q;
    }
}

void CView3D::DrawSky() {
    const CMaterial* sky = gMaterialTable.At(scene->sky);
    if (!sky) return;
    constexpr float kHorizonRow = 190, kPictureSize = 255, kDepth = kFar - 1;
    const float left = -camera->angles.y / 16, right = (2.0f * fieldOfView - camera->angles.y) / 16;
    const float bottom = kHorizonRow + (verticalFieldOfView - camera->angles.x) / 8,
                top = bottom - verticalFieldOfView / 4;
    const auto corner = [](float x, float y, float u, float v) {
        return ClipVertex{{0, 0, kDepth, x, y, 1 / kDepth}, {1, 1, 1, 1}, {u / kPictureSize, v / kPictureSize}};
    };
    const float width = 2 * centreX, height = 2 * centreY;
    gMaterialTable.ApplyMaterial(scene->sky);
    if (sky->texture) driver->R3DbindTexture(sky->texture->handle, 0, 0);
    SubmitTriangle(corner(0, 0, left, top), corner(0, height, left, bottom), corner(width, height, right, bottom));
    SubmitTriangle(corner(0, 0, left, top), corner(width, height, right, bottom), corner(width, 0, right, top));
}

}  // namespace kelidra
