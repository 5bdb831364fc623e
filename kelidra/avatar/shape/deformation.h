// Reshapes members of a mesh: widens them to the sides, to the front and to the back, and stretches them, each by a
// curve along the z axis of a frame of its own.
#pragma once

#include <bitset>
#include <string>
#include <vector>

#include "kelidra/avatar/shape/deformation_curves.h"
#include "kelidra/engine/mesh/mesh.h"

namespace kelidra {

class CDeformation {
  public:
    static constexpr size_t kMostMembers = 256;
    enum Curve { kLeft, kRight, kFront, kBack, kStretch, kCurveCount };
    enum Symmetry { kLeftRight = 1, kFrontBack = 2 };

    CDeformation();
    virtual ~CDeformation() = default;

    // deformation_file.cpp
    bool Read(const std::string& filePath, const CMesh* mesh);
    bool Write(const std::string& filePath, const CMesh* mesh);

    void ResolveMembers(const CMesh* mesh);  // finds the members that the file names
    void SetWeight(float newWeight);
    void SetOrigin(const CVector& origin);  // counts only while the frame follows no member
    void SetSymmetry(int bits);
    int ReferenceMember() const { return referenceMember; }
    bool FollowsMember() const { return referenceOn && referenceMember >= 0; }
    const CMatrix& Frame() const { return frame; }

    bool UpdateCurves();      // true when the mesh has to be deformed anew
    void Apply(CMesh* mesh);  // a relative mesh

    std::string path, name = "unnamed";
    bool enabled = false;
    bool changed = false;  // since it was read or written
    bool needsUpdate = false;
    int slot = -1, slotPosition = 0;  // of the preset that holds it
    std::array<CDeformCurve, kCurveCount> curves;

  private:
    void ReadSettings(CDPFile& file);
    void ReadMemberNames(CDPFile& file);
    void WriteSettings(CDPFile& file, const CMesh* mesh) const;
    void WriteMemberNames(CDPFile& file, const CMesh& mesh) const;

    bool IsSelected(int member) const { return member >= 0 && size_t(member) < kMostMembers && selected[member]; }
    void CheckReference(const CMesh& mesh);
    void BuildStretchTable();
    void FindOrigins(const CMesh& mesh, const std::vector<int>& parentsFirst);
    void MoveVerticesIntoFrame(CMesh& mesh);
    void DeformMember(CMesh& mesh, int member);
    CVector Deform(CVector pointInFrame) const;

    std::string referenceName;
    std::vector<std::string> memberNames;
    std::bitset<kMostMembers> selected = std::bitset<kMostMembers>().set();
    bool referenceOn = true;  // the frame's origin is that of the reference member
    int referenceMember = 0;

    CVector angles{-1024, 2048, 0};  // 4096ths of a turn
    CMatrix frame;
    bool autoLength = true;  // the range is that of the selected vertices
    float zMin = -100, zMax = 100;
    float weight = 1;
    int symmetry = kLeftRight;

    // While it is applied.
    std::vector<CVector> origins;
    CDeformCurve::Table stretchTable{};
};

}  // namespace kelidra
