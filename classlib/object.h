// The root of the class library: objects that can be made by the name of their class, and objects that tell others
// when they change.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "tavex/base/small_blocks.h"

class CObject : public SmallBlockObject {
  public:
    CObject() = default;
    CObject(const CObject&) = delete;
    CObject& operator=(const CObject&) = delete;
    virtual ~CObject() = default;
    virtual void Dispose() { delete this; }
};

// What view resources create objects from. A class without a factory is known by name only.
struct ClassInfoNode {
    std::string_view name;
    size_t size = 0;
    CObject* (*factory)() = nullptr;
};

const ClassInfoNode* FindClass(std::string_view name);
void RegisterClass(const ClassInfoNode& info);  // a second registration of a name replaces the first
CObject* CreateByName(std::string_view name);   // fails with CException(-192) for an unknown name

template <typename T>
void AttachFactory(std::string_view name) {
    RegisterClass({name, sizeof(T), []() -> CObject* { return new T; }});
}

// Anything that others may depend on.
class CCollaborator : public CObject {
  public:
    ~CCollaborator() override;

    void AddDependent(CCollaborator* dependent);
    void RemoveDependent(CCollaborator* dependent);

    // Tells every dependent, in the order of adding. They may come and go meanwhile.
    void BroadcastChange(int32_t reason, void* info);
    virtual void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {}

  private:
    std::vector<CCollaborator*> dependents;
    std::vector<CCollaborator*> providers;
};
