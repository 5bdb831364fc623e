// The dials that props of this folder start with, as rows of a table.
#pragma once

#include <span>

#include "tavex/scene/channels/channel.h"

struct PropChannel {
    ObjectTypeCode type = kNoObject;
    ChannelId id = kScaleId;
    const char* name = "";
    float value = 0;
    float minimum = -100000;
    float maximum = 100000;
    float trackingScale = 1;
    float sensitivity = 1;
    bool clamped = true;
    int flags = 0;
};

void AddPropChannels(actor* owner, std::span<const PropChannel> channels);

// The mesh of a prop that comes with the program: "deform:magnet.obj". False when it cannot be found.
bool LoadProgramGeometry(actor* object, const char* path);
// The colours of one of its materials.
void SetPropMaterial(actor* object, const char* name, const float (&kdColor)[3], const float (&ksColor)[3]);
