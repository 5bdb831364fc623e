#include "plugins/kit/suite_acquisition.h"

const BlockSuite* gBlockSuite = nullptr;
const FileFormatSuite* gFileFormatSuite = nullptr;
const FileFormat3DSuite* gSuite3D = nullptr;
const UserSuite* gUserSuite = nullptr;
const QnfFileFormatSuite* gQnfFileFormatSuite = nullptr;

namespace {

template <typename Suite, const Suite** place>
SuiteTableEntry Entry(int32_t version, bool isRequired = true) {
    return {Suite::kName, version, isRequired, [](const void* table) { *place = static_cast<const Suite*>(table); }};
}

SuiteTableEntry suites[] = {
    Entry<BlockSuite, &gBlockSuite>(2),
    Entry<FileFormatSuite, &gFileFormatSuite>(4),
    Entry<FileFormat3DSuite, &gSuite3D>(4),
    Entry<UserSuite, &gUserSuite>(2),
    Entry<QnfFileFormatSuite, &gQnfFileFormatSuite>(1, false),
};

void Keep(SuiteTableEntry& suite, const void* table) {
    suite.table = table;
    suite.keep(table);
}

}  // namespace

std::span<const SuiteTableEntry> SuiteTable() {
    return suites;
}

int32_t AcquireSuites(const BasicSuite* basic) {
    for (SuiteTableEntry& suite : suites) {
        const void* table = nullptr;
        const int32_t result = basic->AcquireSuite(suite.name, suite.version, &table);
        Keep(suite, table);
        if (result && suite.isRequired) return result;
    }
    return kPlugInDone;
}

int32_t ReleaseSuites(const BasicSuite* basic) {
    for (SuiteTableEntry& suite : suites) {
        if (!suite.table) continue;
        if (const int32_t result = basic->ReleaseSuite(suite.table)) return result;
        Keep(suite, nullptr);
    }
    return kPlugInDone;
}
