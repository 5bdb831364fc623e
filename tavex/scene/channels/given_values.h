// The one road for a value that the user gives a parameter: by its dial, a tool or its graph, inside a step of undo.
//
// Limits and locks hold, and a key holds the value at its frame. What poses a garment is set at who wears it.
#pragma once

class CChannel;

float GivenValue(CChannel& parameter);  // which the dial shows: without what other parameters add
void GiveValue(CChannel& parameter, float value);
void GiveValueAt(CChannel& parameter, float value, int frame);
