// For tests: a data folder with small files of the editor's kinds.
#pragma once

#include <algorithm>

#include "kelidra/engine/files/sectioned_file.h"
#include "kelidra/engine/images/planar_image.h"
#include "kelidra/engine/mesh/mesh.h"
#include "kelidra/engine/mesh/textures.h"
#include "kelidra/outside/toolkit_3ds/database_3ds.h"
#include "platform/files.h"
#include "platform/testing/temporary_folder.h"

namespace kelidra {

struct TestMember {
    std::string name, parent;
    CVector pivot;                  // from the parent's
    std::vector<CVector> corners;   // absolute; three for each triangle
    std::string material = "skin";  // its texture is "skin.tga"
};

struct DataFolder : host::TemporaryFolder {
    std::string Path(const std::string& name = "") const { return Windows() + "\\" + name; }

    // '|' ends a line.
    std::string WriteText(const std::string& name, std::string text) const {
        std::ranges::replace(text, '|', '\n');
        Write(name, host::WithDiskLineEnds(text + "\n"));
        return Path(name);
    }
    CDPFile Sections(const std::string& text) const {
        CDPFile file;
        file.Read(WriteText("sections.txt", "[TYPE]|TEST|" + text));
        return file;
    }

    void WritePicture(const std::string& name, Rgb8 colour, uint8_t alpha = 255, int size = 256) const {
        CImage picture;
        picture.Create(size, size, true, colour.red, colour.green, colour.blue, alpha);
        picture.SaveTga(Path(name));
    }

    std::string WriteModel(const std::string& name, const std::vector<TestMember>& members) const {
        Database3ds model;
        for (const TestMember& member : members) Add(model, member);
        std::vector<std::string> errors;
        Write(name, WriteDatabase3ds(model, errors));
        return Path(name);
    }

  private:
    static Point3ds InFile(const CVector& p) { return {p.x, p.z, p.y}; }

    void Add(Database3ds& model, const TestMember& member) const {
        ObjectNode3ds node{.name = member.name, .parent = member.parent};
        node.positions = {{0, InFile(member.pivot)}};
        node.scales = {{0, {1, 1, 1}}};
        node.rotations = {{}};
        for (const ObjectNode3ds& other : model.nodes) {
            if (other.instance == member.parent && !other.instance.empty()) node.parent = other.FullName();
        }
        if (member.corners.empty()) node.instance = std::exchange(node.name, kDummyName3ds);
        model.nodes.push_back(node);
        if (member.corners.empty()) return;

        Mesh3ds mesh{.name = member.name, .groups = {{member.material, {}}}};
        for (const CVector& corner : member.corners) mesh.vertices.push_back(InFile(corner));
        mesh.texVertices.assign(mesh.vertices.size(), {0.5f, 0.5f});
        for (int first = 0; first + 2 < std::ssize(mesh.vertices); first += 3) {
            mesh.faces.push_back({{first, first + 1, first + 2}});
            mesh.groups.front().faces.push_back(first / 3);
        }
        model.meshes.push_back(mesh);
        if (model.FindMaterial(member.material)) return;
        model.materials.push_back({.name = member.material, .texture = member.material + ".tga"});
        if (Read(member.material + ".tga").empty()) WritePicture(member.material + ".tga", {255, 255, 255});
    }
};

}  // namespace kelidra
