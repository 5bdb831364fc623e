// The two actors that meet at a joint each keep a channel for it, with the roles of the actors swapped. When one of
// these partners is edited, the other follows.
#pragma once

class actor;
class CZoneChannel;

// Null when the other actor has none.
CZoneChannel* FindPartner(const CZoneChannel& channel);

// Each brings all channels of an actor that belong with the edited one in line with it: bends and twists; only the
// frame of their zones; smooth scaling.
void SyncJointPartnersInActor(actor* object, CZoneChannel* edited);
void SyncZoneFramePartnersInActor(actor* object, CZoneChannel* edited);
void SyncSmoothScalePartnersInActor(actor* object, CZoneChannel* edited);
