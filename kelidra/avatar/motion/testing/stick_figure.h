// For tests: a figure with the avatar's members in the T-pose, each a small triangle at its joint. Its soles are 10
// below the ankles.
#pragma once

#include "kelidra/avatar/motion/animation_player.h"

namespace kelidra {

inline CQuaternion TurnOf(const CVector& axis, float degrees) {
    CQuaternion turn;
    turn.FromAxisAngle(axis, degrees * kPi / 180);
    return turn;
}

inline float DegreesBetween(const CQuaternion& a, const CQuaternion& b) {
    const CQuaternion difference = Normalized(a.Conjugate().Times(b));
    return 2 * std::atan2(CVector{difference.x, difference.y, difference.z}.Length(), std::abs(difference.w)) * 180 /
           kPi;
}

inline std::unique_ptr<CSceneObject> StickFigure(float shin = 50, std::string_view without = {}) {
    auto mesh = std::make_shared<CMesh>();
    const auto add = [&](const std::string& name, const std::string& parent, CVector position, float bottom = 0) {
        if (name == without) return;
        const auto part = static_cast<int>(mesh->parts.size()), first = static_cast<int>(mesh->vertices.size());
        const int faces = part > 1 && name != "hat";
        mesh->parts.push_back({.name = name,
                               .position = position,
                               .firstVertex = first,
                               .vertexCount = 3 * faces,
                               .firstFace = first / 3,
                               .faceCount = faces,
                               .parent = mesh->FindPart(parent)});
        if (!faces) return;
        mesh->vertices.insert(mesh->vertices.end(), {{0, bottom, 0}, {2, bottom, 0}, {0, bottom + 2, 0}});
        mesh->faces.push_back(
            {.part = part, .vertices = {first, first + 1, first + 2}, .uv = {{{0, 0}, {1, 0}, {0, 1}}}});
    };
    add("avatar", "", {});
    add("center", "avatar", {0, 110, 0});
    add("bassin", "center", {});
    add("sex", "bassin", {});
    add("ventre", "bassin", {0, 10, 0});
    add("dos", "ventre", {0, 20, 0});
    add("cou", "dos", {0, 40, 0});
    add("dummy-tet", "cou", {0, 10, 0});
    add("hat", "dummy-tet", {});
    for (const auto& [side, x] : {std::pair<std::string, float>{"-g", -1}, {"-d", 1}}) {
        add("cuisse" + side, "bassin", {10 * x, 0, 0});
        add("fesse" + side, "cuisse" + side, {});
        add("jambe" + side, "cuisse" + side, {0, -50, 0});
        add("pied" + side, "jambe" + side, {0, -shin, 0}, -10);
        add("bras" + side, "dos", {20 * x, 35, 0});
        add("epaul" + side, "bras" + side, {});
        add("avbras" + side, "bras" + side, {35 * x, 0, 0});
        add("main" + side, "avbras" + side, {30 * x, 0, 0});
    }
    mesh->LinkParts();
    return CSceneObject::Create(mesh);
}

}  // namespace kelidra
