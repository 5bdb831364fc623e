// A figure ties its actors together: who hangs on whom, seams, linked channels, IK chains, materials.

#include "tavex/fileformat/blocks.h"
#include "tavex/fileformat/display_names.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/geometry/geometry_store.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/universe.h"

namespace {

// ---- Reading ----

template <FigureFlag flag>
void ReadFlag(SceneReader& in, figure& object) {
    bool on = false;
    if (in.Read(on)) object.flags = on ? object.flags | flag : object.flags & ~uint32_t(flag);
}

template <auto member>
void StoreInBase(SceneReader& in, figure& object) {
    in.Read(object.baseMaterial.*member);
}

void ReadName(SceneReader& in, figure& object) {
    std::string name = in.ReadFigureName();
    if (SceneIO(kMergeIO)) return;
    if (name == "Figure 1") name = DisplayText(1030, 1) + " 1";
    object.SetName(name);
    if (object.displayName == name) return;
    in.afterwards.push_back([named = ObjectRef<figure>(&object), name] {  // as in the blocks of actors
        if (named) named->SetName(name);
    });
}

void ReadRoot(SceneReader& in, figure& object) {
    actor* root = LookupReadActor(in, in.ReadValueLine());
    if (!root) return;
    PlaceInCurrentFigure(in, *root);
    object.root = root;
}

void ReadChild(SceneReader& in, figure& object) {
    actor* child = LookupReadActor(in, in.ReadValueLine());
    actor* parent = LookupReadActor(in, in.ReadValueLine());
    if (!parent) parent = object.root;  // a figure of the library comes without what its parts hung on
    if (!child || !parent || child == parent) return;
    if (child->parent != parent) child->SetParent(parent);
    PlaceInCurrentFigure(in, *child);
}

void ReadWeld(SceneReader& in, figure&) {
    actor* first = LookupReadActor(in, in.ReadValueLine());
    actor* second = LookupReadActor(in, in.ReadValueLine());
    if (first && second) first->WeldTo(second);
}

void ReadLink(SceneReader& in, figure&) {
    CChannel* channels[2] = {};
    for (CChannel*& channel : channels) {
        actor* owner = LookupReadActor(in, in.ReadValueLine());
        const std::string name = in.ReadValueLine();
        channel = owner ? owner->FindChannelByName(name) : nullptr;
    }
    if (!channels[0] || !channels[1] || channels[0] == channels[1]) return;
    channels[0]->SetLink(channels[1]);
    channels[1]->SetLink(channels[0]);
}

struct ChainBlock {
    figure& owner;
    inkyChain& chain;
};

// A part serves one chain. Files that name it in two had a hand or a finger come off.
actor* ReadChainPart(SceneReader& in, const inkyChain& chain) {
    actor* part = LookupReadActor(in, in.ReadValueLine());
    const auto isOther = [&](const inkyChain* other) { return other && other != &chain; };
    return part && !isOther(part->linkOfChain) && !isOther(part->goalOfChain) ? part : nullptr;
}

void ReadChainLink(SceneReader& in, ChainBlock& block) {
    actor* part = ReadChainPart(in, block.chain);
    if (!part) return;
    const int index = block.owner.FindOrAddLink(&block.chain, part);
    part->linkOfChain = &block.chain;
    if (index > 0) block.chain.SetLinkParentKeep(index, index - 1, true);
}

// Each part of the chain follows those behind it, and all of them the goal.
void ReadGoal(SceneReader& in, ChainBlock& block) {
    actor* goal = ReadChainPart(in, block.chain);
    if (!goal) return;
    inkyChain& chain = block.chain;
    chain.SetGoal(goal);
    goal->goalOfChain = &chain;
    goal->ikFlags |= 1;
    for (int i = 0; i < chain.LinkCount(); ++i) {
        if (!chain.LinkActor(i)) continue;
        for (int before = 0; before < i; ++before)
            if (actor* part = chain.LinkActor(before)) chain.LinkActor(i)->AddDependent(part);
        goal->AddDependent(chain.LinkActor(i));
    }
}

constexpr auto kChainKeywords = KeywordTable<ChainBlock>({
    {"off", [](SceneReader&, ChainBlock& block) { block.chain.SetOn(false); }},
    {"on", [](SceneReader&, ChainBlock& block) { block.chain.SetOn(true); }},
    {"name", [](SceneReader& in, ChainBlock& block) { block.chain.SetDisplayName(in.ReadShownName()); }},
    {"addLink", ReadChainLink},
    {"goal", ReadGoal},
    {"linkWeight",
     [](SceneReader& in, ChainBlock& block) {
         int32_t index = 0;
         float weight = 0;
         if (in.Read(index, weight) && index >= 0 && index < block.chain.LinkCount())
             block.chain.SetLinkWeight(index, weight);
     }},
});

void ReadInkyChainBlock(SceneReader& in, figure& object) {
    std::string name = in.ReadValueLine();
    if (name.empty()) name = "inkyWithNoName";
    inkyChain* chain = object.FindInkyChain(name);
    if (!chain) {
        chain = object.ChainAt(object.NewInkyChain());
        chain->SetInternalName(name);
        chain->SetDisplayName(name);
    }
    ChainBlock block = {object, *chain};
    ReadBlock(in, block, kChainKeywords);
}

constexpr auto kFigureKeywords = KeywordTable<figure>({
    {"off", [](SceneReader&, figure& object) { object.SetDisplayOn(false); }},
    {"on", [](SceneReader&, figure& object) { object.SetDisplayOn(true); }},
    {"displayOn", Pass<bool, &figure::SetDisplayOn>},
    {"name", ReadName},
    {"root", ReadRoot},
    {"addChild", ReadChild},
    {"addChildProp", ReadChild},
    {"weld", ReadWeld},
    {"linkParms", ReadLink},
    {"inkyChain", ReadInkyChainBlock},
    {"defaultPick",
     [](SceneReader& in, figure& object) {
         if (actor* part = LookupNamed(in, "actor", in.ReadValueLine())) object.defaultPick = part;
     }},
    {"allowsBending", ReadFlag<kAllowsBending>},
    {"conforming", ReadFlag<kFigureConforming>},
    {"locked", ReadFlag<kFigureLocked>},
    {"figureType", Store<&figure::figureType>},
    {"origFigureType", Store<&figure::origFigureType>},
    {"canonType",
     [](SceneReader& in, figure& object) {
         constexpr float kMostHeads = 100;
         if (!in.ReadWithin(object.canonType, 0, kMostHeads)) return;
         object.BuildCanonScale();
         object.BuildCanonBox();
     }},
    {"displayMode", [](SceneReader& in, figure& object) { object.displayMode = DisplayModeNamed(in.Word()); }},
    {"material", [](SceneReader& in, figure& object) { ReadMaterialBlock(in, object, false); }},
    {"presetMaterial", [](SceneReader& in, figure& object) { ReadMaterialBlock(in, object, true); }},

    {"KaColor", StoreInBase<&MaterialRecord::KaColor>},
    {"KdColor", StoreInBase<&MaterialRecord::KdColor>},
    {"KsColor", StoreInBase<&MaterialRecord::KsColor>},
    {"TextureColor", StoreInBase<&MaterialRecord::TextureColor>},
    {"NsExponent", StoreInBase<&MaterialRecord::NsExponent>},
    {"bumpStrength", StoreInBase<&MaterialRecord::bumpStrength>},
    {"textureIndex", StoreInBase<&MaterialRecord::textureIndex>},
    {"bumpIndex", StoreInBase<&MaterialRecord::bumpIndex>},
    {"ksIgnoreTexture",
     [](SceneReader& in, figure& object) {
         bool on = false;
         if (!in.Read(on)) return;
         uint32_t& flags = object.baseMaterial.flags;
         flags = on ? flags | kKsIgnoreTexture : flags & ~uint32_t(kKsIgnoreTexture);
     }},
    {"leftHandType", Ignore<1>},
    {"rightHandType", Ignore<1>},
});

// Scenes used to keep a part that hangs on something else apart from its figure, where its mesh can't be found.
void TakeInStrayParts(SceneReader& in, figure& owner) {
    if (gFigureResFile.reference == -1) return;
    for (const auto& [part, note] : in.strayParts) {
        if (!part || part->figure ||
            owner.actors.Find([&](actor* own) { return own->HasBaseName(part->internalName); }))
            continue;
        const int id = part->geometrySourceId, file = gFigureResFile.reference;
        if (!gGeometryCache.LoadActorResource(id, file, false)) continue;
        GeomMesh* mesh = gGeometryCache.Find(part->geometrySourceName, id, file, true, true);
        if (!mesh) continue;
        const Restoring offset(gGeomHandlerOffset, part->storageOffset);
        PlaceInCurrentFigure(in, *part);
        part->SetGeometry(mesh);
        part->RebuildWelds();
        for (actor* neighbour : part->notifyTargets)
            if (neighbour) neighbour->RebuildWelds();
        std::erase(in.notes, note);
    }
}

void MeasureBounds(figure& object) {
    constexpr float kSizeFactor = 1 / 1.85f;
    BoundingBox box;
    InitBounds(&box);
    for (actor* part : object.actors) part->ExtendBounds(&box);
    if (box.IsEmpty()) box = {{-0.4f, -0.4f, -0.4f}, {0.4f, 0.4f, 0.4f}};
    object.boundsMin = box.minimum;
    object.boundsMax = box.maximum;
    object.boundsCentre = (box.minimum + box.maximum) * 0.5f;
    const Vector3 size = box.maximum - box.minimum;
    object.boundsSize = std::max({size.x, size.y, size.z}) * kSizeFactor;
}

actor* TopPart(const figure& object) {
    actor* top = object.actors.GetFirst();
    while (top && top->parent && top->parent->figure == &object) top = top->parent;
    return top;
}

// When the whole file is there: joints depend on the orientation of their neighbours.
void FinishFigure(CUniverse& scene, figure& object) {
    if (!object.root) object.root = TopPart(object);  // the file has lost the line that names it
    if (object.root) {
        for (actor* part : object.actors) part->RefreshZoneChannels();
        scene.UpdateFigure(&object);
        MeasureBounds(object);
    } else {  // a block without parts, as poses have
        delete &object;
    }
    scene.RebuildActorMenu();
    scene.Notify(cmdActorsChanged);
}

}  // namespace

void ReadFigureBlock(SceneReader& in) {
    CUniverse& scene = *in.scene;
    if (!SceneIO(kMergeIO) || !scene.currentFigure) {
        if (!scene.NewFigure()) return in.SkipBlock();
        if (!SceneIO(kMergeIO) && gFigureResFile.name != "none") {
            scene.currentFigure->resourceFile = gFigureResFile.name;
            scene.currentFigure->resourceId = gFigureResFile.reference;
        }
    }
    figure* object = scene.currentFigure;
    ReadBlock(in, *object, kFigureKeywords);
    if (!SceneIO(kMergeIO)) {
        TakeInStrayParts(in, *object);
        gFigureResFile = {};  // the next figure may have none
    }
    object->UpdateInkyChannels();  // before the scene's limits reach the goals, which they don't bind
    in.figures.emplace_back(object);
    in.afterwards.push_back([&scene, read = ObjectRef<figure>(object)] {
        if (read) FinishFigure(scene, *read);
    });
}

// ---- Writing ----

static void WriteResourceFileLine(SceneWriter& out, const figure& object) {
    if (SceneIO(kPoseIO) || object.resourceFile.empty()) return;
    out("figureResFile ");
    out.AddListed(InternalPathFromDisplay(object.resourceFile), {1032, 1052});
    out("\n");
}

void figure::WriteFigureResFile(SceneWriter& out) {
    WriteResourceFileLine(out, *this);
    if (SceneIO(kPoseIO) && !SceneIO(kCustomGeometryIO | kFigurePropsIO | kFigureDeformersIO)) return;
    for (actor* part : actors) WriteActorDeclaration(*part, out);
}

namespace {

void WriteChildren(const figure& object, SceneWriter& out) {
    for (const actor* part : object.actors) {
        if (part == object.root || !part->parent || part->HasFlag(kActorNeverWritten)) continue;
        if (SceneIO(kFigurePropsIO) && !part->IsKindOf(kAnyProp)) continue;
        if (!SceneIO(kFigurePropsIO) && SceneIO(kFigureDeformersIO) && !IsDeformerPart(*part)) continue;
        out("\taddChild    ", Name{part->internalName}, " \n\t\t\t ", Name{part->parent->internalName}, "\n");
    }
}

void WriteLinks(const figure& object, SceneWriter& out) {
    for (const actor* part : object.actors) {
        for (const CChannel* channel : part->channels) {
            const CChannel* link = channel->link;
            if (!link || !link->owner) continue;
            out("\tlinkParms    ", Name{part->internalName}, "\n\t\t\t ", Name{channel->internalName}, "\n");
            out("\t\t\t ", Name{link->owner->internalName}, "\n\t\t\t ", Name{link->internalName}, "\n");
        }
    }
    for (const actor* part : object.actors) {
        for (const actor* other : part->weldedActors)
            if (other) out("\tweld    ", Name{part->internalName}, "  \n\t\t\t ", Name{other->internalName}, "\n");
    }
}

void WriteDefinition(const figure& object, SceneWriter& out) {
    const bool hasAccents = std::ranges::any_of(object.displayName, [](char c) { return uint8_t(c) >= 0x80; });
    out("\tname    ", Name{object.displayName, hasAccents}, "\n");  // see ReadFigureName
    if (object.root) out("\troot    ", Name{object.root->internalName}, "\n");
    WriteChildren(object, out);
    for (const auto& chain : object.chains) chain->Write(out);
    if (object.defaultPick) out("\tdefaultPick ", Name{object.defaultPick->internalName}, " \n");
    out("\tdisplayOn ", object.displayOn, " \n");
    WriteLinks(object, out);
    out("\tallowsBending ", object.AllowsBending(), " \n\tfigureType ", object.figureType, " \n");
    out("\torigFigureType ", object.origFigureType, " \n\tcanonType ", object.canonType, " \n");
    out("\tconforming ", (object.flags & kFigureConforming) != 0, "\n");
    WriteMaterials(out, object.materials, object.presetMaterials);
    WriteDisplayMode(out, object.displayMode);
    out("\tlocked ", object.IsLocked(), "\n");
}

}  // namespace

void figure::WriteFigureBlock(SceneWriter& out) {
    WriteResourceFileLine(out, *this);
    for (actor* part : actors) WriteActorBodyBlock(*part, out);
    out("\nfigure \n\t{\n");
    if (SceneIO(kFigurePropsIO | kFigureDeformersIO)) {
        WriteChildren(*this, out);
    } else if (!SceneIO(kPoseIO)) {
        WriteDefinition(*this, out);
    }
    out("\t}\n");
}

void inkyChain::Write(SceneWriter& out) const {
    out("\tinkyChain     ", Name{internalName}, "  \n\t\t{\n", on ? "\t\ton\n" : "\t\toff\n");
    out("\t\tname ");
    out.AddShownName(displayName);
    out("\n");
    for (const InkyLink& link : links)
        if (link.actor) out("\t\taddLink ", Name{link.actor->internalName}, "\n");
    if (goal) out("\t\tgoal ", Name{goal->internalName}, "\n");
    for (int i = 0; i < LinkCount(); ++i) out("\t\tlinkWeight ", i, " ", links[i].weight, "\n");
    out("\t\t}\n");
}
