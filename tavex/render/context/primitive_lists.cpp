// Lists of polygons, and the points and lines that all display modes share.
#include "tavex/render/context/drawers.h"
#include "tavex/render/pixel_colors.h"

// The indices and normals that belong to the current primitive of a list. All are back in place after the list.
class TVLPrimitiveDrawer::ListCursors {
  public:
    explicit ListCursors(TVLPrimitiveDrawer& drawer)
        : drawer(drawer), normals(drawer.context.cornerNormalIndices), texCoords(drawer.context.cornerTexCoordIndices) {
        drawer.faceNormalCursor = drawer.faceNormals;
    }
    ~ListCursors() {
        drawer.context.cornerNormalIndices = normals;
        drawer.context.cornerTexCoordIndices = texCoords;
        drawer.faceNormalCursor = drawer.faceNormals;
    }

    void Next(int corners) {
        TVLRenderContext& context = drawer.context;
        if (context.cornerNormalIndices) context.cornerNormalIndices += corners;
        if (context.cornerTexCoordIndices) context.cornerTexCoordIndices += corners;
        if (drawer.faceNormalCursor) ++drawer.faceNormalCursor;
    }

  private:
    TVLPrimitiveDrawer& drawer;
    const int *normals, *texCoords;
};

void TVLPrimitiveDrawer::DrawTriangles(const int* indices, int count, const Vector3* rgb) {
    ListCursors cursors(*this);
    for (int i = 0; i + 3 <= count; i += 3, cursors.Next(3)) DrawPolygon(&indices[i], 3, rgb);
}

void TVLPrimitiveDrawer::DrawQuads(const int* indices, int count, const Vector3* rgb) {
    ListCursors cursors(*this);
    for (int i = 0; i + 4 <= count; i += 4, cursors.Next(4)) DrawPolygon(&indices[i], 4, rgb);
}

void TVLPrimitiveDrawer::DrawTriangleStrip(const int* indices, int count, const Vector3* rgb) {
    ListCursors cursors(*this);
    const bool frontFacing = context.frontFacing;
    for (int i = 0; i + 3 <= count; ++i, cursors.Next(3)) {
        DrawPolygon(&indices[i], 3, rgb);
        context.frontFacing = !context.frontFacing;  // each triangle runs the other way round
    }
    context.frontFacing = frontFacing;
}

void TVLPrimitiveDrawer::DrawTriangleFan(const int* indices, int count, const Vector3* rgb) {
    ListCursors cursors(*this);
    for (int k = 2; k < count; ++k, cursors.Next(0)) DrawPolygon(FanTriangle(indices, k).data(), 3, rgb);
}

void TVLPrimitiveDrawer::DrawQuadStrip(const int* indices, int count, const Vector3* rgb) {
    ListCursors cursors(*this);
    for (int i = 0; i + 4 <= count; i += 2, cursors.Next(4)) {
        if (!DrawPolygon(&indices[i], 3, rgb)) continue;
        const bool cullingOff = std::exchange(context.cullingOff, true);
        DrawPolygon(&indices[i + 1], 3, rgb);
        context.cullingOff = cullingOff;
    }
}

static TVLLineRenderer& LinesOf(TVLRenderContext& context) {
    const bool envMap = context.DisplayMode() == kModeEnvMap || context.DisplayMode() == kModeEnvMapTexture;
    return envMap ? context.drawers->envMapLines : context.drawers->lines;
}

void TVLPrimitiveDrawer::DrawPoints(const int* indices, int count, const Vector3* rgb) {
    TVLRenderState& mesh = context.mesh;
    TVLLineRenderer& lines = LinesOf(context);
    context.colorCallback(context, indices, count, rgb);
    for (int i = 0; i < count; ++i) {
        const int v = indices ? indices[i] : i;
        if (mesh.clipNear && mesh.eyePoints[v].z <= context.NearDistance()) continue;
        lines.color = PackColor(mesh.shadedColors[v]);
        lines.DrawDotAt(mesh.screenPoints.data(), v);
    }
}

// The part of a line between two vertices in front of the near plane: calls draw(front vertex, other vertex, end, t)
// with the point where it ends, at t between the two.
template <typename Draw>
static void ClipLine(const TVLRenderContext& context, int front, int back, Draw&& draw) {
    const TVLRenderState& mesh = context.mesh;
    const float nearDistance = context.NearDistance();
    if (mesh.eyePoints[front].z < mesh.eyePoints[back].z) std::swap(front, back);
    const Vector3 &from = mesh.eyePoints[front], &to = mesh.eyePoints[back];
    if (from.z < nearDistance || (from.z == nearDistance && to.z < nearDistance)) return;
    if (to.z >= nearDistance) return draw(front, back, mesh.screenPoints[back], 1);
    const float t = (nearDistance - from.z) / (to.z - from.z);
    draw(front, back, context.Project(from + (to - from) * t), t);
}

void TVLPrimitiveDrawer::DrawLines(const int* indices, int count, const Vector3* rgb, bool connected) {
    if (count < 2) return;
    TVLRenderState& mesh = context.mesh;
    TVLLineRenderer& lines = LinesOf(context);
    const Vector3* points = mesh.screenPoints.data();

    const auto eachLine = [&](auto&& draw) {
        for (int i = 0; i + 1 < count; i += connected ? 1 : 2) {
            draw(i, indices ? indices[i] : i, indices ? indices[i + 1] : i + 1);
        }
    };

    const int mode = mesh.displayMode;
    if (mode == kModeFlat) {
        Vector3 color = rgb ? *rgb : context.defaultColor;
        if (faceNormalCursor) color = context.ShadeColor(indices ? indices[0] : 0, *faceNormalCursor, color);
        lines.color = PackColor(color);
        return eachLine([&](int, int a, int b) {
            ClipLine(context, a, b,
                     [&](int front, int, const Vector3& end, float) { lines.DrawLine(points[front], end); });
        });
    }
    if (!mesh.clipNear && (mode == kModeTexture || mode == kModeLitTexture) && context.Texture() &&
        mesh.texCoordCount > 0) {
        return eachLine([&](int, int a, int b) { lines.DrawTexturedLineAt(points, mesh.texCoords2D.data(), a, b); });
    }
    if (!mesh.clipNear && mode == kModeEnvMap) {
        const int* normals = indices ? context.cornerNormalIndices : nullptr;
        return eachLine([&](int i, int a, int b) {
            const int ends[] = {a, b};
            lines.DrawTexturedEdge(points, mesh.envCoords.data(), ends, normals ? &normals[i] : ends);
        });
    }
    context.colorCallback(context, indices, count, rgb);
    eachLine([&](int, int a, int b) {
        ClipLine(context, a, b, [&](int front, int back, const Vector3& end, float t) {
            const Vector3 &color = mesh.shadedColors[front], &endColor = mesh.shadedColors[back];
            lines.DrawShadedLine(points[front], color, end, color + (endColor - color) * t);
        });
    });
}
