// A metafile being written. A container stays open until an EndContainer is written; if objects have labels, a table
// of contents ends the file.
#pragma once

#include <map>
#include <set>

#include "plugins/fmt3dmf/mf3d/library.h"

class MF3DOutput;

MF3DError MF3DOpenOutputStream(MF3DForm form, std::unique_ptr<MF3DStorageOps> storage,
                               std::unique_ptr<MF3DOutput>& stream);
MF3DError MF3DOpenOutput(MF3DForm form, const std::string& path, std::unique_ptr<MF3DOutput>& stream);
MF3DError MF3DWriteObject(MF3DOutput& stream, const MF3DObject& object);

class MF3DOutput final : public MF3DStream {
  public:
    MF3DOutput(MF3DForm form, std::unique_ptr<MF3DStorageOps> storage);
    void Write(const MF3DObject& object);
    void Close() override;

  private:
    void MF3DDeclareType(const MF3DUnknownObject& object);
    void AddEntry(const MF3DLabelRef& label, MF3DType type);
    void TakeSeeds(const MF3DSeeds& seeds);
    void WriteFramed(const MF3DObject& object, MF3DType code);

    const MF3DForm form;
    std::unique_ptr<MF3DStorageOps> storage;
    std::unique_ptr<MF3DWriter> writer;
    std::map<MF3DType, std::string> declaredTypes;
    MF3DTableOfContents contents;
    std::set<uint32_t> referenceIDs;
    std::set<std::string> labels;
    bool entryAwaitsType = false;  // that of a container is the type of its first member
};
