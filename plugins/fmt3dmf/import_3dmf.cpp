#include "plugins/fmt3dmf/import_3dmf.h"

#include "plugins/fmt3dmf/alerts.h"
#include "plugins/fmt3dmf/mf3d/input_stream.h"
#include "plugins/fmt3dmf/prop_builder.h"
#include "plugins/fmt3dmf/results.h"
#include "plugins/fmt3dmf/retained_list.h"
#include "plugins/kit/file_path.h"
#include "plugins/kit/import_surroundings.h"
#include "plugins/kit/plugin_entry.h"
#include "plugins/kit/suite_acquisition.h"

namespace {

constexpr ViewRecord kView = {.width = 30, .gaze = {}, .eye = {-4, -8, 3}, .up = {0, 0, 1}};

bool IsVersionRefusal(MF3DError error) {
    return error == kMF3DOldVersionRefused || error == kMF3DNewVersionRefused;
}

std::string CharactersOf(MF3DType type) {
    std::string text;
    for (int shift = 24; shift >= 0; shift -= 8) {
        const auto c = char(type >> shift);
        text += c >= ' ' && c <= '~' ? c : '?';
    }
    return text;
}

class Import {
  public:
    Import(MF3DInput& stream, const std::string& name) : stream(stream), name(name), builder(name) {}
    void Run();

    RetainedObjectList* retained = nullptr;

  private:
    MF3DObjectPtr Next();  // null at the end
    void Use(MF3DObjectPtr object);
    void Follow(MF3DObjectPtr reference, bool hasPath);

    MF3DInput& stream;
    const std::string name;
    PropBuilder builder;
    size_t objectsRead = 0;
    bool leavesOutDamaged = false;
};

void Import::Run() {
    CheckHost(SendSurroundings(kView));
    CheckHost(gSuite3D->BeginTriangles());
    gSuite3D->BeginTextures();
    if (gRetainsRawObjects) retained = NewRetainedList();

    bool isFirstInContainer = false;
    while (MF3DObjectPtr object = Next()) {
        const MF3DType type = object->type;
        type == kMF3DObjReference ? Follow(std::move(object), isFirstInContainer) : Use(std::move(object));
        isFirstInContainer = type == kMF3DObjContainer;
    }
    builder.Finish();
}

MF3DObjectPtr Import::Next() {
    constexpr size_t kObjectsBetweenReports = 4096;
    for (;;) {
        if (objectsRead++ % kObjectsBetweenReports == 0) {
            gUserSuite->Progress(int32_t(stream.Position()), int32_t(stream.Length()));
            if (gUserSuite->Cancelled()) StopWith(kPlugInCancelled);
        }
        MF3DObjectPtr object;
        const MF3DError error = MF3DReadObject(stream, object);
        if (!error || error == kMF3DNoMoreObjects) return object;
        if (error == kMF3DOutOfMemory || IsVersionRefusal(error)) StopWith(error);
        if (leavesOutDamaged) continue;
        constexpr int16_t kGoOn = 2;
        const int16_t answer =
            ShowAlert(kDamagedObjectAlert, {std::to_string(objectsRead), CharactersOf(stream.TypeBeingRead()), name});
        if (answer != kGoOn) StopWith(error);
        leavesOutDamaged = true;
    }
}

// What a reference has led to is not kept a second time.
void Import::Use(MF3DObjectPtr object) {
    builder.Convert3dmfObject(*object);
    if (retained && !stream.WasReferenced()) AppendRetained(*retained, std::move(object));
}

// A reference into another file stands in a container with the path of that file.
void Import::Follow(MF3DObjectPtr reference, bool hasPath) {
    MF3DObjectPtr path = hasPath ? Next() : nullptr;
    const int32_t result = hasPath && (!path || path->type != kMF3DObjMacintoshPath)
                               ? int32_t(kNoPathInReference)
                               : MF3DResolveReference(stream, *reference, static_cast<MF3DStringObject*>(path.get()));
    if (result && result != kMF3DOutOfMemory && !IsVersionRefusal(MF3DError(result)))
        ShowAlert(kReferenceAlert, {name});
    CheckHost(result);
    Use(std::move(reference));
    if (path) Use(std::move(path));
}

int32_t ReadProp(MF3DInput& stream, const std::string& name) {
    ImportHeader header;
    if (const int32_t result = gSuite3D->BeginImport(&header)) return result;
    gUserSuite->ProgressText(ListText(kReadingText, name).c_str());
    Import import(stream, name);
    int32_t result = ResultOf([&] { import.Run(); });
    gUserSuite->EndProgress();
    if (result)
        gSuite3D->AbortImport();
    else
        result = gSuite3D->EndImport();
    if (result) {
        gSuite3D->RetainImport(nullptr, nullptr);
        FreeRetainedList(import.retained);
    }
    return result;
}

int32_t Report3dmfResult(int32_t result) {
    if (result == kMF3DOutOfMemory) ShowAlert(kNoMemoryAlert);
    return result;
}

}  // namespace

int32_t Import3dmf(const std::string& path) {
    const std::string name = path.substr(PathFolder(path).size());
    gRetainsRawObjects = gGlobals->retainRawObjects;
    MF3DResetVersionAlert();
    std::unique_ptr<MF3DInput> stream;
    const MF3DError error = MF3DOpenInput(path, stream);
    if (error && error != kMF3DOutOfMemory && !IsVersionRefusal(error))
        ShowAlert(error == kMF3DCannotOpen ? kNotOpenedAlert : kNoMetafileAlert, {name});
    return Report3dmfResult(error ? error : ReadProp(*stream, name));
}
