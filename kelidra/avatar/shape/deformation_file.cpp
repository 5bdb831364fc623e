// A deformation as a file (.dfm): its frame, the names of its members, its curves.
#include "kelidra/avatar/shape/deformation.h"
#include "kelidra/engine/files/keyed_section.h"
#include "platform/locale.h"

namespace kelidra {
namespace {

constexpr float kDegreesPerUnit = 360.0f / kEngineTurn;
constexpr int kNamesOnFirstLine = 4, kNamesPerLine = 5;

constexpr const char* kCurveSections[CDeformation::kCurveCount] = {"LeftCurve", "RightCurve", "FrontCurve", "BackCurve",
                                                                   "StretchCurve"};

}  // namespace

bool CDeformation::Read(const std::string& filePath, const CMesh* mesh) {
    CDPFile file;
    if (!file.Read(filePath)) return false;
    path = filePath;
    name = GetFileName(path);
    referenceMember = 0;
    referenceOn = false;
    referenceName.clear();
    ReadSettings(file);

    selected.reset();
    memberNames.clear();
    if (mesh) ReadMemberNames(file);
    ResolveMembers(mesh);

    for (CDeformCurve& curve : curves) curve.Link(nullptr);  // which of them are twins is for the file to say
    for (int curve = 0; curve < kCurveCount; ++curve) curves[curve].ReadSection(file, kCurveSections[curve]);
    SetSymmetry(symmetry);

    enabled = true;
    UpdateCurves();
    changed = false;
    needsUpdate = true;
    return true;
}

void CDeformation::ReadSettings(CDPFile& file) {
    if (!file.FindSection("Settings")) return;
    autoLength = false;
    symmetry = 0;

    const auto readReference = [&] {
        referenceName = file.ReadString();
        referenceOn = !host::EqualIgnoringCase(file.ReadString(), "OFF");
    };
    const auto readOrigin = [&] {
        CVector origin;
        file.ReadVector(origin);
        frame.SetTranslation(origin);
    };
    const auto readAngles = [&] {
        file.ReadVector(angles);
        if (host::EqualIgnoringCase(file.ReadString(), "deg")) angles.Scale(kUnitsPerDegree);
    };
    const auto readLength = [&] {
        zMin = file.ReadFloat();
        zMax = file.ReadFloat();
    };
    ReadKeyedSection(file, "Settings",
                     {{"ref", readReference},
                      {"pos", readOrigin},
                      {"rot", readAngles},
                      {"AutoLg", [&] { autoLength = true; }},
                      {"Length", readLength},
                      {"LeftRight", [&] { symmetry |= kLeftRight; }},
                      {"FrontBack", [&] { symmetry |= kFrontBack; }}});
}

void CDeformation::ReadMemberNames(CDPFile& file) {
    for (file.FindSection("Members"); !file.EndOfSection(); file.NextLine()) {
        while (!file.EndOfLine() && memberNames.size() < kMostMembers) {
            std::string memberName = file.ReadString();
            if (!memberName.empty()) memberNames.push_back(std::move(memberName));
        }
    }
}

bool CDeformation::Write(const std::string& filePath, const CMesh* mesh) {
    CDPFile file;
    file.Create(filePath, "DEFORMATION", "1.0a", "Varnel");
    WriteSettings(file, mesh);
    if (mesh) WriteMemberNames(file, *mesh);
    for (int curve = 0; curve < kCurveCount; ++curve) {
        const bool isTwin = (curve == kRight || curve == kBack) && curves[curve].IsLinked();
        if (!isTwin) curves[curve].WriteSection(file, kCurveSections[curve]);
    }
    if (!file.Write()) return false;

    path = filePath;
    name = GetFileName(path);
    changed = false;
    return true;
}

void CDeformation::WriteSettings(CDPFile& file, const CMesh* mesh) const {
    file.AddSection("Settings");
    if (mesh && referenceMember >= 0 && referenceMember < std::ssize(mesh->parts)) {
        file.WriteLine("   ref ", mesh->parts[referenceMember].name);
        if (!referenceOn) file.WriteString("OFF");
    }
    const CVector origin = frame.Translation(), degrees = angles.Scaled(kDegreesPerUnit);
    file.WriteLine("   pos ", origin.x, origin.y, origin.z);
    file.WriteLine("   rot ", degrees.x, degrees.y, degrees.z, " deg");
    autoLength ? file.WriteLine("   AutoLg") : file.WriteLine("   Length", zMin, zMax);
    if (symmetry & kLeftRight) file.WriteLine("LeftRight");
    if (symmetry & kFrontBack) file.WriteLine("FrontBack");
}

void CDeformation::WriteMemberNames(CDPFile& file, const CMesh& mesh) const {
    file.AddSection("Members");
    file.NextLine();
    int roomOnLine = kNamesOnFirstLine;
    for (int member = 0; member < std::ssize(mesh.parts); ++member) {
        if (!IsSelected(member)) continue;
        if (roomOnLine == 0) {
            file.NextLine();
            roomOnLine = kNamesPerLine;
        }
        file.WriteString(mesh.parts[member].name);
        --roomOnLine;
    }
}

}  // namespace kelidra
