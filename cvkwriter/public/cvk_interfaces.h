// What a program sees of the streaming writer, CvkWriter.dll. It exports one symbol, `StaticCvkFactory`, a pointer to
// the factory; all else is reached through these interfaces. Both sides compile this header: the order of the
// operations is part of the contract.
//
//   builder = factory->CreateObjectBuilder()    fill it, Build() gives an object
//   writer = factory->CreateWriter()            Write() puts a list of objects into a stream
//
// Counted objects are handed out with a count of 0: AddRef() once to own one, Release() to give it up.
#pragma once

#include <cstdint>

struct CvkIdentifier {
    uint8_t bytes[16] = {};
    bool operator==(const CvkIdentifier&) const = default;
};

struct ICvkUnknown {
    virtual int32_t AddRef() = 0;                               // the new count
    virtual int32_t Release() = 0;                              // the new count; the object is gone when it is 0
    virtual void* QueryInterface(const CvkIdentifier* id) = 0;  // null for identifiers it does not know

  protected:
    ~ICvkUnknown() = default;
};

// Placement of an object: scaled, turned, moved.
struct CvkTransform {
    float translation[3] = {};
    float scale = 1;
    float axis[3] = {};
    float angle = 0;  // radians
};

// Texture and material come from the program while an object is built; the writer shows its own in the same way.
struct ICvkTexture {
    virtual const char* GetName() = 0;
    virtual bool IsValid() = 0;
    virtual void GetSize(int32_t* width, int32_t* height, int32_t* components) = 0;
    virtual const void* GetRow(int32_t row) = 0;  // row 0 is the lowest; components interleaved, a byte each
    virtual int32_t GetKind() = 0;                // 0 or 1
    virtual int32_t GetQuality() = 0;             // of the JPEG picture in the file, 0 to 100
    virtual bool GetFlag6() = 0;
    virtual bool GetFlag7() = 0;
    virtual void GetFlags8(int32_t* first, int32_t* second) = 0;
    virtual bool GetFlag9() = 0;
    virtual void* QueryInterface(const CvkIdentifier* id) = 0;

  protected:
    ~ICvkTexture() = default;
};

// False: the material has no such value. Components run from 0 to 1.
struct ICvkMaterial {
    virtual const char* GetName() = 0;
    virtual bool GetDiffuse(float* rgb) = 0;
    virtual bool GetSpecular(float* rgb) = 0;
    virtual bool GetAmbient(float* rgb) = 0;
    virtual bool GetColour4(float* rgb) = 0;
    virtual bool GetInt(int32_t* shininess) = 0;

  protected:
    ~ICvkMaterial() = default;
};

// Steers the level of detail of an object. The setters return what was reached.
struct ICvkDynaRes {
    virtual void GetFaceRange(int32_t* least, int32_t* current, int32_t* most) = 0;
    virtual int32_t SetFaceCount(int32_t count) = 0;
    virtual int32_t GetMinFaceCount() = 0;
    virtual int32_t GetFaceCount() = 0;
    virtual int32_t GetMaxFaceCount() = 0;
    virtual void GetVertexRange(int32_t* least, int32_t* current, int32_t* most) = 0;
    virtual int32_t SetVertexCount(int32_t count) = 0;
    virtual int32_t GetMinVertexCount() = 0;
    virtual int32_t GetVertexCount() = 0;
    virtual int32_t GetMaxVertexCount() = 0;
    virtual void GetStepRange(int32_t* first, int32_t* current, int32_t* count) = 0;
    virtual int32_t SetStep(int32_t step) = 0;
    virtual int32_t GetFirstStep() = 0;
    virtual int32_t GetStep() = 0;
    virtual int32_t GetStepCount() = 0;

  protected:
    ~ICvkDynaRes() = default;
};

// A mesh at its current level of detail. Indices come in triples, one for each corner of a triangle. What it returns by
// pointer lives as long as the object.
struct ICvkObject : ICvkUnknown {
    virtual const char* GetName() = 0;
    virtual void GetBounds(float* minMax) = 0;  // 6 floats, in the mesh's own coordinates
    virtual int32_t GetVertexCount() = 0;
    virtual const float* GetPositions() = 0;
    virtual int32_t GetTriangleCount() = 0;
    virtual void GetTriangles(int32_t* triples) = 0;
    virtual int32_t GetTexCoordCount() = 0;
    virtual const float* GetTexCoords() = 0;
    virtual bool HasTexCoords() = 0;
    virtual bool HasVertexNormals() = 0;
    virtual int32_t GetNormalCount() = 0;
    virtual const float* GetNormals() = 0;
    virtual void GetTriangleNormalIndices(int32_t* triples) = 0;
    virtual bool HasSmoothingGroups() = 0;
    virtual void GetSmoothingGroups(uint32_t* words) = 0;
    virtual bool HasCreaseAngle() = 0;
    virtual float GetCreaseAngle() = 0;  // degrees
    virtual CvkTransform* GetTransform(CvkTransform* transform) = 0;
    virtual bool HasVertexColours() = 0;
    virtual void GetVertexColours(uint32_t* colours) = 0;
    virtual bool HasFaceColours() = 0;
    virtual void GetFaceColours(uint32_t* colours) = 0;
    virtual ICvkTexture* GetTexture() = 0;
    virtual ICvkMaterial* GetMaterial() = 0;
    virtual int32_t GetGroupCount() = 0;
    virtual int32_t GetGroupTriangleCount(int32_t group) = 0;
    virtual void GetGroupTriangles(int32_t group, int32_t* triangles) = 0;
    virtual void GetGroupTexCoordIndices(int32_t group, int32_t* triples) = 0;
    virtual void GetGroupNormalIndices(int32_t group, int32_t* triples) = 0;
    virtual ICvkTexture* GetGroupTexture(int32_t group) = 0;
    virtual ICvkMaterial* GetGroupMaterial(int32_t group) = 0;
    virtual ICvkDynaRes* GetDynaRes() = 0;

  protected:
    ~ICvkObject() = default;
};

struct ICvkCallback {
    virtual void Progress(float fraction) = 0;

  protected:
    ~ICvkCallback() = default;
};

// Arrays are copied; textures and materials are read by Build, which empties the builder. The normal indices and
// smoothing groups come after the triangles, a group's texture coordinate indices after its triangles.
struct ICvkObjectBuilder : ICvkUnknown {
    virtual void SetPositions(const float* positions, int32_t count) = 0;
    virtual void SetTriangles(const int32_t* triples, int32_t count) = 0;
    virtual void SetTextureCoords(const float* coords, int32_t count) = 0;
    virtual void SetNormals(const float* normals, int32_t count) = 0;
    virtual void SetFlag7() = 0;  // the normals are one for each position
    virtual void SetTriangleNormalIndices(const int32_t* triples) = 0;
    virtual void SetCreaseAngle(float degrees) = 0;
    virtual void SetSmoothingGroups(const uint32_t* words) = 0;
    virtual void SetTransform(const CvkTransform* transform) = 0;
    virtual void SetVertexColours(const uint32_t* colours) = 0;  // not used
    virtual void SetFaceColours(const uint32_t* colours) = 0;    // not used
    virtual void SetTexture(ICvkTexture* texture) = 0;
    virtual void SetMaterial(ICvkMaterial* material) = 0;
    virtual void SetGroupCount(int32_t count) = 0;
    virtual void SetGroupTriangles(int32_t group, const int32_t* triangles, int32_t count) = 0;
    virtual void SetGroupTexCoordIndices(int32_t group, const int32_t* triples) = 0;
    virtual void SetGroupTexture(int32_t group, ICvkTexture* texture) = 0;
    virtual void SetGroupMaterial(int32_t group, ICvkMaterial* material) = 0;
    virtual void SetFlag21() = 0;                           // make the mesh progressive
    virtual ICvkObject* Build(ICvkCallback* callback) = 0;  // null without triangles and finite positions; may throw
    virtual void SetFlag23() = 0;                           // not used

  protected:
    ~ICvkObjectBuilder() = default;
};

// Both are the program's.
struct ICvkObjectList : ICvkUnknown {
    virtual int32_t GetCount() = 0;
    virtual ICvkObject* GetItem(int32_t index) = 0;

  protected:
    ~ICvkObjectList() = default;
};
struct ICvkOutputStream {
    virtual int32_t Write(const void* data, int32_t count) = 0;  // has to take all; the result is not looked at
    virtual void Flush() = 0;

  protected:
    ~ICvkOutputStream() = default;
};

struct ICvkWriter : ICvkUnknown {
    // The file reaches the stream whole, or nothing does and the result is kCvkWriteFailed. Otherwise the result is
    // that of the list's Release.
    virtual int32_t Write(ICvkOutputStream* out, ICvkObjectList* objects) = 0;

  protected:
    ~ICvkWriter() = default;
};
constexpr int32_t kCvkWriteFailed = -1;

struct ICvkFactory : ICvkUnknown {
    virtual ICvkObjectBuilder* CreateObjectBuilder() = 0;
    virtual ICvkObject* CreateObject() = 0;  // without a mesh
    virtual void* CreateNothing() = 0;       // always null
    virtual ICvkWriter* CreateWriter() = 0;

  protected:
    ~ICvkFactory() = default;
};
