#include "plugins/fmt3dmf/mf3d/output_stream.h"

#include "plugins/fmt3dmf/mf3d/binary_form.h"
#include "plugins/fmt3dmf/mf3d/object_types.h"
#include "plugins/fmt3dmf/mf3d/text_form.h"
#include "plugins/fmt3dmf/mf3d/text_scanning.h"

MF3DOutput::MF3DOutput(MF3DForm form, std::unique_ptr<MF3DStorageOps> bytes) : form(form), storage(std::move(bytes)) {
    Require(form >= MF3DForm::Binary && form <= MF3DForm::Text, kMF3DNoSuchForm);
    writer = form == MF3DForm::Text ? NewTextWriter(*storage) : NewBinaryWriter(*storage, form);
    contents.type = kMF3DObjTableOfContents;
    contents.next.label = "nextTOC";
}

void MF3DOutput::Write(const MF3DObject& object) {
    MF3DType code = object.type;
    if (code == kMF3DObjUnknown) {
        const auto& unknown = static_cast<const MF3DUnknownObject&>(object);
        MF3DDeclareType(unknown);
        code = unknown.code;
    }
    if (code == kMF3DObjMetafile || code == kMF3DObjMetafileSwapped)
        TakeSeeds(static_cast<const MF3DMetafile&>(object).seeds);
    if (std::exchange(entryAwaitsType, false) && code != kMF3DObjEndContainer) contents.entries.back().type = code;
    if (object.label) AddEntry(*object.label, code);
    WriteFramed(object, code);
}

void MF3DOutput::WriteFramed(const MF3DObject& object, MF3DType code) {
    if (code != kMF3DObjEndContainer) writer->BeginObject(code);
    // The list of fields serves reading, too; a writer leaves them as they are.
    MF3DFindTypeByCode(object.type).fields(const_cast<MF3DObject&>(object), *writer);
    if (code == kMF3DObjBeginGroup) {
        const auto& begin = static_cast<const MF3DBeginGroup&>(object);
        Require(begin.group != nullptr, kMF3DNoGroupObject);
        writer->NewLine();
        Write(*begin.group);
        if (begin.second) Write(*begin.second);
    }
    if (code != kMF3DObjContainer) writer->EndObject();
    writer->NewLine();
}

void MF3DOutput::MF3DDeclareType(const MF3DUnknownObject& object) {
    Require(IsCustomType(object.code), kMF3DBadCustomType);
    Require(object.form == form, kMF3DOtherForm);
    const auto [declared, isNew] = declaredTypes.emplace(object.code, object.name);
    Require(!MF3DNamesDiffer(declared->second, object.name), kMF3DBadCustomType);
    if (!isNew) return;
    contents.seeds.Include({.type = int32_t(object.code) - 1});
    WriteFramed(MF3DTypeDecl{{kMF3DObjType}, int32_t(object.code), object.name}, kMF3DObjType);
}

void MF3DOutput::AddEntry(const MF3DLabelRef& label, MF3DType type) {
    Require(label.referenceID != UINT32_MAX, kMF3DBadReference);
    Require(referenceIDs.insert(label.referenceID).second, kMF3DReferenceUsedTwice);
    const MF3DLocation location = writer->Label(label.referenceID, label.name);
    Require(location.label.empty() || labels.insert(LabelKey(location.label)).second, kMF3DLabelUsedTwice);
    contents.seeds.Include({.reference = label.referenceID + 1});
    contents.entries.push_back({label.referenceID, location, type});
    entryAwaitsType = type == kMF3DObjContainer;
}

void MF3DOutput::TakeSeeds(const MF3DSeeds& seeds) {
    Require(seeds.reference <= INT32_MAX, kMF3DBadReference);
    contents.seeds.Include(seeds);
}

void MF3DOutput::Close() {
    if (contents.seeds != MF3DSeeds()) {
        writer->PatchTocLocation();
        Write(contents);
    }
    storage->Close();
}

MF3DError MF3DOpenOutputStream(MF3DForm form, std::unique_ptr<MF3DStorageOps> storage,
                               std::unique_ptr<MF3DOutput>& stream) {
    return ResultOf([&] { stream = std::make_unique<MF3DOutput>(form, std::move(storage)); });
}

MF3DError MF3DOpenOutput(MF3DForm form, const std::string& path, std::unique_ptr<MF3DOutput>& stream) {
    return ResultOf([&] { Check(MF3DOpenOutputStream(form, MF3DFileOpen({path, true}), stream)); });
}

MF3DError MF3DWriteObject(MF3DOutput& stream, const MF3DObject& object) {
    return ResultOf([&] { stream.Write(object); });
}
