// The streaming writer, a library that is loaded for the time of an export, and what the plug-in shows to it.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "cvkwriter/public/cvk_interfaces.h"
#include "platform/modules.h"
#include "plugins/host_interface/scene_access.h"

struct CvkRelease {
    void operator()(auto* object) const { object->Release(); }
};

// Holds one reference.
template <typename Interface>
using CvkPtr = std::unique_ptr<Interface, CvkRelease>;

template <typename Interface>
CvkPtr<Interface> TakeCvk(Interface* object) {
    if (object) object->AddRef();
    return CvkPtr<Interface>(object);
}

// Has to outlive everything that comes from it.
class CorviskWriterLibrary {
  public:
    CorviskWriterLibrary();
    ~CorviskWriterLibrary();
    CorviskWriterLibrary(const CorviskWriterLibrary&) = delete;

    ICvkWriter* Writer() const { return writer.get(); }  // null: the library is not there
    CvkPtr<ICvkObjectBuilder> GetBuilder() const { return TakeCvk(factory->CreateObjectBuilder()); }

  private:
    host::HMODULE module;
    ICvkFactory* factory = nullptr;
    CvkPtr<ICvkWriter> writer;
};

// The program's display of progress, for one export.
class CorviskStatus final : public ICvkCallback {
  public:
    explicit CorviskStatus(const std::string& text);
    ~CorviskStatus();
    CorviskStatus(const CorviskStatus&) = delete;

    void BeginStep(float start, float length);  // shares of the whole export
    void Progress(float fraction) override;     // of the step

  private:
    struct Cancelled {};
    void Show(float fraction);

    float stepStart = 0, stepLength = 1;
};

// Lives on the stack of whoever writes the objects.
class CorviskObjectList final : public ICvkObjectList {
  public:
    explicit CorviskObjectList(const std::vector<CvkPtr<ICvkObject>>& objects) : objects(objects) {}
    int32_t AddRef() override { return ++references; }
    int32_t Release() override { return --references; }
    void* QueryInterface(const CvkIdentifier*) override { return nullptr; }
    int32_t GetCount() override { return int32_t(objects.size()); }
    ICvkObject* GetItem(int32_t index) override { return objects[size_t(index)].get(); }

  private:
    const std::vector<CvkPtr<ICvkObject>>& objects;
    int32_t references = 0;
};

class CorviskOutputStream final : public ICvkOutputStream {
  public:
    int32_t Write(const void* data, int32_t count) override {
        bytes.append(static_cast<const char*>(data), size_t(count));
        return count;
    }
    void Flush() override {}
    const std::string& Bytes() const { return bytes; }

  private:
    std::string bytes;
};

// Colours are those of the program times their strength.
class CorviskMaterial final : public ICvkMaterial {
  public:
    explicit CorviskMaterial(const MaterialRecord& record) : record(record) {}
    const char* GetName() override { return record.name; }
    bool GetDiffuse(float* rgb) override { return Colour(record.KdColor, rgb); }
    bool GetSpecular(float* rgb) override { return Colour(record.KsColor, rgb); }
    bool GetAmbient(float* rgb) override { return Colour(record.KaColor, rgb); }
    bool GetColour4(float*) override { return false; }
    bool GetInt(int32_t* shininess) override;

  private:
    static bool Colour(const float (&colour)[4], float* rgb);
    MaterialRecord record;
};

// An image of the program, whose rows are read when the writer asks for them.
class CorviskTexture final : public ICvkTexture {
  public:
    CorviskTexture(CPlugInSceneAccess& scene, int32_t number);
    const char* GetName() override { return name.c_str(); }
    bool IsValid() override { return !row.empty(); }
    void GetSize(int32_t* w, int32_t* h, int32_t* components) override { *w = width, *h = height, *components = 3; }
    const void* GetRow(int32_t fromBelow) override;
    int32_t GetKind() override { return 1; }
    int32_t GetQuality() override { return 85; }
    bool GetFlag6() override { return false; }
    bool GetFlag7() override { return false; }
    void GetFlags8(int32_t* first, int32_t* second) override { *first = *second = 0; }
    bool GetFlag9() override { return false; }
    void* QueryInterface(const CvkIdentifier*) override { return nullptr; }

  private:
    CPlugInSceneAccess& scene;
    int32_t number, width = 0, height = 0;
    std::string name;
    std::vector<uint8_t> row;
};
