#include "cvkwriter/factory.h"

#include "cvkwriter/cvk_object.h"
#include "cvkwriter/object_builder.h"
#include "cvkwriter/ref_counting.h"
#include "cvkwriter/writer.h"

namespace kvo {

namespace {

class CCvkFactory : public ICvkFactory {
  public:
    void* QueryInterface(const CvkIdentifier*) override { return nullptr; }
    ICvkObjectBuilder* CreateObjectBuilder() override { return new irefobj_del<CCvkObjectBuilder>; }
    ICvkObject* CreateObject() override { return new irefobj_del<CCvkObject>; }
    void* CreateNothing() override { return nullptr; }
    ICvkWriter* CreateWriter() override { return new irefobj_del<CCvkWriter>; }
};

irefobj_nodel<CCvkFactory> factory;

}  // namespace

}  // namespace kvo

extern "C" __attribute__((visibility("default"), used)) ICvkFactory* const StaticCvkFactory = &kvo::factory;
