#include "kelidra/engine/scene/part_names.h"

#include "platform/locale.h"

namespace kelidra {

void InitPartNameMap(PartNameMap& map) {
    map = {{{"", ""},
            {"sacroiliac", "bassin"},
            {"l_hip", "cuisse-g"},
            {"l_knee", "jambe-g"},
            {"l_ankle", "pied-g"},
            {"r_hip", "cuisse-d"},
            {"r_knee", "jambe-d"},
            {"r_ankle", "pied-d"},
            {"vl5", "ventre"},
            {"vc7", "dos"},
            {"neck", "cou"},
            {"skull", "dummy-tet"},
            {"l_shoulder", "bras-g"},
            {"l_elbow", "avbras-g"},
            {"l_wrist", "main-g"},
            {"r_shoulder", "bras-d"},
            {"r_elbow", "avbras-d"},
            {"r_wrist", "main-d"},
            {"pubis", "sex"},
            {"l_buttok", "fesse-g"},
            {"r_buttok", "fesse-d"},
            {"l_elbow2", "coude-g"},
            {"r_elbow2", "coude-d"},
            {"l_knee2", "genou-g"},
            {"r_knee2", "genou-d"},
            {"l_shoulder2", "epaul-g"},
            {"r_shoulder2", "epaul-d"}}};
}

int TranslatePartName(const PartNameMap& map, std::string& out, std::string_view name) {
    for (int pair = 0; pair < std::ssize(map); ++pair) {
        if (!host::EqualIgnoringCase(map[pair].part, name)) continue;
        out = map[pair].exported;
        return pair;
    }
    out = std::string(name);
    std::ranges::replace(out, '-', '_');
    return -1;
}

}  // namespace kelidra
