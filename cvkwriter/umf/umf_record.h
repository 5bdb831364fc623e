// The record of one mesh, "umf".
#pragma once

#include "cvkwriter/mesh/mesh_object.h"
#include "cvkwriter/stream/records.h"

namespace kvo {

class RFOUMFPlug final : public RFOPlug {
  public:
    // Both have to live until the record is written. That leaves the object at full detail.
    RFOUMFPlug(DuTrans& object, const WriterOptions& options) : RFOPlug("umf"), object_(object), options_(options) {}
    void WriteBody(BitStream& stream) override;

  private:
    void Write(BitStream& stream, const WriterOptions& options);

    DuTrans& object_;
    const WriterOptions& options_;
};

}  // namespace kvo
