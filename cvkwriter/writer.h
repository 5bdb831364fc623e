// Writes a list of objects into a stream of the program.
#pragma once

#include "cvkwriter/public/cvk_interfaces.h"

namespace kvo {

class CCvkWriter : public ICvkWriter {
  public:
    void* QueryInterface(const CvkIdentifier*) override { return nullptr; }
    int32_t Write(ICvkOutputStream* out, ICvkObjectList* objects) override;
};

}  // namespace kvo
