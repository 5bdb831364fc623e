// A metafile being read. The members of a container follow it as objects of their own, and then an EndContainer.
#pragma once

#include <map>

#include "plugins/fmt3dmf/mf3d/library.h"

class MF3DInput;

// The user is asked about a version other than 1.0, once after each reset.
void MF3DResetVersionAlert();

MF3DError MF3DOpenStream(std::unique_ptr<MF3DStorageOps> storage, std::unique_ptr<MF3DInput>& stream);
MF3DError MF3DOpenInput(const std::string& path, std::unique_ptr<MF3DInput>& stream);
// After a failure the next call goes on behind what is damaged.
MF3DError MF3DReadObject(MF3DInput& stream, MF3DObjectPtr& object);
// The following reads deliver the target. With a path it is in the file of that name that lies beside this one.
MF3DError MF3DResolveReference(MF3DInput& stream, const MF3DObject& reference, const MF3DStringObject* path);

class MF3DInput final : public MF3DStream {
  public:
    explicit MF3DInput(std::unique_ptr<MF3DStorageOps> storage, std::string_view folder = {});
    MF3DObjectPtr Read();
    void MF3DOpenReferenceStream(uint32_t referenceID, const MF3DStringObject* path);
    void Close() override;

    uint64_t Position() const { return reader->Position(); }
    uint64_t Length() const;
    MF3DType TypeBeingRead() const { return typeBeingRead; }  // 0: none
    bool WasReferenced() const { return wasReferenced; }      // the last object came by way of a reference

  private:
    struct File;
    MF3DInput(std::shared_ptr<File> file, uint64_t position);

    void MF3DBinaryOpenHook();
    void MF3DTextOpenHook();
    MF3DObjectPtr ReadObjectAt(uint64_t& position, MF3DType type) const;
    MF3DObjectPtr ReadFromChild();
    MF3DObjectPtr ReadOwn();
    MF3DObjectPtr MF3DReadOneObject(bool isInGroupHead = false);
    void ReadGroupHead(MF3DBeginGroup& group);
    void TakeNote(MF3DObject& object, const MF3DHead& head);
    bool IsInside() const { return openGroups || reader->OpenBodies(); }

    std::shared_ptr<File> file;  // also of the streams that read its references
    std::unique_ptr<MF3DReader> reader;
    std::map<MF3DType, std::string> declaredTypes;
    size_t openGroups = 0;
    MF3DType typeBeingRead = {};

    std::unique_ptr<MF3DInput> child;  // reads the target of a reference
    bool readsOneObject = false;       // with all that is in it, if it is a container or a group
    bool isFinished = false, wasReferenced = false;
    size_t referencesFollowed = 0;
};
