#include "tavex/ui/editors/group_editor.h"

#include "classlib/popup.h"
#include "classlib/view_loader.h"
#include "platform/trimmed.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/app/view/tool_mouse_tasks.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/geometry/mesh_editing.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/dialogs/name_prompts.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/dialog_commands.h"
#include "tavex/ui/support/popup_menus.h"

CGrouping* gGroupEditor = nullptr;

namespace {

constexpr int32_t kFirstItem = 416 * 256;  // items count from 1
enum Item : int32_t {
    kOnlyThis = kFirstItem + 12,
    kGroups,
    kLastItem = kFirstItem + 25,
    kInSeveral = kFirstItem + 24,
    kInNone,
};

enum Text : int16_t {
    kGroupPrompt = 1,
    kMaterialPrompt,
    kPropPrompt,
    kNewGroupName,
    kNewMaterialName,
    kNewPropName,
    kChooseGroup,
    kChooseMaterial,
    kGroupExists = 10,
    kNoPolygons,
};

TUIDoc* Document() {
    return gTavex ? gTavex->document : nullptr;
}

// The object whose polygons are sorted. Null without one.
actor* Owner() {
    TUIDoc* document = Document();
    actor* owner = document && document->group.picked ? document->group.owner.Get() : nullptr;
    return owner && owner->geometry ? owner : nullptr;
}

std::vector<std::string> GroupNames(const GeomMesh& mesh) {
    std::vector<std::string> names;
    for (const GeomGroupName& group : std::span(mesh.groupNames, size_t(mesh.groupCapacity)))
        if (group.text[0]) names.emplace_back(group.text);
    return names;
}

// That of most of its polygons: a drag also takes some of its neighbours'.
GeomMaterial MaterialOfGroup(const GeomMesh& mesh, const char* group) {
    const int slot = GeomFindGroup(&mesh, group);
    std::vector<int> counts(mesh.Materials().size());
    for (int i = 0; i < mesh.numbElems && slot >= 0; ++i) {
        const size_t material = mesh.elems[i].material;
        if (mesh.IsInGroup(i, slot) && material < counts.size()) ++counts[material];
    }
    const auto most = std::ranges::max_element(counts);
    return most == counts.end() || !*most ? GeomMaterial{} : mesh.materials[most - counts.begin()];
}

// Of that group, or of any when it has no name.
bool HasPolygons(const GeomMesh& mesh, const std::string& group) {
    for (const std::string& name : group.empty() ? GroupNames(mesh) : std::vector{group}) {
        const int slot = GeomFindGroup(&mesh, name.c_str());
        for (int i = 0; i < mesh.numbElems && slot >= 0; ++i)
            if (mesh.IsInGroup(i, slot)) return true;
    }
    return false;
}

// Most commands change the chosen group, a few go through all.
bool IsUsable(int32_t command) {
    switch (command) {
        case cmdNewGroup: return Owner() != nullptr;
        case cmdPreviousGroup:
        case cmdNextGroup:
        case cmdPropPerGroup: return Owner() && !GroupNames(*Owner()->geometry).empty();
        default: return Owner() && Document()->group.bit;
    }
}

}  // namespace

void CGrouping::Init(CDirectorOwner* chief) {
    CFloatDirector::Init(chief);
    SetWindow(LoadView("Grouping", this));
    popup = window->Find<CPopupPane>(kGroups);
}

void CGrouping::OpenAt(Point corner) {
    if (!Document()) return;
    savedTool = gCurrentTool;
    CFloatDirector::OpenAt(corner);
    if (gModes) gModes->SetTool(kGroupTool, false);
    Load();
}

void CGrouping::CloseWindow(CWindow* closing) {
    if (!window->IsVisible()) return;
    CFloatDirector::CloseWindow(closing);
    if (gModes && gCurrentTool == kGroupTool) gModes->SetTool(savedTool, true);
    TUIDoc* document = Document();
    if (!document) return;
    document->group.showManyGroups = document->group.showNoGroup = false;
    document->EndGroupPick(false);
}

// ---- The groups

void CGrouping::Load() {
    TUIDoc* document = Document();
    if (!document || !window->IsVisible() || isFilling) return;
    if (!document->group.picked || document->group.owner != gCurrentActor) {
        document->BeginGroupPick();
        for (const int32_t box : {kInSeveral, kInNone})
            if (window->Find<CControl>(box)->GetValue()) HighlightUngrouped(box, true);
    }
    document->group.showOnlyOwner = window->Find<CControl>(kOnlyThis)->GetValue() != 0;
    ShowGroups();
}

void CGrouping::ShowGroups() {
    const Restoring filling(isFilling, true);
    const actor* owner = Owner();
    const std::vector<std::string> names = owner ? GroupNames(*owner->geometry) : std::vector<std::string>();
    const auto present = std::ranges::find(names, owner ? std::string(Document()->group.name) : "");
    PopupPaneFill(popup, names, present == names.end() ? 0 : int(present - names.begin()) + 1);
    EnableItems();
}

// An empty name: none.
void CGrouping::SelectGroup(const std::string& name) {
    GroupSelection& group = Document()->group;
    int word = 0;
    group.bit = GeomFindGroupBit(Owner()->geometry, name.c_str(), &word);
    group.word = word;
    std::ranges::fill(group.name, 0);
    if (group.bit) name.copy(group.name, sizeof group.name - 1);
    Owner()->SetChangedForDisplay(true);
    Document()->DoCommand(cmdRedraw);
    ShowGroups();
}

void CGrouping::SelectNeighbour(int direction) {
    const std::vector<std::string> names = GroupNames(*Owner()->geometry);
    if (names.empty()) return SelectGroup("");
    const int count = int(names.size()), present = popup->Menu()->CurrentItem() - 1;
    const int next = present < 0 ? 0 : (present + direction + count) % count;
    SelectGroup(names[size_t(next)]);
}

// Polygons in several groups or in none are only looked at.
void CGrouping::EnableItems() {
    const TUIDoc* document = Document();
    const bool looksOnly = document && (document->group.showManyGroups || document->group.showNoGroup);
    for (int32_t item = kFirstItem + 1; item <= kLastItem; ++item) {
        auto* button = dynamic_cast<CButton*>(window->FindItem(item));
        if (!button || item == kOnlyThis) continue;
        const bool isBox = button->Command() == 0;  // the two exclude each other
        const bool isUsable =
            isBox ? Owner() && (button->GetValue() != 0 || !looksOnly) : !looksOnly && IsUsable(button->Command());
        if (isUsable != button->IsActive()) isUsable ? button->Activate() : button->Deactivate(), button->Refresh();
    }
}

void CGrouping::HighlightUngrouped(int32_t item, bool on) {
    if (!Owner()) return;
    GeomClassifyGroupMembership(Owner()->geometry);
    GroupSelection& group = Document()->group;
    (item == kInNone ? group.showNoGroup : group.showManyGroups) = on;
    Owner()->SetChangedForDisplay(true);
    Document()->DoCommand(cmdRedraw);
    EnableItems();
}

// ---- Changes

// All that the commands change of a mesh.
static std::string Contents(const GeomMesh& mesh) {
    std::string bytes;
    const auto add = [&](const auto* items, int32_t count) {
        bytes.append(reinterpret_cast<const char*>(items), size_t(count) * sizeof *items);
    };
    add(mesh.elems, mesh.numbElems);
    add(mesh.sets, mesh.numbSets);
    add(mesh.materials, mesh.numbMaterials);
    add(mesh.groupNames, mesh.groupCapacity);
    add(mesh.groupBits, mesh.numbElems * mesh.GroupWords());
    return bytes;
}

// With the same colours.
static GeomMeshPtr CopyOf(const GeomMesh& mesh) {
    GeomMeshPtr copy(CopyGeomMesh(&mesh));
    if (!copy) return copy;
    std::ranges::copy(mesh.Materials(), copy->materials);
    copy->flags = mesh.flags;
    return copy;
}

// An empty group has nothing to reverse: then there is nothing to save, and Undo still has the step before. So it is a
// copy that is changed, which takes the place of the mesh only when it differs.
template <typename Change>
void CGrouping::Edit(Change change) {
    actor* owner = Owner();
    const GeomMeshPtr changed = CopyOf(*owner->geometry);
    if (!changed) return;
    const std::string before = Contents(*changed);
    change(*changed);
    if (Contents(*changed) == before) return;
    std::swap(*owner->EditGeometry(), *changed);
    owner->BuildDisplayMeshes();
    owner->SetChangedForDisplay(true);
    Document()->DoCommand(cmdSceneChanged);
    Document()->DoCommand(cmdEvaluateRedraw);
}

void CGrouping::NewGroup() {
    std::string name = GetIndexedString(kGroupEditorTexts, kNewGroupName);
    if (!AskForName(Document(), GetIndexedString(kGroupEditorTexts, kGroupPrompt), name)) return;
    // Names in meshes are short words.
    std::ranges::replace(name, ' ', '_');
    name = name.substr(0, sizeof(GeomGroupName::text) - 1);
    const bool isThere = GeomFindGroup(Owner()->geometry, name.c_str()) >= 0;
    if (isThere && CallAlertHook(AlertKind::Notice, kOkCancelAlert, kGroupEditorTexts, kGroupExists) != 1) return;
    if (!isThere) {
        Edit([&](GeomMesh& mesh) {
            int word = 0;
            GeomGroupBit(&mesh, name.c_str(), &word);
        });
    }
    SelectGroup(name);
}

void CGrouping::DeleteGroup() {
    const GroupSelection group = Document()->group;
    Edit([&](GeomMesh& mesh) {
        for (int i = 0; i < mesh.numbElems; ++i) mesh.Groups(i)[group.word] &= ~group.bit;
        const int slot = GeomFindGroup(&mesh, group.name);
        if (slot >= 0) mesh.groupNames[slot] = {};
    });
    const std::vector<std::string> names = GroupNames(*Owner()->geometry);
    const size_t next = size_t(popup->Menu()->CurrentItem() - 1);
    SelectGroup(names.empty() ? "" : names[next < names.size() ? next : 0]);
}

void CGrouping::CombineWithGroup(int32_t command) {
    const std::string present = Document()->group.name;
    std::string other = present;
    if (!AskForChoice(Document(), GetIndexedString(kGroupEditorTexts, kChooseGroup), GroupNames(*Owner()->geometry),
                      other))
        return;
    Edit([&](GeomMesh& mesh) {
        command == cmdAddGroupFaces ? GeomAddGroupToGroup(&mesh, other.c_str(), present.c_str())
                                    : GeomRemoveGroupFromGroup(&mesh, other.c_str(), present.c_str());
    });
}

void CGrouping::AddMaterial() {
    std::vector<std::string> names;
    for (const GeomMaterial& material : Owner()->geometry->Materials())
        names.push_back(DisplayMaterialName(material.name));
    std::string chosen;
    if (!AskForChoice(Document(), GetIndexedString(kGroupEditorTexts, kChooseMaterial), names, chosen)) return;
    const size_t index = size_t(std::ranges::find(names, chosen) - names.begin());
    Edit([&](GeomMesh& mesh) { GeomAddMaterialToGroup(&mesh, mesh.materials[index].name, Document()->group.name); });
}

// Two materials can be shown by one word: the one that the object has is meant.
static std::string MaterialShownAs(actor& owner, std::string_view name) {
    const MaterialRecord* material = owner.MaterialList();
    while (material && DisplayMaterialName(material->name) != name) material = material->next;
    return material ? material->name : InternalMaterialName(name);
}

void CGrouping::SetMaterial() {
    std::string name = GetIndexedString(kGroupEditorTexts, kNewMaterialName);
    if (!AskForName(Document(), GetIndexedString(kGroupEditorTexts, kMaterialPrompt), name)) return;
    actor* owner = Owner();
    name = MaterialShownAs(*owner, host::Trimmed(name));
    if (name.empty()) return;
    Edit([&](GeomMesh& mesh) {
        const GeomMaterial look = MaterialOfGroup(mesh, Document()->group.name);
        GeomAddMaterial(&mesh, name.c_str());
        GeomSetGroupMaterial(&mesh, name.c_str(), Document()->group.name);
        GeomMaterial* entry = std::ranges::find(mesh.Materials(), name, &GeomMaterial::name).base();
        MaterialRecord *material = nullptr, *preset = nullptr;
        const bool usesFigures = owner->figure && !owner->HasFlag(kActorCustomMaterial);
        const bool isKnown = usesFigures ? owner->figure->FindMaterial(name, &material, &preset)
                                         : owner->FindMaterial(name, &material, &preset);
        if (isKnown || entry == mesh.materials + mesh.numbMaterials) return;
        usesFigures ? owner->figure->AddMaterial(entry) : owner->AddMaterial(entry);
        // Under its new name it looks as before.
        for (const auto member : {&GeomMaterial::material, &GeomMaterial::presetMaterial}) {
            if (!(look.*member)) continue;
            CopyMaterial(entry->*member, *(look.*member));
            std::ranges::copy(entry->name, (entry->*member)->name);
        }
    });
}

// Where the object stands now, in the pose that it has.
void CGrouping::MakeProps(bool ofEachGroup) {
    TUIDoc& document = *Document();
    actor* owner = Owner();
    if (!HasPolygons(*owner->geometry, ofEachGroup ? "" : document.group.name)) {
        ShowWarningText(GetIndexedString(kGroupEditorTexts, kNoPolygons));
        return;
    }
    std::string name = GetIndexedString(kGroupEditorTexts, kNewPropName);
    if (!ofEachGroup && !AskForName(&document, GetIndexedString(kGroupEditorTexts, kPropPrompt), name)) return;
    const std::string present = document.group.name;
    const auto make = [&](const std::string& propName) {
        actor* made = document.CreatePropFromGroup(propName);
        if (!made) return;
        document.MakeActorNameUnique(made, false);
        if (ofEachGroup && owner->figure)
            made->SetParent(owner, {.keepsPlace = true, .joinsFigure = true});  // clothes move with the body
    };
    const Restoring filling(isFilling, true);  // the new props are chosen for a moment
    {
        const Restoring quiet(gBatchUpdate, true);
        owner->BeginVertexEdit();
        if (ofEachGroup) {
            for (const std::string& group : GroupNames(*owner->geometry)) {
                SelectGroup(group);
                make(group);
            }
            SelectGroup(present);
        } else {
            make(name);
        }
        owner->EndVertexEdit();
        document.SelectActor(owner);
    }
    document.RebuildActorMenu();
    document.DoCommand(cmdSceneChanged);
    document.DoCommand(cmdEvaluateRedraw);
}

void CGrouping::DoCommand(int32_t command, intptr_t extra) {
    const bool isOwn = command >= cmdPreviousGroup && command <= cmdReverseGroup;
    if (!isOwn) return CFloatDirector::DoCommand(command, extra);
    if (!IsUsable(command)) return;
    const GroupSelection group = Document()->group;
    const auto changeAll = [&](auto change) {
        Edit([&](GeomMesh& mesh) {
            for (int i = 0; i < mesh.numbElems; ++i) change(mesh.Groups(i)[group.word]);
        });
    };
    switch (command) {
        case cmdNewGroup: return NewGroup();
        case cmdPreviousGroup: return SelectNeighbour(-1);
        case cmdNextGroup: return SelectNeighbour(1);
        case cmdDeleteGroup: return DeleteGroup();
        case cmdAddAllFaces: return changeAll([&](uint32_t& bits) { bits |= group.bit; });
        case cmdRemoveAllFaces: return changeAll([&](uint32_t& bits) { bits &= ~group.bit; });
        case cmdInvertGroup: return changeAll([&](uint32_t& bits) { bits ^= group.bit; });
        case cmdAddGroupFaces:
        case cmdRemoveGroupFaces: return CombineWithGroup(command);
        case cmdAddMaterialFaces: return AddMaterial();
        case cmdSetGroupMaterial: return SetMaterial();
        case cmdReverseGroup: return Edit([&](GeomMesh& mesh) { GeomReverseGroup(&mesh, group.name); });
        case cmdMakeGroupProp: return MakeProps(false);
        case cmdPropPerGroup: return MakeProps(true);
        case cmdProjectGroupTexture: return Document()->DoCommand(cmdProjectTexture);
    }
}

void CGrouping::ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {
    const auto* pane = dynamic_cast<CPane*>(provider);
    if (isFilling || !pane || !Document()) return;
    const int32_t item = pane->id;
    if (provider == popup && reason == kPopupChosen && Owner()) return SelectGroup(PopupPaneGetText(popup));
    if (reason != kControlChanged) return CFloatDirector::ProviderChanged(provider, reason, info);
    const bool isOn = *static_cast<int16_t*>(info) != 0;
    if (item == kInSeveral || item == kInNone) return HighlightUngrouped(item, isOn);
    if (item == kOnlyThis) {
        Document()->group.showOnlyOwner = isOn;
        Document()->DoCommand(cmdRedraw);
    }
}
