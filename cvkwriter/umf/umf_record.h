// The record of one mesh, "umf".
#pragma once

#include "cvkwriter/umf/attribute_plugs.h"

namespace kvo {

// What the records of a file share: its options, and the factories of attribute plugs.
class RFOUMFPlugHost {
  public:
    explicit RFOUMFPlugHost(const WriterOptions& options) : options_(options) { RegisterUmfPlugFactories(factories_); }
    const WriterOptions& GetOptions() const { return options_; }
    const UMFPlugRegistry& Factories() const { return factories_; }

  private:
    WriterOptions options_;
    UMFPlugRegistry factories_;
};

class RFOUMFPlugImpl final : public RFOPlug {
  public:
    // Both have to live until the record is written. That leaves the object at full detail.
    RFOUMFPlugImpl(DuTrans& object, const RFOUMFPlugHost& host) : RFOPlug("umf"), object_(object), host_(host) {}
    void WriteBody(BitStream& stream) override;

  private:
    UMFPlugList MakePlugs(const WriterOptions& options);
    void Write(BitStream& stream, const WriterOptions& options);

    DuTrans& object_;
    const RFOUMFPlugHost& host_;
};

}  // namespace kvo
