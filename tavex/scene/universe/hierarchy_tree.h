// The scene as one tree: figures, their actors in parent order, each actor's channels, each figure's IK chains.
// Editors, pick lists and plug-ins build it with a filter and visit it with a walker.
//
// A tree is a snapshot. It owns its nodes and no scene object; a node whose object has died answers null for it.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "tavex/base/pointer_list.h"
#include "tavex/scene/object_ref.h"
#include "tavex/scene/scene_object_types.h"

class actor;
class CChannel;
class figure;
class inkyChain;

// The object is, hangs on, points at or conforms to the other, itself or by way of others: nothing may follow what
// follows it.
bool Follows(const actor* object, const actor* other);
bool Follows(const actor* object, const figure* other);  // a part of it

enum HierarchyNodeKind : uint32_t {
    kSceneNode = 0x8000057,
    kFigureNode = 0x8000058,
    kActorNode = 0x8000059,
    kChannelNode = 0x800005A,
    kChainFolderNode = 0x800005D,
    kChainNode = 0x800005E,
    kChainMemberNode = 0x800005F,
};

enum HierarchyNodeFlag : int32_t {
    kNodeSelected = 0x2,
    kNodeOff = 0x4,  // the actor was not shown when the node was made
    kNodeFolder = 0x10,
};

class CHierarchyNode : public CSceneElement {
  public:
    explicit CHierarchyNode(HierarchyNodeKind kind, CSceneElement* source = nullptr);

    // What the node stands for, null when that is something else.
    actor* Actor() const;
    figure* Figure() const;
    CChannel* Channel() const;
    inkyChain* Chain() const { return chain; }

    bool IsSelected() const { return nodeFlags & kNodeSelected; }
    bool IsFigureRoot() const;

    int32_t nodeFlags = 0;
    CHierarchyNode* parent = nullptr;
    CHierarchyNode* figureNode = nullptr;  // of actors, chain folders

    // Below a scene: its figures. Below a figure: all its actors. Below an actor: its child actors. Below a folder: the
    // chains. Below a chain: its links, then its goal.
    std::vector<CHierarchyNode*> children;
    std::vector<CHierarchyNode*> channels;
    CHierarchyNode* rootNode = nullptr;     // UNIVERSE, or the root part of a figure
    CHierarchyNode* chainFolder = nullptr;  // of a figure
    bool isGoal = false;

  private:
    friend class CActorFilter;
    ObjectRef<CSceneElement> object;
    ObjectRef<inkyChain> chain;
    std::vector<std::unique_ptr<CHierarchyNode>> nodes;  // of the whole tree, kept by the scene node
};

using HierarchyTree = std::unique_ptr<CHierarchyNode>;

enum ActorFilterFlag : uint32_t {
    kAcceptCameras = 0x1,
    kAcceptLights = 0x2,
    kAcceptProps = 0x4,
    kAcceptDeformers = 0x8,  // with kAcceptProps: base, deformer and zone props
    kAcceptBodyParts = 0x10,
    kAcceptHidden = 0x20,  // body parts, and actors that menus leave out
    kAcceptHiddenFree = 0x40,
    kAcceptFreeActors = 0x200,    // of no figure, directly under UNIVERSE
    kAcceptRootChildren = 0x400,  // one level below the roots of figures
    kAcceptAllLevels = 0x800,
    kAcceptAllChannels = 0x10000,  // but the hidden ones
    kAcceptPoseChannels = 0x20000,
    kAcceptChains = 0x1000000,
    kAcceptFigureRoots = 0x10000000,
};

class CActorFilter {
  public:
    explicit CActorFilter(uint32_t word) : word(word) {}
    virtual ~CActorFilter() = default;

    // filter_tests.cpp
    virtual bool AcceptsFigure(const figure* object) const { return true; }
    virtual bool AcceptsActor(const actor* object) const;
    virtual bool AcceptsChannel(const CChannel* channel) const;

    // Null without a scene.
    HierarchyTree BuildTree(CUniverse* scene);

    const uint32_t word;

  private:
    CHierarchyNode* NewNode(HierarchyNodeKind kind, CSceneElement* source, CHierarchyNode* parent);
    bool Lists(const actor* object) const;  // body parts only where figures are
    void BuildNodeList(const PointerListOf<actor>& list, CHierarchyNode* parent);
    void BuildChannelNodes(CHierarchyNode* node);
    void BuildIKChainNodes(CHierarchyNode* node);

    CHierarchyNode* tree = nullptr;  // while it is built
};

// Visits a tree from the root down. A result other than 0 ends the walk and becomes its result; -1 = nothing to walk.
class CHierarchyWalker {
  public:
    virtual ~CHierarchyWalker() = default;
    int WalkTree(CHierarchyNode* root);
    int WalkNode(CHierarchyNode* node);

    virtual int BeginTree(CHierarchyNode* node) { return 0; }
    virtual int EndTree(CHierarchyNode* node) { return 0; }
    virtual int BeginFigure(CHierarchyNode* node) { return 0; }
    virtual int EndFigure(CHierarchyNode* node) { return 0; }

    // These two call the operation for the actor's kind.
    virtual int BeginActor(CHierarchyNode* node);
    virtual int EndActor(CHierarchyNode* node);
    virtual int BeginFigureRoot(CHierarchyNode* node) { return 0; }
    virtual int EndFigureRoot(CHierarchyNode* node) { return 0; }
    virtual int BeginBodyPart(CHierarchyNode* node) { return 0; }
    virtual int EndBodyPart(CHierarchyNode* node) { return 0; }
    virtual int BeginProp(CHierarchyNode* node) { return 0; }
    virtual int EndProp(CHierarchyNode* node) { return 0; }
    virtual int BeginLight(CHierarchyNode* node) { return 0; }
    virtual int EndLight(CHierarchyNode* node) { return 0; }
    virtual int BeginCamera(CHierarchyNode* node) { return 0; }
    virtual int EndCamera(CHierarchyNode* node) { return 0; }

    virtual int BeginChannels(CHierarchyNode* actorNode) { return 0; }
    virtual int VisitChannel(CHierarchyNode* node) { return 0; }
    virtual int EndChannels(CHierarchyNode* actorNode) { return 0; }
    virtual int BeginChainFolder(CHierarchyNode* node) { return 0; }
    virtual int BeginChain(CHierarchyNode* node) { return 0; }
    virtual int VisitChainMember(CHierarchyNode* node) { return 0; }
    virtual int EndChain(CHierarchyNode* node) { return 0; }
    virtual int EndChainFolder(CHierarchyNode* node) { return 0; }

  private:
    int WalkChannels(CHierarchyNode* node);
    int WalkChains(CHierarchyNode* figureNode);
};

// Marks the actors whose nodes are selected, for writing only those, and takes the mark from the others.
class CMarkSelectedActorsWalker : public CHierarchyWalker {
  public:
    int BeginActor(CHierarchyNode* node) override;
};

// The same with the changed bit of channels.
class CMarkSelectedChannelsWalker : public CHierarchyWalker {
  public:
    int VisitChannel(CHierarchyNode* node) override;
};

class CCountSelectedWalker : public CHierarchyWalker {
  public:
    int BeginTree(CHierarchyNode*) override { return count = 0; }
    int BeginActor(CHierarchyNode* node) override;

    int count = 0;
};
