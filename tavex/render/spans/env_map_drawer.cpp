#include "tavex/render/spans/env_map_drawer.h"

#include "tavex/render/pixel_colors.h"
#include "tavex/render/spans/env_map_fillers.h"
#include "tavex/render/spans/texture_planes.h"

void TVLEnvMapSpanDrawer::SelectFillers() {
    filler = affineFiller = perspectiveFiller = FillNone;
    if (!envView.valid) return;
    filler = ChooseModeFiller(*this, EnvMapFillers(EnvSurface::Tint, target.depth));
    if (texture.depth != 32) return;
    affineFiller = ChooseModeFiller(*this, EnvMapFillers(EnvSurface::Texture, target.depth));
    perspectiveFiller = ChooseModeFiller(*this, EnvMapFillers(EnvSurface::PerspectiveTexture, target.depth));
}

void TVLEnvMapSpanDrawer::SetColor(const Vector3& rgb) {
    for (int i = 0; i < 3; ++i) tint[i] = uint8_t(ColorChannel(rgb[i]) >> 3);
}

void TVLEnvMapSpanDrawer::SetEnvPlanes(const Vector3* points, const TVLTexCoord* envCoords, const int* indices,
                                       const int* envIndices) {
    const Vector3 &a = points[indices[0]], &b = points[indices[1]], &c = points[indices[2]];
    const auto value = [&](int corner) {
        const TVLTexCoord env = envCoords[envIndices[corner]];
        return Float4{env.u, env.v, 0, points[indices[corner]].z};
    };
    SetColourPlanes(*this, *this, SolverOf(a, b, c), a, b, c, value(0), value(1), value(2));
}

void TVLEnvMapSpanDrawer::FillEnvPolygon(const Vector3* points, const TVLTexCoord* envCoords, const int* indices,
                                         const int* envIndices) {
    SetEnvPlanes(points, envCoords, indices, envIndices ? envIndices : indices);
    FillByEdges(points, indices, 3, filler);
}

void TVLEnvMapSpanDrawer::FillEnvFan(const Vector3* points, const TVLTexCoord* envCoords, const int* indices,
                                     const int* envIndices, int count) {
    for (int k = 2; k < count; ++k) {
        const auto corners = FanTriangle(indices, k), env = FanTriangle(envIndices ? envIndices : indices, k);
        FillEnvPolygon(points, envCoords, corners.data(), env.data());
    }
}

void TVLEnvMapSpanDrawer::FillEnvTexturedPolygon(const Vector3* points, const TVLTexCoord* envCoords,
                                                 const TVLTexCoord* texCoords, const int* indices,
                                                 const int* envIndices, const int* texIndices) {
    SetEnvPlanes(points, envCoords, indices, envIndices ? envIndices : indices);

    const int* tex = texIndices ? texIndices : indices;
    const Vector3 &a = points[indices[0]], &b = points[indices[1]], &c = points[indices[2]];
    SetTexturePlanes(*this, SolverOf(a, b, c), a, b, c, texCoords[tex[0]], texCoords[tex[1]], texCoords[tex[2]]);
    FillByEdges(points, indices, 3, inPerspective ? perspectiveFiller : affineFiller);
}

void TVLEnvMapSpanDrawer::FillEnvTexturedFan(const Vector3* points, const TVLTexCoord* envCoords,
                                             const TVLTexCoord* texCoords, const int* indices, const int* envIndices,
                                             const int* texIndices, int count) {
    for (int k = 2; k < count; ++k) {
        const auto corners = FanTriangle(indices, k), env = FanTriangle(envIndices ? envIndices : indices, k);
        const auto tex = FanTriangle(texIndices ? texIndices : indices, k);
        FillEnvTexturedPolygon(points, envCoords, texCoords, corners.data(), env.data(), tex.data());
    }
}
