// The way of a mesh to the screen.
#include "tavex/base/fast_loops.h"
#include "tavex/render/context/drawers.h"

void TVLRenderContext::SetVertexArray(const float* points, int stride, int count) {
    mesh.vertices = points;
    mesh.vertexStride = stride;
    mesh.vertexCount = count;
}

void TVLRenderContext::SetNormalArray(const float* normals, int stride, int count) {
    mesh.normals = normals;
    mesh.normalStride = stride;
    mesh.normalCount = count;
}

void TVLRenderContext::SetColorArray(const Vector3* colors, int count) {
    mesh.colors = colors;
    mesh.colorCount = count;
}

void TVLRenderContext::SetTextureArray(const float* texCoords, int stride, int count) {
    mesh.texCoords = texCoords;
    mesh.texCoordStride = stride;
    mesh.texCoordCount = count;
}

void TVLRenderContext::SetTextureRepeat(float u, float v) {
    mesh.textureRepeatU = u;
    mesh.textureRepeatV = v;
}

void TVLRenderContext::SetDepthScale(float scale) {
    depthScale = std::max(scale, 1 / 64.0f);
}

// The arrays grow and never shrink, so that drawing mesh after mesh allocates nothing.
static bool PrepareArrays(TVLRenderState& mesh) {
    const auto grow = [](auto& array, size_t count) {
        if (array.size() < count + TVLRenderState::kSpare) array.resize(count + TVLRenderState::kSpare);
    };
    try {
        grow(mesh.eyePoints, mesh.vertexCount);
        grow(mesh.screenPoints, mesh.vertexCount);
        grow(mesh.shadedColors, mesh.vertexCount);
        grow(mesh.intensities, mesh.vertexCount);
        grow(mesh.shadeMarks, mesh.vertexCount);
        grow(mesh.texCoords2D, mesh.texCoordCount);
        grow(mesh.envCoords, mesh.normalCount);
    } catch (const std::bad_alloc&) {
        return false;
    }
    return true;
}

// Answers the smallest distance.
FAST_LOOP static float Transform(TVLRenderState& mesh, const Float4 (&rows)[4], Float4 centre) {
    float nearest = INFINITY;
    const float* vertex = mesh.vertices;
    for (int i = 0; i < mesh.vertexCount; ++i, vertex += mesh.vertexStride) {
        const Float4 eye = vertex[0] * rows[0] + vertex[1] * rows[1] + vertex[2] * rows[2] + rows[3];
        const float depth = 1 / eye[2];
        const Float4 screen = mesh.orthographic ? eye + centre : eye * depth;
        mesh.eyePoints[i] = {eye[0], eye[1], eye[2]};
        mesh.screenPoints[i] = {screen[0], screen[1], depth};
        nearest = std::min(nearest, eye[2]);
    }
    return nearest;
}

bool TVLRenderContext::TransformMesh(const float matrix[16], const Vector3& scale, const Vector3& offset) {
    if (!PrepareArrays(mesh)) return false;

    const float toDepth = 1 / depthScale;
    const float scaleX = scale.x * viewScale.x, scaleY = scale.y * viewScale.y,
                scaleZ = scale.z * viewScale.z * toDepth;
    const float moveX = offset.x + viewOffset.x, moveY = offset.y + viewOffset.y;
    mesh.orthographic = matrix[3] == 0 && matrix[7] == 0 && matrix[11] == 0;

    // For each vertex x, y and the distance come from one row vector.
    Float4 rows[4];
    for (int i = 0; i < 4; ++i) {
        const float* row = &matrix[4 * i];
        if (mesh.orthographic) {
            rows[i] = Float4{row[0] * scaleX, row[1] * scaleY, row[2] * scaleZ, 0};
        } else {
            const float w = row[3] * scaleZ;
            rows[i] = Float4{row[0] * scaleX * toDepth + moveX * w, row[1] * scaleY * toDepth + moveY * w, w, 0};
        }
    }
    if (mesh.orthographic) rows[3] += Float4{moveX, moveY, 1e-6f, 0};
    const Float4 centre = {moveX, moveY, 0, 0};

    const float nearest = Transform(mesh, rows, centre);
    mesh.clipNear = nearest < kNearDistance;
    mesh.viewCentre = mesh.orthographic ? Vector3{moveX, moveY, 0} : Vector3{};
    ResetIntensities();
    return true;
}

bool TVLRenderContext::TransformMeshAffine(const float frame[12], const Vector3& scale, const Vector3& offset) {
    float matrix[16] = {};
    for (int row = 0; row < 4; ++row) {
        matrix[4 * row] = frame[3 * row];
        matrix[4 * row + 1] = frame[3 * row + 1];
        matrix[4 * row + (mesh.orthographic ? 2 : 3)] = frame[3 * row + 2];
    }
    matrix[mesh.orthographic ? 15 : 10] = 1;
    return TransformMesh(matrix, scale, offset);
}

Vector3 TVLRenderContext::Project(const Vector3& eyePoint) const {
    const float depth = eyePoint.z != 0 ? 1 / eyePoint.z : 0, factor = mesh.orthographic ? 1 : depth;
    return {mesh.viewCentre.x + eyePoint.x * factor, mesh.viewCentre.y + eyePoint.y * factor, depth};
}

bool TVLRenderContext::PrepareTextureCoords() {
    if (!PrepareArrays(mesh)) return false;
    const float* texCoord = mesh.texCoords;
    for (int i = 0; i < mesh.texCoordCount; ++i, texCoord += mesh.texCoordStride) {
        mesh.texCoords2D[i] = {texCoord[0], texCoord[1]};
    }
    for (TVLTexturedSpanDrawer* drawer : drawers->textured) {
        drawer->SetTextureRepeat(mesh.textureRepeatU, mesh.textureRepeatV);
    }
    return true;
}

bool TVLRenderContext::ComputeEnvCoordsFromMatrix(const float matrix[16]) {
    const int depthColumn = matrix[3] != 0 || matrix[7] != 0 || matrix[11] != 0 ? 3 : 2;
    float frame[12];
    for (int row = 0; row < 4; ++row) {
        frame[3 * row] = matrix[4 * row];
        frame[3 * row + 1] = matrix[4 * row + 1];
        frame[3 * row + 2] = matrix[4 * row + depthColumn];
    }
    return ComputeEnvCoords(frame);
}

bool TVLRenderContext::ComputeEnvCoords(const float frame[12]) {
    if (!PrepareArrays(mesh)) return false;

    // The normal's place on a ball seen from the front.
    Vector3 axes[3];
    for (int i = 0; i < 3; ++i) axes[i] = Normalized({frame[3 * i], frame[3 * i + 1], frame[3 * i + 2]}) * 0.5f;
    const float* n = mesh.normals;
    for (int i = 0; i < mesh.normalCount; ++i, n += mesh.normalStride) {
        mesh.envCoords[i] = {0.5f + n[0] * axes[0].x + n[1] * axes[1].x + n[2] * axes[2].x,
                             0.5f - n[0] * axes[0].y - n[1] * axes[1].y - n[2] * axes[2].y};
    }
    return true;
}

void TVLRenderContext::SaveState(std::unique_ptr<TVLRenderState>& slot) {
    slot = std::make_unique<TVLRenderState>(std::move(mesh));
}

void TVLRenderContext::RestoreState(TVLRenderState& state) {
    mesh = std::move(state);
    ResetIntensities();
    SetDisplayMode(mesh.displayMode);
}
