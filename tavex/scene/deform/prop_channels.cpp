#include "tavex/scene/deform/prop_channels.h"

#include "platform/files.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/geometry/geometry_store.h"
#include "tavex/scene/geometry/material.h"
#include "tavex/scene/object_factory.h"

void AddPropChannels(actor* owner, std::span<const PropChannel> channels) {
    for (const PropChannel& row : channels) {
        auto* channel = NewObject<CChannel>(row.type, owner->scene);
        channel->Init(row.name, 1, row.id, owner, row.flags);
        channel->SetDisplayName(DisplayPartName(row.name));
        channel->SetMin(row.minimum);
        channel->SetMax(row.maximum);
        channel->SetClampMin(row.clamped);
        channel->SetClampMax(row.clamped);
        channel->SetForGood(row.value);
        channel->SetTrackingScale(row.trackingScale);
        channel->SetSensitivity(row.sensitivity);
        owner->AddChannel(channel);
    }
}

void SetPropMaterial(actor* object, const char* name, const float (&kdColor)[3], const float (&ksColor)[3]) {
    MaterialRecord *material = nullptr, *preset = nullptr;
    object->FindMaterial(name, &material, &preset);
    for (MaterialRecord* record : {material, preset}) {
        if (!record) continue;
        std::copy_n(kdColor, 3, record->KdColor);
        std::copy_n(ksColor, 3, record->KsColor);
    }
}

// Without a word when it is missing: a prop without geometry tries again each time it is drawn.
bool LoadProgramGeometry(actor* object, const char* path) {
    const std::string colonPath = ":Runtime:geometries:" + std::string(path);
    const std::string programPath = host::ProgramPath();
    const host::PathParts program = host::SplitPath(programPath);
    const std::string fullPath = std::string(program.drive) + std::string(program.folder) + MacPathToWindows(colonPath);
    if (!host::FileExists(fullPath.c_str()) && !host::FileExists(SetPathExtension(fullPath, "rsr").c_str()))
        return false;

    GeomMesh* mesh = LoadObjThroughResourceCache(fullPath, 0, 0);
    if (!mesh) return false;
    object->SetGeometry(mesh);
    object->SetGeometrySource(kObjFileGeom, 0, {}, 0, 0, colonPath);
    return true;
}
