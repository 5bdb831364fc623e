// Makes a mesh object progressive: simplifies it down to nothing and keeps the way back as the history of a new object.
#pragma once

#include <functional>
#include <memory>

namespace kvo {

class DuTrans;

enum ConvertOptions { kDropNormals = 1 };

// `progress` hears now and then how many vertex pairs are left. Null when there is too little to simplify. The object
// itself is only renumbered. Throws when it has no positions.
std::unique_ptr<DuTrans> ConvertToDuTrans(DuTrans& object, const std::function<void(int)>& progress = {},
                                          int options = 0);

}  // namespace kvo
