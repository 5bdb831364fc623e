#include "tavex/scene/universe/free_memory.h"

#include "tavex/base/alert_hook.h"
#include "tavex/base/arrays.h"
#include "tavex/base/resource_ids.h"

int32_t BuiltInFigureMemory(int command) {
    static constexpr struct {
        int first, second;
        int32_t bytes;
    } kFigures[] = {
        {1313, 1329, 3800000}, {1314, 1330, 1500000}, {1315, 1331, 3350000}, {1316, 1332, 1500000},
        {1317, 1333, 3800000}, {1318, 1334, 1500000}, {1319, 1335, 3600000}, {1320, 1336, 1500000},
        {1321, 1337, 4100000}, {1322, 1338, 1500000}, {1323, 1339, 4000000}, {1324, 1340, 1600000},
        {1325, 1341, 3100000}, {1326, 1342, 1600000}, {1327, 1343, 3300000}, {1328, 1344, 1600000},
        {1104, 1128, 1000000}, {1078, 1120, 1300000}, {1217, 1218, 1400000}, {1077, 1121, 3900000},
        {1102, 1122, 1000000}, {1080, 1123, 1300000}, {1079, 1124, 3900000}, {1103, 1125, 1000000},
    };
    for (const auto& [first, second, bytes] : kFigures) {
        if (command == first || command == second) return bytes;
    }
    return 4000000;
}

bool CheckFreeMemory(int32_t bytes) {
    if (MemoryAvailable(bytes)) return true;
    CallAlertHook(AlertKind::Notice, kNoMemoryAlert);
    return false;
}
