// Places in the world as they are told under a carrier, and back: what the dials of an actor say there. Mathematics
// only. Nothing here knows a scene or changes one.
#pragma once

#include "tavex/base/math_types.h"

// ---- Carriers ----

// Boards and pedals are longer in one direction than in another, or lean where they hang on such.
bool IsStretched(const Matrix4& carrier);

// Place and turn of the carrier. Its size is the same all ways.
Matrix4 WithoutStretch(const Matrix4& carrier, float size);
float SizeByVolume(const Matrix4& carrier);

// From where an actor counts its place, at one frame.
struct CarrierPlace {
    Matrix4 world;   // in which it turns and has its size
    Matrix4 joints;  // first moves its joint along with a carrier whose own size does not reach what hangs on it
};
// The same without the stretch, in a size of its own.
CarrierPlace Upright(const CarrierPlace& carrier, float size);

// ---- Dials ----

// The axes in which an actor turns and has its size, against those of its mesh.
struct DialAxes {
    Matrix4 fromMesh, toMesh;
};

// What the rotate and scale dials hold: the size comes first.
struct DialledPlace {
    Matrix4 turn;
    Vector3 size;
};

enum class Keeps {
    Shape,  // as near as it can to where all three axes point
    Sight,  // looks along z, level: a light or a camera
};

// The dials with which an actor looks the same under the carrier. They cannot hold axes that lean: then the turn is the
// nearest one, and each axis is as long as it was in the world.
DialledPlace PlaceUnder(const Matrix4& carrier, const Matrix4& inWorld, const DialAxes& axes, Keeps keeps);
Matrix4 PlaceInWorld(const DialledPlace& dials, const Matrix4& carrier, const DialAxes& axes);

// Whether the dials can hold that. Other axes can, which lie along those of the stretch: by how many degrees they are
// turned about x, y and z.
bool AreHeld(const Matrix4& carrier, const Matrix4& inWorld, const DialAxes& axes);
Vector3 AxesThatHold(const Matrix4& carrier, const Matrix4& inWorld);
