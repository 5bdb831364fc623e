#include "classlib/object.h"

#include <algorithm>
#include <deque>

#include "classlib/failure.h"

namespace {

std::deque<ClassInfoNode>& Classes() {
    static std::deque<ClassInfoNode> classes;
    return classes;
}

}  // namespace

const ClassInfoNode* FindClass(std::string_view name) {
    for (const ClassInfoNode& info : Classes())
        if (info.name == name) return &info;
    return nullptr;
}

void RegisterClass(const ClassInfoNode& info) {
    for (ClassInfoNode& known : Classes()) {
        if (known.name != info.name) continue;
        known = info;
        return;
    }
    Classes().push_back(info);
}

CObject* CreateByName(std::string_view name) {
    const ClassInfoNode* info = FindClass(name);
    if (!info || !info->factory) Failure(resNotFound, 0);
    return info->factory();
}

CCollaborator::~CCollaborator() {
    for (CCollaborator* dependent : dependents) std::erase(dependent->providers, this);
    for (CCollaborator* provider : providers) std::erase(provider->dependents, this);
}

void CCollaborator::AddDependent(CCollaborator* dependent) {
    if (!dependent || std::find(dependents.begin(), dependents.end(), dependent) != dependents.end()) return;
    dependents.push_back(dependent);
    dependent->providers.push_back(this);
}

void CCollaborator::RemoveDependent(CCollaborator* dependent) {
    if (std::erase(dependents, dependent)) std::erase(dependent->providers, this);
}

void CCollaborator::BroadcastChange(int32_t reason, void* info) {
    // A copy, because any of them may leave, or even die, while it is told.
    const std::vector<CCollaborator*> told = dependents;
    for (CCollaborator* dependent : told)
        if (std::find(dependents.begin(), dependents.end(), dependent) != dependents.end())
            dependent->ProviderChanged(this, reason, info);
}
