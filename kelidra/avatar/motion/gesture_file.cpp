// The gesture file: a section "Sequence" with the settings, "Member0", "Member1" ... with the keys of one part each,
// and perhaps "MICHUS" with curves for the weights of deformation presets.
#include <algorithm>
#include <charconv>

#include "kelidra/avatar/motion/animation_player.h"
#include "kelidra/engine/files/formatted.h"
#include "kelidra/engine/files/sectioned_file.h"
#include "kelidra/engine/mesh/import_3ds.h"
#include "platform/locale.h"

namespace kelidra {

using host::EqualIgnoringCase;

namespace {

constexpr size_t kMostCurves = 32, kMostPoints = 32;
constexpr float kLargestNumber = 1e6f;  // beyond it a file is damaged, and arithmetic on it would overflow

struct Sequence {
    int memberCount = 0;
    bool loop = false, rootMotion = false;
    float rate = CAnimPlayback::kDefaultRate;
};

std::string MemberSection(int number) {
    return "Member" + std::to_string(number);
}

bool AreSane(std::initializer_list<float> numbers) {
    return std::ranges::all_of(numbers, [](float number) { return std::abs(number) <= kLargestNumber; });
}

std::string ValueText(const CVector& v) {
    return Formatted("%.4f,%.4f,%.4f", v.x, v.y, v.z);
}
std::string ValueText(const CQuaternion& q) {
    return Formatted("%.4f,%.4f,%.4f,%.4f", q.x, q.y, q.z, q.w);
}

template <typename Value>
void WriteKeys(CDPFile& file, const char* heading, const std::vector<TimedKey<Value>>& keys) {
    if (keys.empty()) return;
    file.WriteLine(heading, static_cast<int32_t>(keys.size()));
    // A longer gesture that was fitted to the board has keys between the whole ones.
    for (const auto& key : keys) file.WriteLine(Formatted("  %g  ,", key.time) + ValueText(key.value));
}

Sequence ReadSequence(CDPFile& file, CAnimation& animation) {
    Sequence sequence;
    animation.end = CAnimPlayback::kAfterAllKeys;
    for (; !file.EndOfSection(); file.NextLine()) {
        const std::string key = file.ReadString();
        if (EqualIgnoringCase(key, "Length")) animation.length = file.ReadFloat();
        if (EqualIgnoringCase(key, "Start")) animation.start = file.ReadFloat();
        if (EqualIgnoringCase(key, "End")) animation.end = file.ReadFloat();
        if (EqualIgnoringCase(key, "NbMembers")) sequence.memberCount = file.ReadInt();
        if (EqualIgnoringCase(key, "Loop")) sequence.loop = true;
        if (EqualIgnoringCase(key, "moveEnabled")) sequence.rootMotion = true;
        if (EqualIgnoringCase(key, "speed")) sequence.rate = file.ReadFloat();
        if (EqualIgnoringCase(key, "Name")) {
            // It becomes part of a path.
            if (const std::string name = file.ReadString(); !name.empty() && name.find_first_of("\\/:") == name.npos)
                animation.name = name;
        }
    }
    animation.end = std::min(animation.end, animation.length);
    return sequence;
}

// The file stands on the heading of a block and is left on its last line.
bool ReadKeys(CDPFile& file, auto setKey) {
    for (int left = file.ReadInt(); left > 0; --left) {
        file.NextLine();
        if (file.EndOfSection()) return false;
        const float time = file.ReadFloat();
        const CQuaternion value{file.ReadFloat(), file.ReadFloat(), file.ReadFloat(), file.ReadFloat()};
        if (!AreSane({time, value.x, value.y, value.z, value.w})) return false;
        setKey(value, time);
    }
    return true;
}

bool ReadTrack(CDPFile& file, CAnimTrack& track) {
    bool whole = true;
    for (file.NextLine(); whole && !file.EndOfSection(); file.NextLine()) {
        const std::string heading = file.ReadString();
        if (EqualIgnoringCase(heading, "Quaternions"))
            whole = ReadKeys(file, [&](CQuaternion q, float time) { track.SetRotationKey(Normalized(q), time); });
        if (EqualIgnoringCase(heading, "Positions"))
            whole = ReadKeys(file, [&](CQuaternion v, float time) { track.SetPositionKey({v.x, v.y, v.z}, time); });
        if (EqualIgnoringCase(heading, "Scales"))
            whole = ReadKeys(file, [&](CQuaternion v, float time) { track.SetScaleKey({v.x, v.y, v.z}, time); });
    }
    return whole;
}

}  // namespace

bool CAnimPlayback::WriteGestureFile(const std::string& path, bool rename) {
    if (!object || !animation) return false;
    const std::string name = rename ? GetFileName(RemoveExtension(path)) : animation->name;
    if (!GestureFile(path, name).Write()) return false;
    animation->name = name;
    return true;
}

CDPFile CAnimPlayback::GestureFile(const std::string& path, const std::string& name) const {
    CDPFile file;
    file.Create(ChangeExtension(path, "GsQ"), "VARNEL", "1.0a", "Gesture");
    file.AddSection("Sequence");
    file.WriteLine(" Name   ", Quoted(name));
    file.WriteLine(" Length ", end);
    file.WriteLine(" NbMembers ", static_cast<int32_t>(std::ranges::count_if(
                                      animation->tracks, [&](auto& track) { return NodeOf(track); })));
    if (loop) file.WriteLine(" Loop ");
    if (rootMotion) file.WriteLine(" MoveEnabled ");
    file.WriteLine(" Speed ", rate);
    file.NextLine();

    int number = 0;
    for (const CAnimTrack& track : animation->tracks) {
        const CTransformNode* node = NodeOf(track);
        if (!node) continue;
        file.AddSection(MemberSection(number++));
        file.WriteLine(" Name ", node->Part().name);
        WriteKeys(file, " Quaternions ", track.rotations);
        WriteKeys(file, " Positions ", track.positions);
        WriteKeys(file, " Scales ", track.scales);
        file.NextLine();
    }
    return file;
}

AnimationPtr CAnimPlayback::ReadGestureFile(const std::string& anyPath) {
    const std::string path = ChangeExtension(anyPath, "GsQ");
    CDPFile file;
    if (!object || !file.Read(path) || !file.FindSection("Sequence")) return nullptr;

    auto read = std::make_shared<CAnimation>();
    read->name = RemoveExtension(GetFileName(path));
    const Sequence sequence = ReadSequence(file, *read);
    if (sequence.rate < 0 || !AreSane({read->length, read->start, read->end, sequence.rate})) return nullptr;

    for (int number = 0; number < sequence.memberCount && number < std::ssize(object->nodes); ++number) {
        if (!file.FindSection(MemberSection(number)) || !EqualIgnoringCase(file.ReadString(), "name")) continue;
        const CTransformNode* node = object->FindNode(file.ReadString());
        if (node && !ReadTrack(file, read->FindOrAddTrack(node->index))) return nullptr;
    }
    ReadMichus(file, *read);

    Bind(read);
    loop = sequence.loop;
    rootMotion = sequence.rootMotion;
    rate = sequence.rate;
    current = 0;
    if (sequence.memberCount <= 0) animation = nullptr;
    return read;
}

void CAnimPlayback::ReadMichus(CDPFile& file, CAnimation& into) {
    std::vector<CMichuCurve> curves;
    for (file.FindSection("MICHUS"); !file.EndOfSection(); file.NextLine()) {
        const std::string first = file.ReadString();
        if (first.empty() || first[0] < '0' || first[0] > '9') {
            curves.push_back({first, file.ReadString()});
        } else if (!curves.empty() && curves.back().points.size() < kMostPoints) {
            TimedKey<float> point{.value = file.ReadFloat()};
            std::from_chars(first.data(), first.data() + first.size(), point.time);
            if (AreSane({point.time, point.value})) curves.back().points.push_back(point);
        }
    }
    std::erase_if(curves, [](const CMichuCurve& curve) { return curve.points.empty(); });
    curves.resize(std::min(curves.size(), kMostCurves));
    into.michuCurves = std::move(curves);
}

AnimationPtr CAnimPlayback::Import3DS(const std::string& path) {
    if (!object) return nullptr;
    const AnimationPtr imported = ImportAnimation3DS(ChangeExtension(path, "3DS"), object->mesh.get());
    if (imported) Bind(imported);
    return imported;
}

}  // namespace kelidra
