#include "tools/mkcontent/shown_names.h"

#include "tools/mkcontent/body_table.h"
#include "tools/mkcontent/text.h"

namespace {

constexpr struct {
    int list;
    const char* items;
    int first = 1;
} kLists[] = {
    {1024,
     "BODY head neck chest abdomen hip lThigh lShin lFoot rThigh rShin rFoot lShldr lForeArm lHand rShldr rForeArm "
     "rHand lCollar rCollar jaw"},
    {1027, "LIGHT1 LIGHT2 LIGHT3"},
    {1028,
     "taper twist side-side bend scale xScale yScale zScale xrot yrot zrot xtran ytran ztran focal pitch yaw roll RED "
     "GREEN BLUE INTENSITY turn front-back dollyX dollyY dollyZ"},
    {1028, "originX originY originZ", 44},
};

}  // namespace

std::string ShownName(const std::string& internalName) {
    for (const auto& [list, items, first] : kLists) {
        const std::vector<std::string> names = Words(items);
        const auto found = std::ranges::find(names, internalName);
        if (found != names.end()) return Format("GetStringRes(%d,%d)", list, int(found - names.begin()) + first);
    }
    return internalName;
}
