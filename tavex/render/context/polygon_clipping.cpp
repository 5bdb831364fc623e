#include "tavex/render/context/polygon_clipping.h"

Corners PolygonClipper::Clip(TVLRenderContext& context, const Corners& polygon) {
    TVLRenderState& mesh = context.mesh;
    const float nearDistance = context.NearDistance();
    Corners clipped{points, normals, texCoords, 0};
    int made = 0;

    const auto append = [&](int point, int normal, int texCoord) {
        points[clipped.count] = point;
        normals[clipped.count] = normal;
        texCoords[clipped.count++] = texCoord;
    };
    // Always cut from the front end: two polygons at one edge then get the same vertex and meet without a gap.
    const auto cut = [&](int front, int back) {
        const int from = polygon.points[front], to = polygon.points[back], point = mesh.vertexCount + made;
        const float t = (nearDistance - mesh.eyePoints[from].z) / (mesh.eyePoints[to].z - mesh.eyePoints[from].z);
        const auto between = [t](auto& array, int a, int b, int result) {
            array[result] = array[a] + (array[b] - array[a]) * t;
        };
        between(mesh.eyePoints, from, to, point);
        between(mesh.shadedColors, from, to, point);
        between(mesh.intensities, from, to, point);
        mesh.screenPoints[point] = context.Project(mesh.eyePoints[point]);

        const auto cutPair = [&](std::vector<TVLTexCoord>& pairs, int count, int a, int b) {
            if (a >= count || b >= count) return 0;
            const TVLTexCoord &first = pairs[a], &second = pairs[b];
            pairs[count + made] = {first.u + (second.u - first.u) * t, first.v + (second.v - first.v) * t};
            return count + made;
        };
        const int normal = cutPair(mesh.envCoords, mesh.normalCount, polygon.normals[front], polygon.normals[back]);
        const int tex =
            cutPair(mesh.texCoords2D, mesh.texCoordCount, polygon.texCoords[front], polygon.texCoords[back]);
        append(point, normal, tex);
        ++made;
    };

    for (int i = 0; i < polygon.count; ++i) {
        const int next = i + 1 < polygon.count ? i + 1 : 0;
        const float depth = mesh.eyePoints[polygon.points[i]].z, nextDepth = mesh.eyePoints[polygon.points[next]].z;
        if (depth >= nearDistance) append(polygon.points[i], polygon.normals[i], polygon.texCoords[i]);
        if (depth > nearDistance && nextDepth < nearDistance) cut(i, next);
        if (depth < nearDistance && nextDepth > nearDistance) cut(next, i);
    }
    return clipped;
}
