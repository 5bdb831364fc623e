// A whole figure made from its table: mesh, and the faces it can make.
#pragma once

#include "tools/mkcontent/body_mesh.h"
#include "tools/mkcontent/body_table.h"

struct FaceMorph {
    struct Delta {
        int point;
        Vec move;
    };
    std::string name;
    std::vector<Delta> deltas;
};

struct BodyModel {
    BodyMesh mesh;  // with the proportions of the table
    std::vector<FaceMorph> morphs;
    std::vector<Vec> plainPoints;          // the same before the proportions: where the table's places are
    BodyMesh hair;                         // what the head wears
    BodyMesh oldMesh, oldHair, oldLining;  // for scenes that were saved before
};
BodyModel MakeBody(const BodyTable& body);
