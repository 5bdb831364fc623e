// Brings back the values that are stored with a part or a figure.
#pragma once

class actor;
class figure;

void ActorReapplyAndRefresh(actor* object);
void FigureResetOrigin(figure* object);  // every channel returns to its stored value, the root to its place
// The body turns about the abdomen. Where a frame turns it already, its centre stays: the figure would jump there.
void FigureCentreBody(figure* object);
