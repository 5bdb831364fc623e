// A small viewer, to look at figures while their tables are being changed.
#pragma once

#include <string>
#include <vector>

#include "tools/mkcontent/body_mesh.h"
#include "tools/mkcontent/body_table.h"

struct View {
    Vec target = {0, 92, 0};
    double height = 196;  // of what is seen, in centimetres
    double yaw = 0, pitch = 0;
    bool showsEdges = false;
};

// One picture of the views side by side.
void SavePicture(const std::string& path, const BodyMesh& mesh, const std::vector<MaterialRow>& materials,
                 const std::vector<View>& views, int width, int height);
