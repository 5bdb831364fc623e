#include "cvkwriter/stream/snap.h"

namespace kvo {

Snap::Snap(int width, int height, int components, ptrdiff_t rowBytes)
    : width(width),
      height(height),
      components(components),
      rowBytes(rowBytes ? rowBytes : (ptrdiff_t(width) * components + 3) / 4 * 4),
      pixels(size_t(this->rowBytes) * height) {}

}  // namespace kvo
