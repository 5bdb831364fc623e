#include "plugins/kit/plugin_entry.h"

#include <cstring>
#include <new>
#include <stdexcept>
#include <vector>

#include "macshim/memory/memory_manager.h"
#include "platform/modules.h"
#include "plugins/kit/format_registration.h"
#include "plugins/kit/suite_acquisition.h"

PlugInGlobals* gGlobals = nullptr;

namespace {

// ---- What the library tells about itself without being called ----

struct Bytes : std::vector<uint8_t> {
    Bytes& Number(uint32_t value, int size = 4) {
        for (int i = 0; i < size; ++i) push_back(uint8_t(value >> 8 * i));
        return *this;
    }
    Bytes& Text(std::string_view text, size_t width = 0) {
        insert(end(), text.begin(), text.end());
        resize(size() + (width > text.size() ? width - text.size() : 0));
        return *this;
    }
    Bytes& Property(uint32_t key, const Bytes& data) {
        Number('8BIM').Number(key).Number(0).Number(uint32_t(data.size()));
        insert(end(), data.begin(), data.end());
        resize(size() + (4 - data.size() % 4) % 4);
        return *this;
    }
};

Bytes MakePropertyList(std::string_view name) {
    Bytes channels;
    for (int i = 0; i < 12; ++i) channels.Number(i ? 24 : 1, 2);
    return Bytes()
        .Number(1, 2)
        .Number(0)
        .Number(11)
        .Property('kind', Bytes().Number('8BIF'))
        .Property('name', Bytes().Number(uint32_t(name.size()), 1).Text(name))
        .Property('vers', Bytes().Number(0x00010000))
        .Property('wx86', Bytes().Text(kPlugInEntryName, 12))
        .Property('mode', Bytes().Text("\xFF\xC0", 4))
        .Property('fmTC', Bytes().Number('8B1F').Number('8BIM'))
        .Property('RdTy', Bytes().Number('8B1F').Text("    "))
        .Property('fftE', Bytes().Text("SME "))
        .Property('fmtf', Bytes().Number(0x78))
        .Property('mxsz', Bytes().Number(32767, 2).Number(32767, 2))
        .Property('mxch', channels);
}

const Bytes propertyList = MakePropertyList(kFileFormat.propertyName);

// ---- Properties on request ----

struct NamedSuite {
    const char* name;
    int32_t version;
};

int32_t AcquireProperty(PropertyMessage& message) {
    if (message.vendor != 'ADBE') return kPlugInDone;
    std::vector<NamedSuite> suites;
    if (message.key == 'impt')
        for (const SuiteTableEntry& suite : SuiteTable()) suites.push_back({suite.name, suite.version});
    else if (message.key == 'expt')
        suites.push_back({kFileFormat.exportedSuite, 1});
    else
        return kPlugInDone;

    Bytes data;
    data.Number(uint32_t(suites.size()));
    for (const NamedSuite& suite : suites) {
        const size_t width = (strlen(suite.name) + 4) / 4 * 4;
        data.Number(uint32_t(width + 4)).Text(suite.name, width).Number(uint32_t(suite.version));
    }
    Ptr block = NewPtrClear(Size(sizeof(PlugInProperty) + data.size()));
    if (!block) return kPlugInDone;
    new (block) PlugInProperty{message.vendor, message.key, 0, int32_t(data.size())};
    memcpy(block + sizeof(PlugInProperty), data.data(), data.size());
    message.property = block;
    message.reference = 0;
    return kPlugInDone;
}

int32_t ReleaseProperty(PropertyMessage& message) {
    DisposePtr(static_cast<Ptr>(message.property));
    return kPlugInDone;
}

// ---- Selectors that need no suite ----

int32_t Unload(PlugInMessage& message) {
    message.globals = gGlobals;
    return kPlugInDone;
}

int32_t Reload(PlugInMessage& message) {
    gGlobals = static_cast<PlugInGlobals*>(message.globals);
    return kPlugInDone;
}

// ---- Selectors that use the suites ----

int32_t StartUp(PlugInMessage& message) {
    void* block = nullptr;
    if (const int32_t result = gBlockSuite->Allocate(sizeof(PlugInGlobals), &block)) return result;
    gGlobals = new (block) PlugInGlobals{.retainRawObjects = kFileFormat.library != nullptr};
    return RegisterFormats(message);
}

int32_t ShutDown(PlugInMessage&) {
    if (kFileFormat.library) gBlockSuite->Free(std::exchange(gGlobals, nullptr));
    return kPlugInDone;
}

int32_t CloseFile(FileCloseMessage& message) {
    if (kFileFormat.library) kFileFormat.library->freeRetained(message.retained);
    return kPlugInDone;
}

struct Selector {
    const char* name;
    bool usesSuites;
    int32_t (*handle)(PlugInMessage& message);
};

template <auto handler, typename Message = PlugInMessage>
constexpr auto With = [](PlugInMessage& message) { return handler(static_cast<Message&>(message)); };

constexpr Selector kSelectors[] = {
    {kSelectAcquireProperty, false, With<AcquireProperty, PropertyMessage>},
    {kSelectReleaseProperty, false, With<ReleaseProperty, PropertyMessage>},
    {kSelectUnload, false, Unload},
    {kSelectReload, false, Reload},
    {kSelectStartup, true, StartUp},
    {kSelectShutdown, true, ShutDown},
    {kSelectGetParameters, true, With<GetFormatParameters, FileFormatMessage>},
    {kSelectGetFilterParameters, true, With<GetFormatParameters, FileFormatMessage>},
    {kSelectGo, true, With<GoFileFormat, FileFormatMessage>},
    {kSelectGoFilter, true, With<GoFileFormat, FileFormatMessage>},
    {kSelectCheckFormat, true, With<CheckFileFormat>},
    {kSelectFileClose, true, With<CloseFile, FileCloseMessage>},
};

// Others need nothing done, but the suites have to be there for them, too.
constexpr Selector kOther = {"", true, [](PlugInMessage&) -> int32_t { return kPlugInDone; }};

const Selector& FindSelector(std::string_view name) {
    for (const Selector& selector : kSelectors)
        if (name == selector.name) return selector;
    return kOther;
}

}  // namespace

extern "C" {

extern const host::ModuleResource kModuleResources[];
const host::ModuleResource kModuleResources[] = {
    {"PIPL", kPropertyListId, nullptr, propertyList.data(), uint32_t(propertyList.size())},
    {"RSRC", kResourceFileNameId, nullptr, kFileFormat.resourceFile, uint32_t(strlen(kFileFormat.resourceFile) + 1)},
    {},
};

int32_t ENTRYPOINT(const char* name, PlugInMessage* message) {
    const Selector& selector = FindSelector(name);
    if (!selector.usesSuites) return selector.handle(*message);
    if (const int32_t result = AcquireSuites(message->basicSuite)) return result;
    if (kFileFormat.library) kFileFormat.library->open();
    int32_t result = kPlugInNoMemory;
    try {
        result = selector.handle(*message);
    } catch (const std::bad_alloc&) {
    } catch (const std::length_error&) {  // of an array: a file that promises too much
    }
    if (kFileFormat.library) kFileFormat.library->close();
    ReleaseSuites(message->basicSuite);
    return result;
}
}
