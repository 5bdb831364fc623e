#include "kelidra/avatar/shape/deformation.h"

#include <algorithm>

#include "kelidra/engine/files/message_boxes.h"
#include "platform/locale.h"

namespace kelidra {
namespace {

constexpr int kLastSample = CDeformCurve::kSampleCount - 1;
constexpr float kBeyondAnyMesh = 9999;
constexpr float kAutoLengthMargin = 0.5f;

}  // namespace

CDeformation::CDeformation() {
    frame.FromEulerAngles(TruncateToInt(angles.x), TruncateToInt(angles.y), TruncateToInt(angles.z));
    curves[kLeft].Link(&curves[kRight]);
}

void CDeformation::ResolveMembers(const CMesh* mesh) {
    needsUpdate = true;
    if (!mesh) return;
    referenceMember = referenceName.empty() ? kNoPart : mesh->FindPart(referenceName);
    for (size_t member = 0; member < std::min(mesh->parts.size(), kMostMembers); ++member) {
        selected[member] = std::ranges::any_of(memberNames, [&](const std::string& memberName) {
            return host::EqualIgnoringCase(memberName, mesh->parts[member].name);
        });
    }
}

void CDeformation::SetWeight(float newWeight) {
    weight = newWeight;
    for (CDeformCurve& curve : curves) curve.SetWeight(weight);
    needsUpdate = true;
}

void CDeformation::SetOrigin(const CVector& origin) {
    if (!referenceOn) frame.SetTranslation(origin);
    needsUpdate = true;
}

void CDeformation::SetSymmetry(int bits) {
    symmetry = bits & (kLeftRight | kFrontBack);
    const auto link = [&](Curve first, Curve second, bool together) {
        curves[first].Link(together ? &curves[second] : nullptr);
        curves[second].Link(together ? &curves[first] : nullptr);
    };
    link(kLeft, kRight, symmetry & kLeftRight);
    link(kFront, kBack, symmetry & kFrontBack);
    changed = needsUpdate = true;
}

bool CDeformation::UpdateCurves() {
    if (referenceMember == kNoPart) return false;
    for (CDeformCurve& curve : curves) {
        curve.SetWeight(weight);
        if (curve.SampleIfDirty()) changed = needsUpdate = true;
    }
    return needsUpdate;
}

void CDeformation::Apply(CMesh* mesh) {
    // Also when there is nothing to do: else the avatar would be shaped anew in every frame.
    needsUpdate = false;
    if (!enabled || !mesh || mesh->parts.empty() || referenceMember == kNoPart) return;
    CheckReference(*mesh);

    BuildStretchTable();
    const std::vector<int> parentsFirst = mesh->PartsParentsFirst();
    FindOrigins(*mesh, parentsFirst);
    frame.FromEulerAngles(TruncateToInt(angles.x), TruncateToInt(angles.y), TruncateToInt(angles.z));
    if (referenceOn) frame.SetTranslation(origins[referenceMember]);

    MoveVerticesIntoFrame(*mesh);
    for (int member : parentsFirst) DeformMember(*mesh, member);
    for (int member : parentsFirst) {
        MeshPart& part = mesh->parts[member];
        if (part.parent != kNoPart) part.position = origins[member].Minus(origins[part.parent]);
    }
}

void CDeformation::CheckReference(const CMesh& mesh) {
    if (!referenceOn || referenceMember < std::ssize(mesh.parts)) return;
    ShowWarning({"BAD refMbr :" + std::to_string(referenceMember)});
    changed = true;
    referenceOn = false;
    referenceMember = 0;
}

// Where along the length each sample comes to lie: 0 to 1 without any stretch.
void CDeformation::BuildStretchTable() {
    const CDeformCurve& stretch = curves[kStretch];
    float sum = -1;
    for (int i = 0; i <= kLastSample; ++i) {
        sum += stretch.factor * stretch.scaledTable[i] + 1;
        stretchTable[i] = sum / kLastSample;
    }
    stretchTable.back() = stretchTable[kLastSample];
}

void CDeformation::FindOrigins(const CMesh& mesh, const std::vector<int>& parentsFirst) {
    origins.resize(mesh.parts.size());
    for (int member : parentsFirst) {
        const MeshPart& part = mesh.parts[member];
        origins[member] = part.parent == kNoPart ? part.position : part.position.Plus(origins[part.parent]);
    }
}

void CDeformation::MoveVerticesIntoFrame(CMesh& mesh) {
    float lowest = kBeyondAnyMesh, highest = -kBeyondAnyMesh;
    for (int member = 0; member < std::ssize(mesh.parts); ++member) {
        if (!IsSelected(member)) continue;
        for (CVector& vertex : mesh.VerticesOf(mesh.parts[member])) {
            vertex = frame.InverseTransform(vertex.Plus(origins[member]));
            lowest = std::min(lowest, vertex.z);
            highest = std::max(highest, vertex.z);
        }
    }
    if (!autoLength) return;
    zMin = lowest - kAutoLengthMargin;
    zMax = highest + kAutoLengthMargin;
}

void CDeformation::DeformMember(CMesh& mesh, int member) {
    const MeshPart& part = mesh.parts[member];
    CVector& origin = origins[member];
    if (IsSelected(part.parent)) {
        origin = frame.Transform(Deform(frame.InverseTransform(origin)));
    } else if (part.parent != kNoPart && !IsSelected(member)) {
        origin = origins[part.parent].Plus(part.position);
    }
    if (!IsSelected(member)) return;
    for (CVector& vertex : mesh.VerticesOf(part)) vertex = frame.Transform(Deform(vertex)).Minus(origin);
}

CVector CDeformation::Deform(CVector point) const {
    const float length = zMax - zMin;
    if (!(point.z >= zMin && point.z <= zMax && length > 0)) return point;

    const float place = (point.z - zMin) * (kLastSample / length);
    const int index = std::clamp(TruncateToInt(place), 0, kLastSample);
    const float between = place - float(index);
    const auto at = [&](const CDeformCurve::Table& table) {
        return table[index] + between * (table[index + 1] - table[index]);
    };
    const auto widening = [&](Curve side) { return 1 + at(curves[side].scaledTable) * curves[side].factor; };

    return {point.x * widening(point.x > 0 ? kLeft : kRight), point.y * widening(point.y > 0 ? kFront : kBack),
            at(stretchTable) * length + zMin};
}

}  // namespace kelidra
