#include "tavex/scene/dragging/trunk_contacts.h"

#include <limits>

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/limbs.h"
#include "tavex/scene/dragging/turning_parts.h"
#include "tavex/scene/figure/figure.h"

namespace {

constexpr float kSkin = 1.2f;          // lies so far outside of a part's box
constexpr float kArmpit = 0.5f;        // of its thickness, as the flesh gives there
constexpr float kBehindMiddle = 0.3f;  // of the trunk: from there its surface is looked for
constexpr float kSlope = 0.4f;         // by which the side of the trunk leads to its front, and a thigh to its knee
constexpr float kFar = 2;              // from the middle of a part, in its radii: no step leads from there into it
constexpr float kFrontIsSeen = 0.82f;  // cosine between the line of sight and where the trunk faces

Vector3 Times(const Vector3& a, const Vector3& b) {
    return {a.x * b.x, a.y * b.y, a.z * b.z};
}

Vector3 Over(const Vector3& a, const Vector3& b) {
    return {a.x / b.x, a.y / b.y, a.z / b.z};
}

}  // namespace

Trunk::Trunk(const TurningParts& pulled, actor& limb, const Vector3& sight) : sight(sight) {
    if (sight == Vector3{} || !pulled.Pulled().figure) return;
    AddTrunk(limb);
    if (carrying == 0) return;
    AddLimb(pulled, limb);
    for (Place& place : places) place.allowed = std::max(ContactAt(place).way, 0.0f);
}

// What carries the limb, and what else hangs on the lowest part of that.
void Trunk::AddTrunk(const actor& limb) {
    const actor* root = limb.figure->root;
    const actor* above = nullptr;
    for (actor* part = limb.parent; part && part->figure == limb.figure && part != root; part = part->parent) {
        AddOutline(*part, above);
        above = part;
    }
    carrying = outlines.size();
    if (!above) return;
    for (actor* other : above->children) {
        const auto is = [&](const Outline& outline) { return outline.part == other; };
        if (other == &limb || other->typeCode != kBodyPartType || std::ranges::any_of(outlines, is)) continue;
        // Legs may cross below their knees.
        for (actor* each = other; each; each = CarriesLeg() ? nullptr : OnlyLimbOf(*each)) AddOutline(*each);
    }
}

void Trunk::AddLimb(const TurningParts& held, const actor& limb) {
    actor& pulled = held.Pulled();
    std::vector<actor*> parts;
    for (actor* part = &pulled; part != limb.parent; part = part->parent) parts.insert(parts.begin(), part);
    for (const actor* part : parts) AddPlaces(*part, part == &pulled ? held.EndAtRest() : part->endPoint);
    for (actor* part = OnlyLimbOf(pulled); part; part = OnlyLimbOf(*part)) {
        part->UpdateDownFrom(*part);  // has not come along yet
        AddPlaces(*part, part->endPoint);
    }
    for (Place& place : places) {
        if (std::ranges::find(parts, place.part) != parts.end()) continue;
        place.at =
            MatrixTransformPoint(place.at, AffineProduct(place.part->displayMatrix, pulled.inverseDisplayMatrix));
        place.part = &pulled;  // carries it
    }
}

void Trunk::AddOutline(actor& part, const actor* above) {
    const size_t length = size_t(part.RotationOrder().order[0]);
    Vector3 least = part.boundsMin, greatest = part.boundsMax;
    // From joint to joint: the shapes themselves may leave a gap.
    for (const actor* joint : {static_cast<const actor*>(&part), above ? above : &part}) {
        least[length] = std::min(least[length], joint->origin[length]);
        greatest[length] = std::max(greatest[length], joint->origin[length]);
    }
    outlines.push_back({&part, length, (least + greatest) * 0.5f, (greatest - least) * (0.5f * kSkin)});
}

// Its middle and its end, where they are free of the trunk when the figure is at rest.
void Trunk::AddPlaces(const actor& part, const Vector3& ownEnd) {
    const Vector3 extent = part.boundsMax - part.boundsMin;
    const float thickness = std::min({extent.x, extent.y, extent.z}) * (0.5f * kSkin);
    const actor* next = OnlyLimbOf(part);
    const Vector3 end = next ? next->origin : ownEnd;
    for (const float share : {0.5f, 1.0f}) {
        const Vector3 at = part.origin + (end - part.origin) * share;
        const auto holds = [&](const Outline& outline) {
            const Vector3 place = Over(at - outline.middle, outline.radius);
            return std::max({std::abs(place.x), std::abs(place.y), std::abs(place.z)}) < kSkin;
        };
        if (std::ranges::any_of(outlines, holds)) {
            places.clear();
        } else {
            places.push_back({&part, at, places.empty() ? thickness * kArmpit : thickness});
        }
    }
}

// As if the part went on for ever, as round as the place is thick.
bool Trunk::Meets(const Outline& outline, float thickness, Contact& contact) const {
    Vector3 from = MatrixTransformPoint(contact.place, outline.part->inverseDisplayMatrix) - outline.middle;
    if (std::abs(from[outline.length]) > outline.radius[outline.length]) return false;
    from[outline.length] = 0;
    const Vector3 radius = outline.radius + Vector3{thickness, thickness, thickness}, round = Over(from, radius);
    if (Dot(round, round) > kFar * kFar) return false;

    // A part that points forwards has its front at its end: one passes on either side of it.
    const Vector3 forwards = Normalized(MatrixTransformDirection(Forwards(), outline.part->inverseDisplayMatrix));
    Vector3 back = forwards * -kBehindMiddle;
    back[outline.length] = 0;
    const Vector3 ray = round - back;
    const float speed = std::max(Dot(ray, ray), 1e-6f), approach = Dot(back, ray);
    const Vector3 surface =
        back + ray * ((std::sqrt(approach * approach + speed * (1 - Dot(back, back))) - approach) / speed);
    const Vector3 normal = Normalized(Normalized(Over(surface, radius)) + forwards * kSlope);
    const Vector3 out = MatrixTransformDirection(normal, outline.part->displayMatrix);
    contact.way = Dot(Times(surface, radius) - from, normal) * Length(out);
    contact.out = Normalized(out);
    contact.trunk = outline.part;
    return true;
}

// Where it is deepest in, or nearest.
Contact Trunk::ContactAt(const Place& place) const {
    const Vector3 present = MatrixTransformPoint(place.at, place.part->displayMatrix);
    Contact deepest = {place.part, nullptr, present, {}, -std::numeric_limits<float>::max()};
    for (const Outline& outline : outlines) {
        Contact contact = deepest;
        if (Meets(outline, place.thickness, contact) && contact.way > deepest.way) deepest = contact;
    }
    deepest.way -= place.allowed;
    return deepest;
}

std::vector<Contact> Trunk::Contacts(float near, size_t most) const {
    std::vector<Contact> contacts;
    for (const Place& place : places) {
        const Contact contact = ContactAt(place);
        if (contact.way > -near) contacts.push_back(contact);
    }
    std::ranges::sort(contacts, std::greater{}, &Contact::way);
    if (contacts.size() > most) contacts.resize(most);
    return contacts;
}

// That of the hip, when its front is seen: a limb that kept its distance from the viewer would get behind the back.
Vector3 Trunk::Forwards() const {
    if (carrying == 0) return sight;
    const Vector3 forwards =
        Normalized(MatrixTransformDirection({0, 0, 1}, outlines[carrying - 1].part->displayMatrix));
    return Dot(forwards, sight) > kFrontIsSeen ? forwards : sight;
}

float Trunk::Across() const {
    if (carrying < 2) return 0;  // a leg folds below it
    const Outline& hip = outlines[carrying - 1];
    Vector3 length;
    length[hip.length] = 1;
    return Length(Cross(Normalized(MatrixTransformDirection(length, hip.part->displayMatrix)), sight));
}
