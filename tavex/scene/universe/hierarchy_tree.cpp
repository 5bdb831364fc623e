#include "tavex/scene/universe/hierarchy_tree.h"

#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/universe/universe.h"

template <typename Test>
static bool Leads(const Test& test, const actor* object, std::vector<const actor*>& passed) {
    for (; object && !std::ranges::count(passed, object); object = object->parent) {
        if (test(object)) return true;
        passed.push_back(object);
        const pointAtParm* aim = object->pointAtChannel;
        if (Leads(test, object->conformingTarget, passed) || (aim && Leads(test, aim->target, passed))) return true;
    }
    return false;
}

bool Follows(const actor* object, const actor* other) {
    std::vector<const actor*> passed;
    return Leads([other](const actor* leader) { return leader == other; }, object, passed);
}

bool Follows(const actor* object, const figure* other) {
    std::vector<const actor*> passed;
    return other && Leads([other](const actor* leader) { return leader->figure == other; }, object, passed);
}

CHierarchyNode::CHierarchyNode(HierarchyNodeKind kind, CSceneElement* source) : object(source) {
    typeCode = ObjectTypeCode(kind);
    if (!source) return;
    displayName = source->displayName;
    internalName = source->internalName;
    scene = source->scene;
    listener = source->listener;
}

actor* CHierarchyNode::Actor() const {
    const bool isActor = typeCode == ObjectTypeCode(kActorNode) || typeCode == ObjectTypeCode(kChainMemberNode);
    return isActor ? static_cast<actor*>(object.Get()) : nullptr;
}

figure* CHierarchyNode::Figure() const {
    return typeCode == ObjectTypeCode(kFigureNode) ? static_cast<figure*>(object.Get()) : nullptr;
}

CChannel* CHierarchyNode::Channel() const {
    return typeCode == ObjectTypeCode(kChannelNode) ? static_cast<CChannel*>(object.Get()) : nullptr;
}

bool CHierarchyNode::IsFigureRoot() const {
    const actor* part = Actor();
    return part && part->figure && part->figure->root == part;
}

// ---- Building ----

CHierarchyNode* CActorFilter::NewNode(HierarchyNodeKind kind, CSceneElement* source, CHierarchyNode* parent) {
    CHierarchyNode* node = tree->nodes.emplace_back(std::make_unique<CHierarchyNode>(kind, source)).get();
    node->parent = parent;
    return node;
}

HierarchyTree CActorFilter::BuildTree(CUniverse* scene) {
    if (!scene) return nullptr;

    auto root = std::make_unique<CHierarchyNode>(kSceneNode, scene);
    tree = root.get();
    if (actor* universe = scene->rootActor) {
        root->displayName = universe->displayName;
        root->internalName = universe->internalName;
        root->rootNode = NewNode(kActorNode, universe, nullptr);
        if (universe->HasFlag(kActorOff)) root->rootNode->nodeFlags |= kNodeOff;
        if (word & 0xFF) BuildNodeList(universe->children, root->rootNode);
    }
    tree = nullptr;
    return root;
}

bool CActorFilter::Lists(const actor* object) const {
    const figure* const owner = object->figure;
    const bool isPartAlone = owner && object->IsKindOf(kBodyPartType) && !(word & kAcceptFigureRoots);
    return !isPartAlone && AcceptsActor(object) && (!owner || owner->root != object || AcceptsFigure(owner));
}

void CActorFilter::BuildNodeList(const PointerListOf<actor>& list, CHierarchyNode* parent) {
    for (actor* object : list) {
        if (!Lists(object)) {
            // What hangs on it stands in its place.
            if (word & kAcceptAllLevels) BuildNodeList(object->children, parent);
            continue;
        }

        CHierarchyNode* node = NewNode(kActorNode, object, parent);
        if (object->HasFlag(kActorOff)) node->nodeFlags |= kNodeOff;
        parent->children.push_back(node);

        node->figureNode = parent->figureNode;
        const bool isFigureRoot = object->figure && object->figure->root == object;
        if (isFigureRoot) {
            node->figureNode = NewNode(kFigureNode, object->figure, tree);
            node->figureNode->rootNode = node;
            tree->children.push_back(node->figureNode);
            if (word & kAcceptChains) BuildIKChainNodes(node->figureNode);
        }
        if (node->figureNode) node->figureNode->children.push_back(node);
        if (word & (kAcceptAllChannels | kAcceptPoseChannels)) BuildChannelNodes(node);
        if (word & kAcceptAllLevels || (isFigureRoot && word & kAcceptRootChildren))
            BuildNodeList(object->children, node);
    }
}

void CActorFilter::BuildChannelNodes(CHierarchyNode* node) {
    for (CChannel* channel : node->Actor()->channels) {
        if (AcceptsChannel(channel)) node->channels.push_back(NewNode(kChannelNode, channel, node));
    }
}

void CActorFilter::BuildIKChainNodes(CHierarchyNode* figureNode) {
    CHierarchyNode* folder = figureNode->chainFolder = NewNode(kChainFolderNode, nullptr, figureNode);
    folder->displayName = "IK Chains";
    folder->nodeFlags |= kNodeFolder;
    folder->figureNode = figureNode;
    for (const auto& chain : figureNode->Figure()->chains) {
        CHierarchyNode* chainNode = NewNode(kChainNode, nullptr, folder);
        folder->children.push_back(chainNode);
        chainNode->displayName = chain->displayName;
        chainNode->internalName = chain->internalName;
        chainNode->nodeFlags |= kNodeFolder;
        chainNode->chain = chain.get();

        const auto addMember = [&](actor* part, bool isGoal) {
            if (!part) return;
            CHierarchyNode* member = NewNode(kChainMemberNode, part, chainNode);
            chainNode->children.push_back(member);
            member->isGoal = isGoal;
            if (isGoal) member->displayName = (part->displayName + "  (Goal)").substr(0, 31);
        };
        for (const InkyLink& link : chain->links) addMember(link.actor, false);
        addMember(chain->Goal(), true);
    }
}

// ---- Walking ----

namespace {

// Calls the operations in turn until one ends the walk.
template <typename... Steps>
int Sequence(Steps... steps) {
    int result = 0;
    static_cast<void>(((result = steps()) || ...));
    return result;
}

template <typename Visit>
int VisitAll(const std::vector<CHierarchyNode*>& nodes, Visit visit) {
    for (CHierarchyNode* node : nodes) {
        if (const int result = visit(node)) return result;
    }
    return 0;
}

}  // namespace

int CHierarchyWalker::WalkTree(CHierarchyNode* root) {
    if (!root || !root->rootNode) return -1;
    return Sequence([&] { return BeginTree(root); },
                    [&] { return VisitAll(root->rootNode->children, [&](auto* node) { return WalkNode(node); }); },
                    [&] { return EndTree(root); });
}

int CHierarchyWalker::WalkNode(CHierarchyNode* node) {
    if (!node || !node->Actor()) return -1;
    const bool isRoot = node->IsFigureRoot() && node->figureNode;
    return Sequence([&] { return isRoot ? BeginFigure(node->figureNode) : 0; },  //
                    [&] { return BeginActor(node); },                            //
                    [&] { return WalkChannels(node); },
                    [&] { return VisitAll(node->children, [&](auto* child) { return WalkNode(child); }); },
                    [&] { return EndActor(node); },  //
                    [&] { return isRoot ? WalkChains(node->figureNode) : 0; },
                    [&] { return isRoot ? EndFigure(node->figureNode) : 0; });
}

int CHierarchyWalker::WalkChannels(CHierarchyNode* node) {
    if (node->channels.empty()) return 0;
    return Sequence([&] { return BeginChannels(node); },
                    [&] { return VisitAll(node->channels, [&](auto* channel) { return VisitChannel(channel); }); },
                    [&] { return EndChannels(node); });
}

int CHierarchyWalker::WalkChains(CHierarchyNode* figureNode) {
    CHierarchyNode* folder = figureNode->chainFolder;
    if (!folder) return 0;
    const auto walkChain = [&](CHierarchyNode* chain) {
        return Sequence([&] { return BeginChain(chain); },
                        [&] { return VisitAll(chain->children, [&](auto* part) { return VisitChainMember(part); }); },
                        [&] { return EndChain(chain); });
    };
    return Sequence([&] { return BeginChainFolder(folder); },  //
                    [&] { return VisitAll(folder->children, walkChain); }, [&] { return EndChainFolder(folder); });
}

int CHierarchyWalker::BeginActor(CHierarchyNode* node) {
    const actor* part = node->Actor();
    if (part->IsKindOf(kBodyPartType)) return node->IsFigureRoot() ? BeginFigureRoot(node) : BeginBodyPart(node);
    if (part->IsKindOf(kAnyProp)) return BeginProp(node);
    if (part->IsKindOf(kLightType)) return BeginLight(node);
    return part->IsKindOf(kCameraType) ? BeginCamera(node) : 0;
}

int CHierarchyWalker::EndActor(CHierarchyNode* node) {
    const actor* part = node->Actor();
    if (part->IsKindOf(kBodyPartType)) return node->IsFigureRoot() ? EndFigureRoot(node) : EndBodyPart(node);
    if (part->IsKindOf(kAnyProp)) return EndProp(node);
    if (part->IsKindOf(kLightType)) return EndLight(node);
    return part->IsKindOf(kCameraType) ? EndCamera(node) : 0;
}

int CMarkSelectedActorsWalker::BeginActor(CHierarchyNode* node) {
    node->Actor()->SetMarked(node->IsSelected());
    return CHierarchyWalker::BeginActor(node);
}

int CMarkSelectedChannelsWalker::VisitChannel(CHierarchyNode* node) {
    if (CChannel* channel = node->Channel()) {
        channel->flags = node->IsSelected() ? channel->flags | kChannelChanged : channel->flags & ~kChannelChanged;
    }
    return 0;
}

int CCountSelectedWalker::BeginActor(CHierarchyNode* node) {
    count += node->IsSelected();
    return 0;
}
