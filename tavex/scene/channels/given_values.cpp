#include "tavex/scene/channels/given_values.h"

#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/universe.h"

float GivenValue(CChannel& parameter) {
    CChannel& own = *ChannelToSet(&parameter);
    if (!own.scene) return own.GetValue();
    const Restoring raw(own.scene->rawValues, true);
    return own.GetValue();
}

void GiveValue(CChannel& parameter, float value) {
    ChannelToSet(&parameter)->SetValue(value);
}

void GiveValueAt(CChannel& parameter, float value, int frame) {
    ChannelToSet(&parameter)->SetValueAtFrame(value, frame);
}
