// The marker on which a magnet stands: a magnet pulls by what it has moved against its base.
#pragma once

#include "tavex/scene/actor/prop.h"

class CDeformerProp;

class baseProp : public prop {
  public:
    using prop::prop;
    void Reset() override;

    void LoadBaseGeometry();
    void CreateChannels();
    void FitToParent();  // centred under the parent's mesh, in its size

    int Draw(const Matrix4& view) override;
    void BuildBoxGeometry(float, float, float, float, float, float) override { CopyGeometryAsAlternate(); }
    bool IsConforming() const override { return true; }  // posing it updates the whole scene
    int ReadOldParameters(std::FILE*) override { return 0; }
    void Write(SceneWriter& out) override;  // tavex/fileformat

    ObjectRef<CDeformerProp> deformer;  // the magnet
};

// For markers and zones that are made for an actor: their place and size against its mesh, at every key.
void FitToParent(actor* object, float size, const Vector3& place);
float LargestExtent(const actor* object);
