// Who points at something keeps that way when it stops.
#pragma once

class actor;

void ActorKeepAim(actor* object);       // its own dials take the direction in which it points
void ActorStopPointing(actor* object);  // what is no body part goes on looking where it did
