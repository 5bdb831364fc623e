// The two ways in which an actor's mesh is drawn besides that through the render context.
#pragma once

class actor;
class TVLPixelMap;
struct GeomDisplayMesh;
struct GeomMesh;

// Hands the mesh to the renderer of final images, or draws its edges as lines: on top of the picture, while something
// is dragged, or where there is no render context.
void DrawMeshWithoutContext(actor& object, GeomMesh* mesh, GeomDisplayMesh* display, bool full);

// The picture of a place in the lists of image maps; null without one.
const TVLPixelMap* TextureImage(int index);

// The pen of sketched outlines, chosen by number keys.
int SketchStroke();
