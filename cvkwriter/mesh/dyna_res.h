// A mesh whose level of detail can be changed: the mesh object asks its history, the history does the work.
#pragma once

namespace kvo {

class VirtDynaRes {
  public:
    virtual ~VirtDynaRes() = default;

    // The setters go as near as they can and return what was reached.
    virtual void FaceCountRange(int& least, int& current, int& most) const = 0;
    virtual int SetFaceCount(int count) = 0;
    virtual int MinFaceCount() const = 0;
    virtual int FaceCount() const = 0;
    virtual int MaxFaceCount() const = 0;

    virtual void VertexCountRange(int& least, int& current, int& most) const = 0;
    virtual int SetVertexCount(int count) = 0;
    virtual int MinVertexCount() const = 0;
    virtual int VertexCount() const = 0;
    virtual int MaxVertexCount() const = 0;

    // Vertex splits that are applied to the coarsest mesh.
    virtual void SplitRange(int& first, int& current, int& count) const = 0;
    virtual int SetSplitPosition(int position) = 0;
    virtual int FirstSplit() const = 0;
    virtual int SplitPosition() const = 0;
    virtual int SplitCount() const = 0;
};

}  // namespace kvo
