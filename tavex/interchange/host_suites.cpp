#include "tavex/interchange/host_suites.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "macshim/files/paths_and_volumes.h"
#include "macshim/utilities/text_conversion.h"
#include "tavex/interchange/plugin_host.h"
#include "tavex/interchange/suite3d_table.h"

namespace {

// ---- Blocks. The size stands in front of each, in a head that keeps the block aligned.

constexpr size_t kHead = 16;

char* HeadOf(const void* block) {
    return const_cast<char*>(static_cast<const char*>(block)) - kHead;
}

int32_t SizeOf(const void* block) {
    int32_t size;
    memcpy(&size, HeadOf(block), sizeof size);
    return size;
}

int32_t ReallocateBlock(void* block, int32_t size, void** out) {
    *out = block;
    if (size < 0) return kPlugInNoMemory;
    if (block && SizeOf(block) == size) return kPlugInDone;
    auto* memory = static_cast<char*>(realloc(block ? HeadOf(block) : nullptr, kHead + size_t(size)));
    if (!memory) return kPlugInNoMemory;
    memcpy(memory, &size, sizeof size);
    *out = memory + kHead;
    return kPlugInDone;
}

int32_t AllocateBlock(int32_t size, void** out) {
    return ReallocateBlock(nullptr, size, out);
}

int32_t FreeBlock(void* block) {
    if (block) free(HeadOf(block));
    return kPlugInDone;
}

int32_t GetBlockSize(const void* block, int32_t* size) {
    if (!block || !size) return kPlugInBadParameter;
    *size = SizeOf(block);
    return kPlugInDone;
}

int32_t ClearPair(void** first, void** second) {
    *first = *second = nullptr;
    return kPlugInDone;
}

// ---- Formats

std::string PascalText(ConstStringPtr text) {
    return text ? std::string(TextOf(text)) : std::string();
}

int32_t AddFormats(PlugInRecord format, int32_t options) {
    if (options & kReadsFormat) {
        format.role = options & kReadsByFileType ? FormatRole::ImportWithoutItem : FormatRole::Import;
        AddPlugInFormat(format);
    }
    if (options & kWritesFormat) {
        format.role = FormatRole::Export;
        format.secondType = 0;
        AddPlugInFormat(format);
    }
    return kPlugInDone;
}

int32_t AddFileFormat(intptr_t plugIn, const char*, const FileFormatParams* params, int32_t options, void*) {
    if (!params) return kPlugInBadParameter;
    return AddFormats({.fileType = params->fileType, .title = PascalText(params->title), .reference = plugIn}, options);
}

int32_t AddQnfFileFormat(intptr_t plugIn, const char*, QnfFileFormatRecord* record, int32_t options, void*) {
    if (!record) return kPlugInBadParameter;
    const bool hasExtension = record->type == -1;
    if (!hasExtension) record->extension[0] = 0;
    record->extension[0] = std::min<uint8_t>(record->extension[0], sizeof record->extension - 1);
    return AddFormats({.fileType = hasExtension ? record->fileType : OSType(record->type),
                       .secondType = record->secondType,
                       .title = PascalText(record->title),
                       .extension = PascalText(record->extension),
                       .reference = plugIn},
                      options);
}

// ---- Progress and cancelling

bool isProgressShown = false;
std::string progressText;

int32_t ShowProgress(int32_t current, int32_t maximum) {
    constexpr double kAll = 65535;
    if (!isProgressShown) {
        gPlugInServices.beginProgress(progressText);
        isProgressShown = true;
        return 0;
    }
    const double part = maximum > 0 ? std::clamp(double(current) / maximum, 0.0, 1.0) : 0;
    return gPlugInServices.updateProgress(int32_t(part * kAll));
}

// An answer of the user counts for the work that shows its progress, so some has to.
int32_t IsCancelled() {
    if (!isProgressShown) ShowProgress(0, 1);
    return gPlugInServices.isCancelled();
}

int32_t SetProgressText(const char* text) {
    progressText = text ? text : "";
    return kPlugInDone;
}

int32_t EndProgress() {
    if (isProgressShown) gPlugInServices.endProgress();
    isProgressShown = false;
    return kPlugInDone;
}

// ---- Numbers as texts

constexpr const char* kUnitNames[] = {" pt", " point", " points"};

std::string Rounded(Fixed value) {
    return std::to_string(int16_t((int64_t(value) + 0x8000) >> 16));
}

int32_t FixedToText(Fixed value, StringPtr text) {
    CopyName(Rounded(value), text);
    return kPlugInDone;
}

int32_t FixedToTextEx(Fixed value, int32_t, StringPtr text) {
    return FixedToText(value, text);
}

int32_t FixedToTextWithUnit(Fixed value, StringPtr text) {
    CopyName(Rounded(value) + kUnitNames[0], text);
    return kPlugInDone;
}

int32_t TextToFixed(ConstStringPtr text, Fixed* value) {
    const std::string number = PascalText(text);
    *value =
        Fixed(uint32_t(strtol(number.substr(0, number.find_first_not_of("+-0123456789")).c_str(), nullptr, 10)) << 16);
    return kPlugInDone;
}

int32_t UnitName(int32_t index, StringPtr text) {
    if (index >= 0 && size_t(index) < std::size(kUnitNames)) CopyName(kUnitNames[index], text);
    return kPlugInDone;
}

// ---- Finding a suite

constexpr FileFormatSuite kFileFormatSuite = {
    .AddFileFormat = AddFileFormat,
    .unused = {SuiteNotImplemented, SuiteNotImplemented, SuiteNotImplemented, SuiteNotImplemented, SuiteNotImplemented,
               SuiteNotImplemented}};
constexpr QnfFileFormatSuite kQnfFileFormatSuite = {AddQnfFileFormat};

// Suites of which nothing is used: they have to be there.
using EmptySuite = int32_t (*[12])();
constexpr EmptySuite kEmptySuite = {SuiteNotImplemented, SuiteNotImplemented, SuiteNotImplemented, SuiteNotImplemented,
                                    SuiteNotImplemented, SuiteNotImplemented, SuiteNotImplemented, SuiteNotImplemented,
                                    SuiteNotImplemented, SuiteNotImplemented, SuiteNotImplemented, SuiteNotImplemented};

struct SuiteOnOffer {
    std::string_view name;
    int32_t oldest, newest;
    const void* table;
};

int32_t AcquireSuite(const char* name, int32_t version, const void** suite) {
    static const SuiteOnOffer suites[] = {
        {"AI Mac Plugin Suite", INT32_MIN, 2, kEmptySuite},
        {"AI Plugin Suite", INT32_MIN, 2, kEmptySuite},
        {FileFormat3DSuite::kName, 4, INT32_MAX, &k3DSuite},
        {BlockSuite::kName, INT32_MIN, 2, &kBlockSuite},
        {FileFormatSuite::kName, INT32_MIN, 4, &kFileFormatSuite},
        {"AI Mac File Format Suite", INT32_MIN, 2, kEmptySuite},
        {UserSuite::kName, INT32_MIN, 2, &kUserSuite},
        {QnfFileFormatSuite::kName, INT32_MIN, 1, &kQnfFileFormatSuite},
    };
    *suite = nullptr;
    for (const SuiteOnOffer& offer : suites) {
        if (offer.name != name) continue;
        if (version < offer.oldest || version > offer.newest) break;
        *suite = offer.table;
        return kPlugInDone;
    }
    return kPlugInNoSuite;
}

}  // namespace

const BasicSuite kBasicSuite = {AcquireSuite, SuiteNotImplemented};

const BlockSuite kBlockSuite = {AllocateBlock, FreeBlock,           ReallocateBlock,
                                GetBlockSize,  SuiteNotImplemented, ClearPair};

const UserSuite kUserSuite = {
    .Cancelled = IsCancelled,
    .Progress = ShowProgress,
    .ProgressText = SetProgressText,
    .EndProgress = EndProgress,
    .FixedToText = FixedToText,
    .TextToFixed = TextToFixed,
    .FixedToTextEx = FixedToTextEx,
    .TextToFixedAgain = TextToFixed,
    .FixedToTextWithUnit = FixedToTextWithUnit,
    .TextToFixedCopy = TextToFixed,
    .UnitName = UnitName,
};

void ResetPlugInProgress() {
    EndProgress();
}

PlugInProgress::PlugInProgress(const std::string& text, int32_t steps) : steps(steps) {
    ResetPlugInProgress();
    SetProgressText(text.c_str());
    ShowProgress(0, steps);
}

PlugInProgress::~PlugInProgress() {
    EndProgress();
}

bool PlugInProgress::Step() {
    return ShowProgress(++done, steps) || IsCancelled();
}
