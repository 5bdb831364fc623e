#include "tavex/scene/figure/clothes.h"

#include <ranges>

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/limbs.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/universe.h"

figure* WearerOf(figure* object) {
    const auto follows = [&](const actor* part) {
        const actor* target = part->conformingTarget;
        return target && target->figure && target->figure != object;
    };
    for (int layers = object && object->scene ? object->scene->figures.GetCount() : 0; layers > 0; --layers) {
        const actor* part = object->actors.Find(follows);
        if (!part) break;
        object = part->conformingTarget->figure;
    }
    return object;
}

std::vector<figure*> WithClothes(figure& wearer) {
    std::vector<figure*> all{&wearer};
    for (figure* worn : wearer.scene->figures)
        if (worn != &wearer && WearerOf(worn) == &wearer) all.push_back(worn);
    return all;
}

std::vector<figure*> WornOver(const figure& object) {
    const auto follows = [&](const actor* part) {
        return part->conformingTarget && part->conformingTarget->figure == &object;
    };
    std::vector<figure*> found;
    for (figure* worn : object.scene->figures)
        if (worn != &object && worn->flags & kFigureConforming && worn->actors.Find(follows)) found.push_back(worn);
    return found;
}

actor* PartUnder(actor* part) {
    for (int layers = part && part->scene ? part->scene->figures.GetCount() : 0; layers > 0; --layers) {
        if (!part->conformingTarget) break;
        part = part->conformingTarget;
    }
    return part;
}

template <typename Object>
static std::vector<Object*> ChangedOf(Object* posed, Object* chosen, Whom whom) {
    if (!chosen) return {};
    if (whom == Whom::Both && posed != chosen) return {posed, chosen};
    return {whom == Whom::Chosen ? chosen : posed};
}

ForWhom::ForWhom(const CUniverse& scene, Whom whom)
    : elements(ChangedOf(PartUnder(scene.currentActor), scene.currentActor.Get(), whom)),
      figures(ChangedOf(WearerOf(scene.currentFigure), scene.currentFigure.Get(), whom)) {}

CChannel* ChannelToSet(CChannel* channel) {
    const int32_t id = channel ? channel->channelId : 0;
    const bool poses = (id >= kRotateXId && id <= kTranslateZId) || (channel && channel->IsRelative());
    if (!poses || !channel->owner || !channel->owner->scene) return channel;
    for (int layers = channel->owner->scene->figures.GetCount(); layers > 0; --layers) {
        actor* const target = channel->owner->conformingTarget;
        CChannel* const followed = target ? target->FindChannelById(id) : nullptr;
        if (!followed) break;
        channel = followed;
    }
    return channel;
}

std::vector<actor*> ActorsToKey(const CUniverse& scene, bool wholeFigure) {
    const ForWhom both(scene, Whom::Both);
    std::vector<actor*> found;
    if (wholeFigure)
        for (const figure* object : std::views::reverse(both.figures))
            std::ranges::copy(object->actors, std::back_inserter(found));
    for (actor* part : std::views::reverse(both.elements))
        if (!std::ranges::count(found, part)) found.push_back(part);
    return found;
}

// Against its mesh, with all that carries it.
static float SizeInWorld(const actor& object) {
    return MatrixGetScale(AffineProduct(object.GetScaleMatrix(), object.GetWorldMatrix())).y;
}

void FigureTakeClothesAlong(figure* wearer) {
    if (!wearer->scene || !wearer->root || !wearer->root->parent) return;
    actor& holder = *wearer->root->parent;
    const float size = SizeInWorld(*wearer->root);
    for (figure* worn : PointerListOf<figure>(wearer->scene->figures)) {
        actor* const body = worn->root;
        if (!body || body->parent == &holder || worn == wearer || WearerOf(worn) != wearer) continue;
        if (Carries(*wearer->root, body)) continue;
        // It was given the size of the wearer or the wearer's dials.
        const float own = SizeInWorld(*body), before = MatrixGetScale(body->ParentFrame()).y;
        const float there = own * MatrixGetScale(wearer->root->ParentFrame()).y / std::max(before, 1e-6f);
        const bool fitsAsItIs = std::abs(own - size) <= std::abs(there - size);
        body->SetParent(&holder, {.keepsPlace = fitsAsItIs, .joinsFigure = true});
        if (!fitsAsItIs) body->isRigid = wearer->root->isRigid;
    }
}

bool FigureIsShown(const figure& object) {
    const auto isShown = [&](const actor* part) { return part != object.root && !part->HasFlag(kActorOff); };
    return object.displayOn && object.actors.Find(isShown);
}

void FigureShow(figure* wearer, bool on) {
    for (figure* object : WithClothes(*wearer)) {
        object->SetDisplayOn(on);
        if (!on || FigureIsShown(*object)) continue;
        for (actor* part : object->actors) part->SetVisible(true);
    }
}

figure* FigureNext(const CUniverse& scene, figure* wearer) {
    if (wearer && wearer->displayOn) return wearer;
    return scene.figures.Find([](const figure* object) { return object->displayOn; });
}
