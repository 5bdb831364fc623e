#include "tavex/app/document/material_undo.h"

#include "tavex/app/document/tui_doc.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/ui/support/command_numbers.h"

void TUIMaterialTask::Keep(Chain chain, const MaterialRecord* first) {
    for (const MaterialRecord* record = first; record; record = record->next) chain.materials.push_back(*record);
    if (!chain.materials.empty()) chains.push_back(std::move(chain));
}

void TUIMaterialTask::Remember() {
    chains.clear();
    for (figure* owner : document->figures) Keep({nullptr, ObjectRef<figure>(owner), {}}, owner->materials);
    document->ForEachActor([this](actor* object) { Keep({ObjectRef<actor>(object), nullptr, {}}, object->materials); });
}

void TUIMaterialTask::Undo() {
    for (Chain& chain : chains) {
        MaterialRecord* record = chain.object  ? chain.object->materials
                                 : chain.owner ? chain.owner->materials
                                               : nullptr;
        for (MaterialRecord& kept : chain.materials) {
            if (!record) break;
            const MaterialRecord present = *record;
            CopyMaterial(record, kept);
            CopyMaterial(&kept, present);
            record = record->next;
        }
    }
    document->DoCommand(cmdEvaluateRedraw);
}
