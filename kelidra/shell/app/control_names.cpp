#include "kelidra/shell/app/control_names.h"

#include "kelidra/engine/scene/scene.h"
#include "kelidra/outside/framework/framework.h"

namespace kelidra {
namespace {

// On the screen, by name.
void AddBoxes(const CView3D& view, const CSceneObject& object, std::map<std::string, CBox3>& boxes) {
    const CMesh& mesh = *object.mesh;
    std::vector<ScreenVertex> seen(mesh.vertices.size());
    for (const CTransformNode& node : object.nodes)
        view.TransformVertices(node.world, mesh.VerticesOf(node.Part()), seen.data() + node.Part().firstVertex);

    for (const CTransformNode& node : object.nodes) {
        if (node.hidden) continue;
        CBox3 &whole = boxes[object.name], &part = boxes[object.name + "." + node.Part().name];
        for (const MeshFace& face : mesh.FacesOf(node.Part())) {
            const CMaterial* material = gMaterialTable.At(face.material);
            const bool hasCaption = material && material->texture && !material->texture->caption.empty();
            for (const int index : face.vertices) {
                if (face.hidden || seen[index].clipCode) continue;
                const CVector point{seen[index].x, seen[index].y, 0};
                whole.Add(point);
                part.Add(point);
                if (hasCaption) boxes[material->texture->caption].Add(point);
            }
        }
    }
}

}  // namespace

void ControlNames::Announce(const CView3D& view, host::HWND window) {
    const host::RECT stage = GetStageRect(window);
    std::vector<std::pair<std::string, host::RECT>> now;
    for (const CSceneObject* object : view.scene->DisplayList()) {
        std::map<std::string, CBox3> boxes;
        if (!object->hidden) AddBoxes(view, *object, boxes);
        for (const auto& [name, box] : boxes) {
            if (box.minX > box.maxX) continue;
            now.emplace_back(name, host::RECT{stage.left + RoundToInt(box.minX), stage.top + RoundToInt(box.minY),
                                              stage.left + RoundToInt(box.maxX), stage.top + RoundToInt(box.maxY)});
        }
    }
    host::HostForgetTexts(window);
    for (const auto& control : now)
        if (std::ranges::count(before, control)) host::HostNoteText(window, control.first, control.second);
    before = std::move(now);
}

}  // namespace kelidra
