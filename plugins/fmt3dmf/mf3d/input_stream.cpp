#include "plugins/fmt3dmf/mf3d/input_stream.h"

#include <unordered_map>

#include "plugins/fmt3dmf/alerts.h"
#include "plugins/fmt3dmf/mf3d/binary_form.h"
#include "plugins/fmt3dmf/mf3d/object_types.h"
#include "plugins/fmt3dmf/mf3d/text_form.h"
#include "plugins/fmt3dmf/mf3d/text_scanning.h"
#include "plugins/kit/file_path.h"

namespace {

// References may lead in a circle, or each to several others.
constexpr size_t kDeepestReference = 32, kMostReferences = 100'000;

bool hasAskedAboutVersion = false;

void CheckVersion(const MF3DMetafile& header) {
    if ((header.majorVersion == 1 && header.minorVersion == 0) || std::exchange(hasAskedAboutVersion, true)) return;
    const bool isOld = header.majorVersion < 1;
    Require(ChoosesFirstButton(isOld ? kOldVersionAlert : kNewVersionAlert),
            isOld ? kMF3DOldVersionRefused : kMF3DNewVersionRefused);
}

MF3DForm FormOf(MF3DStorageOps& storage) {
    MF3DType first = {};
    storage.Read(&first, sizeof first);
    storage.SetPosition(0);
    if (first == kMF3DObjMetafile) return MF3DForm::Binary;
    return first == kMF3DObjMetafileSwapped ? MF3DForm::SwappedBinary : MF3DForm::Text;
}

}  // namespace

struct MF3DInput::File {
    std::unique_ptr<MF3DStorageOps> storage;
    std::string folder;
    MF3DForm form = MF3DForm::Binary;
    std::string text;                    // all of a text file
    std::unique_ptr<MF3DReader> origin;  // of all its readers
    MF3DSeeds seeds;
    std::unordered_map<uint32_t, uint64_t> positions;   // by reference ID
    std::unordered_map<uint64_t, MF3DLabelRef> labels;  // by position

    void AddEntry(const MF3DTableOfContents::Entry& entry, uint64_t position) {
        if (entry.referenceID && positions.emplace(entry.referenceID, position).second)
            labels.emplace(position, MF3DLabelRef{entry.referenceID, entry.location.label});
    }
};

// ---- Opening ----

MF3DInput::MF3DInput(std::unique_ptr<MF3DStorageOps> storage, std::string_view folder)
    : file(std::make_shared<File>()) {
    file->storage = std::move(storage);
    file->folder = folder;
    file->form = FormOf(*file->storage);
    file->form == MF3DForm::Text ? MF3DTextOpenHook() : MF3DBinaryOpenHook();
    reader = file->origin->ReaderAt(0);
}

MF3DInput::MF3DInput(std::shared_ptr<File> shared, uint64_t position)
    : file(std::move(shared)), reader(file->origin->ReaderAt(position)), readsOneObject(true) {}

void MF3DInput::MF3DBinaryOpenHook() {
    file->origin = NewBinaryReader(*file->storage, file->form);
    uint64_t position = 0, bytesOfTables = 0;
    uint64_t next = static_cast<MF3DMetafile&>(*ReadObjectAt(position, kMF3DObjMetafile)).toc.offset;
    while (next) {
        position = next;
        const MF3DObjectPtr object = ReadObjectAt(position, kMF3DObjTableOfContents);
        bytesOfTables += position - next;
        Require(bytesOfTables <= Length(), kMF3DMalformed);  // they lead in a circle
        const auto& table = static_cast<const MF3DTableOfContents&>(*object);
        file->seeds.Include(table.seeds);
        for (const auto& entry : table.entries) file->AddEntry(entry, entry.location.offset);
        next = table.next.offset;
    }
}

void MF3DInput::MF3DTextOpenHook() {
    file->text.resize(Length());
    file->storage->Read(file->text.data(), file->text.size());
    const MF3DTextIndex index = MF3DPreScan(file->text);
    file->origin = NewTextReader(file->text);
    for (uint64_t position : index.tablesOfContents) {
        const MF3DObjectPtr object = ReadObjectAt(position, kMF3DObjTableOfContents);
        const auto& table = static_cast<const MF3DTableOfContents&>(*object);
        file->seeds.Include(table.seeds);
        for (const auto& entry : table.entries)
            if (const auto label = index.labels.find(LabelKey(entry.location.label)); label != index.labels.end())
                file->AddEntry(entry, label->second);
    }
}

// Leaves the position behind it.
MF3DObjectPtr MF3DInput::ReadObjectAt(uint64_t& position, MF3DType type) const {
    Require(position < Length(), kMF3DMalformed);
    MF3DInput stream(file, position);
    MF3DObjectPtr object = stream.MF3DReadOneObject();
    Require(object->type == type, kMF3DMalformed);
    position = stream.Position();
    return object;
}

uint64_t MF3DInput::Length() const {
    return file->storage->Length();
}

void MF3DInput::Close() {
    if (child) child->Close();
    Require(!reader->OpenBodies(), kMF3DEndedInside);
}

// ---- Reading ----

MF3DObjectPtr MF3DInput::Read() {
    typeBeingRead = {};
    MF3DObjectPtr object = child ? ReadFromChild() : nullptr;
    wasReferenced = object != nullptr;
    return object ? std::move(object) : ReadOwn();
}

// Null when it has no more.
MF3DObjectPtr MF3DInput::ReadFromChild() {
    MF3DObjectPtr object;
    const MF3DError result = ResultOf([&] { object = child->Read(); });
    typeBeingRead = child->typeBeingRead;
    if (result == kMF3DNoMoreObjects)
        Require(!std::exchange(child, nullptr)->IsInside(), kMF3DEndedInside);
    else
        Check(result);
    return object;
}

MF3DObjectPtr MF3DInput::ReadOwn() {
    for (;;) {
        Require(!isFinished || IsInside(), kMF3DNoMoreObjects);
        isFinished = readsOneObject;
        if (reader->OpenBodies() && reader->IsBodyFinished()) {
            reader->EndObject();
            return MF3DNewObject(kMF3DObjEndContainer);
        }
        MF3DObjectPtr object = MF3DReadOneObject();
        if (object->type != kMF3DObjTableOfContents && object->type != kMF3DObjType) return object;
    }
}

// The body of a container stays open.
MF3DObjectPtr MF3DInput::MF3DReadOneObject(bool isInGroupHead) {
    const size_t depth = reader->OpenBodies();
    const MF3DHead head = reader->BeginObject();
    typeBeingRead = head.type;
    MF3DObjectPtr object;
    const MF3DError result = ResultOf([&] {
        const bool isGroupMark = head.type == kMF3DObjBeginGroup || head.type == kMF3DObjEndGroup;
        Require(!(isInGroupHead && isGroupMark), kMF3DMalformed);
        object = MF3DNewObject(head.type == kMF3DObjEndContainer ? kMF3DObjUnknown : head.type);
        MF3DFindTypeByCode(object->type).fields(*object, *reader);
        if (head.type == kMF3DObjBeginGroup) ReadGroupHead(static_cast<MF3DBeginGroup&>(*object));
        if (head.type != kMF3DObjContainer) reader->EndObject();
        TakeNote(*object, head);
    });
    while (result && reader->OpenBodies() > depth) reader->SkipObject();
    Check(result);
    return object;
}

// What kind of group it is, and its state. Some programs put the two into a container.
void MF3DInput::ReadGroupHead(MF3DBeginGroup& group) {
    const size_t depth = reader->OpenBodies();
    while (!reader->IsBodyFinished() || reader->OpenBodies() > depth) {
        if (reader->IsBodyFinished()) {
            reader->EndObject();
            continue;
        }
        MF3DObjectPtr member = MF3DReadOneObject(true);
        if (member->type != kMF3DObjContainer && !group.second)
            (group.group ? group.second : group.group) = std::move(member);
    }
    Require(group.group != nullptr, kMF3DNoGroupObject);
}

// Between the stream and an object that has been read.
void MF3DInput::TakeNote(MF3DObject& object, const MF3DHead& head) {
    if (const auto label = file->labels.find(head.position); label != file->labels.end()) {
        object.label.reset(MF3DNew<MF3DLabelRef>());
        *object.label = label->second;
    }
    switch (object.type) {
        case kMF3DObjMetafile:
        case kMF3DObjMetafileSwapped: {
            auto& header = static_cast<MF3DMetafile&>(object);
            header.seeds = file->seeds;
            return CheckVersion(header);
        }
        case kMF3DObjBeginGroup: ++openGroups; return;
        case kMF3DObjEndGroup:
            Require(openGroups > 0, kMF3DNoOpenGroup);
            --openGroups;
            return;
        case kMF3DObjType: {
            const auto& declaration = static_cast<const MF3DTypeDecl&>(object);
            const auto code = MF3DType(declaration.code);
            Require(IsCustomType(code) && declaredTypes.emplace(code, declaration.name).second, kMF3DBadCustomType);
            return file->seeds.Include({.type = declaration.code - 1});
        }
        case kMF3DObjUnknown: {
            auto& unknown = static_cast<MF3DUnknownObject&>(object);
            const auto declared = declaredTypes.find(head.type);
            unknown.code = head.type;
            unknown.name = declared == declaredTypes.end() ? head.name : declared->second;
            unknown.form = file->form;
            return;
        }
        default: return;
    }
}

// ---- References ----

void MF3DInput::MF3DOpenReferenceStream(uint32_t referenceID, const MF3DStringObject* path) {
    MF3DInput* parent = this;
    size_t depth = 0;
    for (; parent->child; ++depth) parent = parent->child.get();
    Require((referenceID || path) && depth < kDeepestReference && ++referencesFollowed <= kMostReferences,
            kMF3DBadReference);

    std::shared_ptr<File> source = parent->file;
    if (path) {
        // Its folders are those of another machine, and a file must not have just any other one read.
        const std::string_view full = path->value, name = full.substr(full.find_last_of(":/\\") + 1);
        Require(!file->folder.empty(), kMF3DCannotOpen);
        auto whole = std::make_unique<MF3DInput>(MF3DFileOpen({file->folder + std::string(name)}), file->folder);
        if (!referenceID) return void(parent->child = std::move(whole));
        source = whole->file;
    }
    const auto target = source->positions.find(referenceID);
    Require(target != source->positions.end() && target->second < source->storage->Length(), kMF3DTargetNotFound);
    parent->child.reset(new MF3DInput(source, target->second));
}

// ---- The interface ----

void MF3DResetVersionAlert() {
    hasAskedAboutVersion = false;
}

MF3DError MF3DOpenStream(std::unique_ptr<MF3DStorageOps> storage, std::unique_ptr<MF3DInput>& stream) {
    return ResultOf([&] { stream = std::make_unique<MF3DInput>(std::move(storage)); });
}

MF3DError MF3DOpenInput(const std::string& path, std::unique_ptr<MF3DInput>& stream) {
    return ResultOf([&] { stream = std::make_unique<MF3DInput>(MF3DFileOpen({path}), PathFolder(path)); });
}

MF3DError MF3DReadObject(MF3DInput& stream, MF3DObjectPtr& object) {
    object = nullptr;
    return ResultOf([&] { object = stream.Read(); });
}

MF3DError MF3DResolveReference(MF3DInput& stream, const MF3DObject& reference, const MF3DStringObject* path) {
    if (reference.type != kMF3DObjReference) return kMF3DNotAReference;
    const uint32_t referenceID = static_cast<const MF3DReference&>(reference).referenceID;
    return ResultOf([&] { stream.MF3DOpenReferenceStream(referenceID, path); });
}
