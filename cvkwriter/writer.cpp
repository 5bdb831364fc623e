#include "cvkwriter/writer.h"

#include <memory>
#include <vector>

#include "cvkwriter/cvk_object.h"
#include "cvkwriter/object_builder.h"
#include "cvkwriter/ref_counting.h"
#include "cvkwriter/stream/record_tree.h"

namespace kvo {

namespace {

// The stream of the program. The records hold it until the file is complete: that arrives in one piece.
class CCvkStream final : public IOBitStream {
  public:
    explicit CCvkStream(ICvkOutputStream& out) : IOBitStream(10240), out_(out) { Reset(kWrite); }

  private:
    size_t ReadSource(uint8_t*, size_t) override { return 0; }
    size_t WriteSink(const uint8_t* data, size_t bytes) override {
        out_.Write(data, int32_t(bytes));
        return bytes;
    }
    ICvkOutputStream& out_;
};

// An object that the program implements itself is built anew from what it shows.
std::unique_ptr<DuTrans> Rebuild(ICvkObject& object) {
    const Ref<irefobj_del<CCvkObjectBuilder>> builder = new irefobj_del<CCvkObjectBuilder>;
    const size_t triangles = std::max(object.GetTriangleCount(), 0);
    std::vector<int32_t> indices(triangles * 3);
    std::vector<uint32_t> words(triangles);
    object.GetTriangles(indices.data());
    builder->SetTriangles(indices.data(), int32_t(triangles));
    const int32_t vertices = object.GetVertexCount();
    builder->SetPositions(object.GetPositions(), vertices);
    builder->SetTextureCoords(object.GetTexCoords(), object.GetTexCoordCount());
    builder->SetNormals(object.GetNormals(), object.GetNormalCount());
    if (object.HasVertexNormals()) builder->SetFlag7();
    std::ranges::fill(indices, 0);
    object.GetTriangleNormalIndices(indices.data());
    builder->SetTriangleNormalIndices(indices.data());
    if (object.HasSmoothingGroups()) {
        object.GetSmoothingGroups(words.data());
        builder->SetSmoothingGroups(words.data());
    }
    if (object.HasCreaseAngle()) builder->SetCreaseAngle(object.GetCreaseAngle());
    CvkTransform transform;
    object.GetTransform(&transform);
    builder->SetTransform(&transform);
    builder->SetTexture(object.GetTexture());
    builder->SetMaterial(object.GetMaterial());

    const int32_t groups = object.GetGroupCount();
    builder->SetGroupCount(groups);
    for (int32_t group = 0; group < groups; ++group) {
        const int32_t count = std::max(object.GetGroupTriangleCount(group), 0);
        indices.assign(size_t(count) * 3, 0);
        object.GetGroupTriangles(group, indices.data());
        builder->SetGroupTriangles(group, indices.data(), count);
        std::ranges::fill(indices, 0);
        object.GetGroupTexCoordIndices(group, indices.data());
        builder->SetGroupTexCoordIndices(group, indices.data());
        builder->SetGroupTexture(group, object.GetGroupTexture(group));
        builder->SetGroupMaterial(group, object.GetGroupMaterial(group));
    }
    builder->SetFlag21();
    return builder->BuildMesh(nullptr);
}

void WriteObjects(ICvkOutputStream& out, ICvkObjectList& list) {
    std::vector<Ref<ICvkObject>> objects;  // they own the meshes that are borrowed here
    std::vector<std::unique_ptr<DuTrans>> rebuilt;
    std::vector<DuTrans*> meshes;
    for (int32_t i = 0; i < list.GetCount(); ++i) {
        const Ref<ICvkObject>& object = objects.emplace_back(list.GetItem(i));
        if (!object) continue;
        if (void* own = object->QueryInterface(&kLibraryObject))
            meshes.push_back(&static_cast<CCvkObject*>(own)->Mesh());
        else if (rebuilt.push_back(Rebuild(*object)); rebuilt.back())
            meshes.push_back(rebuilt.back().get());
    }
    CCvkStream stream(out);
    RFOHistFile(stream).Write(meshes);
}

}  // namespace

int32_t CCvkWriter::Write(ICvkOutputStream* out, ICvkObjectList* objects) {
    if (!objects) return 0;
    objects->AddRef();
    bool written = true;
    try {
        if (out) WriteObjects(*out, *objects);
    } catch (...) {  // the caller is another library, and nothing has reached its stream yet
        written = false;
    }
    const int32_t left = objects->Release();
    return written ? left : kCvkWriteFailed;
}

}  // namespace kvo
