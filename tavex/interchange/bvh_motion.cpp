#include "tavex/interchange/bvh_motion.h"

#include <charconv>
#include <cmath>

#include "platform/host_names.h"
#include "platform/trimmed.h"
#include "tavex/base/rotation_angles.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/services.h"
#include "tavex/scene/universe/universe.h"

namespace {

// ---- What others call the parts of a body ----

struct PartNames {
    std::string_view part;
    std::vector<std::string_view> joints;
};
const PartNames kPartNames[] = {
    {"hip", {"Hips", "pelvis", "Hip", "root"}},
    {"lThigh", {"LeftHip", "Left_Thigh", "LeftUpLeg", "left_hip", "left hip", "lfemur"}},
    {"lShin", {"LeftKnee", "Left_Shin", "LeftLowLeg", "left_knee", "left knee", "ltibia"}},
    {"lFoot", {"LeftAnkle", "LeftFoot", "Left_Foot", "left_ankle", "left ankle", "lfoot"}},
    {"lToe", {"ltoes", "left_toes", "left toes"}},
    {"rThigh", {"RightHip", "RightUpLeg", "Right_Thigh", "right_hip", "right hip", "rfemur"}},
    {"rShin", {"RightKnee", "Right_Shin", "RightLowLeg", "right_knee", "right knee", "rtibia"}},
    {"rFoot", {"RightAnkle", "Right_Foot", "RightFoot", "right_ankle", "right ankle", "rfoot"}},
    {"rToe", {"rtoes", "right_toes", "right toes"}},
    {"chest", {"Chest", "thorax_12", "thorax 12", "thorax"}},
    {"abdomen", {"Abdomen", "lumbar_5", "lumbar 5", "upperback"}},
    {"lCollar", {"LeftCollar", "Left_Collar", "left_sternum", "lcollar", "left sternum", "lshoulderjoint"}},
    {"lShldr", {"LeftShoulder", "left_shoulder", "Left_Shoulder", "left shoulder", "lhumerus", "LeftUpArm"}},
    {"lForeArm", {"LeftElbow", "Left_Forearm", "left_elbow", "left elbow", "lradius", "lwrist", "LeftLowArm"}},
    {"lHand", {"LeftWrist", "Left_Hand", "left_wrist", "left wrist", "lhand", "LeftHand"}},
    {"rCollar", {"RightCollar", "Right_Collar", "right_sternum", "rcollar", "right sternum", "rshoulderjoint"}},
    {"rShldr", {"RightShoulder", "Right_Shoulder", "right_shoulder", "right shoulder", "rhumerus", "RightUpArm"}},
    {"rForeArm", {"RightElbow", "Right_Forearm", "right_elbow", "right elbow", "rradius", "rwrist", "RightLowArm"}},
    {"rHand", {"RightWrist", "Right_Hand", "right_wrist", "right wrist", "rhand", "RightHand"}},
    {"neck", {"Neck", "cervical_6", "cervical 6", "neck"}},
    {"head", {"Head", "atlantal", "head"}},
    {"lThumb1", {"lThumb"}},
    {"rThumb1", {"rThumb"}},
};
// Skeletons with a chest on each side name all three alike.
constexpr std::string_view kChests[] = {"chest", "lCollar", "rCollar"};

std::string_view PartOfJoint(std::string_view joint, size_t* chests) {
    for (const PartNames& names : kPartNames) {
        if (std::ranges::find(names.joints, joint) == names.joints.end()) continue;
        if (names.part != kChests[0]) return names.part;
        return *chests < std::size(kChests) ? kChests[(*chests)++] : std::string_view();
    }
    return joint;
}

// Their bones lie differently in every skeleton, while their axes agree. So do those of collars that are called chests.
bool KeepsItsAxes(std::string_view joint, const actor& part) {
    constexpr const char* kParts[] = {"head", "hip", "lFoot", "rFoot", "chest"};
    size_t chests = 0;
    return PartOfJoint(joint, &chests) == kChests[0] ||
           std::ranges::any_of(kParts, [&](const char* name) { return part.HasBaseName(name); });
}

// ---- Text ----

constexpr std::string_view kBlanks = " \t\r";

std::string_view TakeWord(std::string_view& text, std::string_view blanks) {
    const size_t first = text.find_first_not_of(blanks);
    if (first == text.npos) return text = {}, text;
    const size_t end = std::min(text.find_first_of(blanks, first), text.size());
    const std::string_view word = text.substr(first, end - first);
    text.remove_prefix(end);
    return word;
}

std::string_view TakeLine(std::string_view& text) {
    return host::Trimmed(host::TakeLine(text));
}

template <typename Number>
bool ToNumber(std::string_view word, Number* number) {
    if (word.starts_with('+')) word.remove_prefix(1);
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), *number);
    return error == std::errc() && end == word.data() + word.size() && std::isfinite(double(*number));
}

}  // namespace

// ---- Reading -------------------------------------------------------------------------------------------------------

class BvhMotion::Parser {
  public:
    Parser(BvhMotion& motion, std::string_view text) : motion(motion), joints(motion.joints), text(text) {}

    Problem Skeleton() {
        for (std::string_view word = Word(); !word.empty(); word = Word()) {
            if (word == "ROOT" || word == "JOINT")
                StartJoint();
            else if (word == "OFFSET")
                Offset();
            else if (word == "CHANNELS")
                Channels();
            else if (word == "End")
                EndSite();
            else if (word == "}" && current >= 0)
                current = joints[current].parent;
            else if (word == "Frames:" && !joints.empty())
                return Frames(), problem;
        }
        Note(kNoFrames);
        return problem;
    }

  private:
    void Note(Problem found) {
        if (!problem) problem = found;
    }
    std::string_view Word() { return TakeWord(text, " \t\r\n"); }

    float Value(std::string_view word) {
        float value = 0;
        if (ToNumber(word, &value)) return Bounded(value, kLargestValue);
        Note(kMissingValues);
        return 0;
    }

    Vector3 Place(std::string_view line) {
        Vector3 place;
        for (int axis = 0; axis < 3; ++axis) place[axis] = Value(TakeWord(line, kBlanks));
        return motion.InFigure(place);
    }

    // Names may have blanks in them.
    void StartJoint() {
        const std::string_view line = TakeLine(text);
        joints.push_back(
            {.name = host::NameFromFile(host::Trimmed(line.substr(0, line.find('{')))), .parent = current});
        current = int(joints.size()) - 1;
    }

    void Offset() {
        if (current < 0) return Note(kMissingValues);
        BvhJoint& joint = joints[current];
        joint.offset = Place(TakeLine(text));
        if (joint.parent >= 0) joints[joint.parent].end = joint.offset;
    }

    void Channels() {
        static constexpr std::string_view kNames[] = {"Xposition", "Yposition", "Zposition",
                                                      "Xrotation", "Yrotation", "Zrotation"};
        std::string_view line = TakeLine(text);
        int count = 0;
        if (current < 0 || !ToNumber(TakeWord(line, kBlanks), &count) || count < 0) return Note(kChannelList);
        BvhJoint& joint = joints[current];
        joint.firstValue = motion.valuesInFrame;
        for (int i = 0; i < count; ++i, ++motion.valuesInFrame) {
            const std::string_view name = TakeWord(line, kBlanks);
            if (name.empty()) return Note(kChannelList);
            const int known = int(std::ranges::find(kNames, name) - std::begin(kNames));
            const int axis = known == int(std::size(kNames)) ? -1 : known % 3;
            joint.channels.push_back({axis, known >= 3});
        }
    }

    void EndSite() {
        const size_t end = std::min(text.find('}'), text.size());
        const std::string_view site = text.substr(0, end);
        text.remove_prefix(std::min(end + 1, text.size()));
        constexpr std::string_view kKeyword = "OFFSET";
        const size_t offset = site.find(kKeyword);
        if (current < 0 || offset == site.npos) return Note(kEndSite);
        std::string_view numbers = site.substr(offset + kKeyword.size());
        joints[current].end = Place(TakeLine(numbers));
    }

    void Frames() {
        int count = 0;
        if (!ToNumber(TakeLine(text), &count) || count <= 0) return Note(kNoFrames);
        TakeLine(text);  // how long a frame lasts: each becomes one of the animation
        while (motion.FrameCount() < count) {
            if (text.empty() || motion.FrameCount() == kLongestAnimation) return Note(kNoFrames);
            std::string_view line = TakeLine(text);
            if (line.empty()) continue;
            std::vector<float>& values = motion.frames.emplace_back();
            while (values.size() < motion.valuesInFrame && !line.empty())
                values.push_back(Value(TakeWord(line, kBlanks)));
            if (values.size() < motion.valuesInFrame) Note(kMissingValues);
        }
    }

    BvhMotion& motion;
    std::vector<BvhJoint>& joints;
    std::string_view text;
    int current = -1;
    Problem problem = kFine;
};

BvhMotion::Problem BvhMotion::Read(std::string_view text, bool swap) {
    *this = {};
    swapAxes = swap;
    const Problem problem = Parser(*this, text).Skeleton();
    MeasureHeight();
    return problem;
}

void BvhMotion::MeasureHeight() {
    lowest = std::numeric_limits<float>::max(), highest = std::numeric_limits<float>::lowest();
    std::vector<float> heights;
    for (const BvhJoint& joint : joints) {
        heights.push_back(joint.parent >= 0 ? heights[joint.parent] + joint.offset.y : 0);  // from the root joint
        lowest = std::min(lowest, heights.back() + joint.end.y);
        highest = std::max(highest, heights.back() + joint.end.y);
    }
}

// ---- For a figure --------------------------------------------------------------------------------------------------

void BvhMotion::MapToFigure(figure* target) {
    size_t chests = 0;
    std::vector<const actor*> taken;
    for (BvhJoint& joint : joints) {
        const std::string_view name = PartOfJoint(joint.name, &chests);
        joint.part = name.empty() ? nullptr : target->PartNamed(name.substr(0, name.find(':')));
        joint.isKnown = joint.part;
        // A wrist that only twists must not take the forearm from the elbow.
        if (std::ranges::find(taken, joint.part) != taken.end()) joint.part = nullptr;
        if (joint.part) taken.push_back(joint.part);
    }
    std::vector<const BvhJoint*> children(joints.size());
    for (const BvhJoint& joint : joints)
        if (joint.part && joint.parent >= 0) children[joint.parent] = &joint;
    for (size_t i = 0; i < joints.size(); ++i) Align(joints[i], children[i]);
}

// Arms that hang down in the file and are stretched out in the figure get the turn between the two.
void BvhMotion::Align(BvhJoint& joint, const BvhJoint* child) {
    joint.alignment = joint.inverseAlignment = {};
    if (!joint.part || KeepsItsAxes(joint.name, *joint.part)) return;
    // A part may end beside the joint of the next one, which is where a recorded bone ends.
    const Vector3 bone = (child ? child->part->origin : joint.part->endPoint) - joint.part->origin;
    const Vector3 recorded = child ? child->offset : joint.end;
    const float cosine = Dot(Normalized(bone), Normalized(recorded));
    if (cosine < -0.9f || cosine > 0.999f) return;
    MatrixRotationBetween(bone, recorded, joint.alignment);
    MatrixInvert(joint.alignment, joint.inverseAlignment);
}

std::vector<std::string> BvhMotion::UnknownJoints() const {
    std::vector<std::string> unknown;
    for (const BvhJoint& joint : joints)
        if (!joint.isKnown) unknown.push_back(joint.name);
    return unknown;
}

// The last channel turns first.
Matrix4 BvhMotion::LocalMatrix(const BvhJoint& joint, std::span<const float> frame) const {
    size_t next = joint.firstValue;
    Matrix4 turn;
    Vector3 move;
    for (const Channel& channel : joint.channels) {
        const float given = next < frame.size() ? frame[next++] : 0;
        if (channel.axis < 0) continue;
        const int axis = swapAxes ? 2 - channel.axis : channel.axis;
        const float amount = swapAxes && axis == 0 ? -given : given;
        if (channel.turns) {
            Matrix4 about;
            MatrixRotation(axis, DegreesToRadians(amount), about);
            turn = AffineProduct(about, turn);
        } else {
            move[axis] = amount;
        }
    }
    MatrixTranslateBy(turn, move.x, move.y, move.z, turn);
    return turn;
}

const std::vector<FigureMotion::JointPose>& BvhMotion::PoseAt(int frame) {
    poses.clear();
    if (!frames.empty()) ComputePose(frames[size_t(std::clamp(frame, 0, FrameCount() - 1))]);
    return poses;
}

// They go on turning what hangs below them.
void BvhMotion::FoldUnmappedParents() {
    for (BvhJoint& joint : joints) {
        const BvhJoint* above = joint.parent >= 0 ? &joints[joint.parent] : nullptr;
        if (above && !above->part) joint.local = AffineProduct(joint.local, above->local);  // which has its parents'
    }
}

void BvhMotion::ComputePose(std::span<const float> values) {
    for (BvhJoint& joint : joints) {
        joint.local = LocalMatrix(joint, values);
        joint.place = joint.local.Translation();
    }
    FoldUnmappedParents();
    for (const BvhJoint& joint : joints) {
        if (!joint.part) continue;
        int above = joint.parent;
        while (above >= 0 && !joints[above].part) above = joints[above].parent;
        Matrix4 turn = AffineProduct(joint.alignment, joint.local);
        if (above >= 0) turn = AffineProduct(turn, joints[above].inverseAlignment);
        for (int axis = 0; axis < 3; ++axis) turn[12 + axis] = joint.place[axis];
        poses.push_back({joint.part, turn});
    }
}

// ---- Writing -------------------------------------------------------------------------------------------------------

namespace {

constexpr float kWrittenHeight = 72;  // inches, from the lowest to the highest end of a bone

class BvhWriter {
  public:
    explicit BvhWriter(const figure& body) : body(body) {
        for (const actor* part : Below(*body.root)) AccumulateHeightRange(*part);
        scale = highest > lowest ? kWrittenHeight / (highest - lowest) : 1;
    }

    void Hierarchy() {
        out += "HIERARCHY\n";
        for (actor* part : Below(*body.root)) WriteBvhJoint(*part, 0);
    }
    void Frame() {
        for (actor* part : Below(*body.root)) WriteBvhFrameValues(*part, 0);
        out += '\n';
    }
    template <typename... Values>
    void Add(const char* format, Values... values) {
        char text[512];
        out.append(text, size_t(std::snprintf(text, sizeof text, format, values...)));
    }

    std::string out;

  private:
    // Props and cameras that hang on a part are no joints.
    std::vector<actor*> Below(const actor& part) const {
        std::vector<actor*> parts;
        for (actor* child : part.children)
            if (child->typeCode == kBodyPartType && child->figure == &body) parts.push_back(child);
        return parts;
    }

    // Of the bones that the file has: who reads it puts the lowest one on the ground. A foot may end below its toes.
    void AccumulateHeightRange(const actor& part) {
        const std::vector<actor*> children = Below(part);
        const float end = children.empty() ? part.endPoint.y : children.back()->origin.y;
        lowest = std::min(lowest, end);
        highest = std::max(highest, end);
        for (const actor* child : children) AccumulateHeightRange(*child);
    }

    void WriteBvhJoint(actor& part, int depth) {
        const std::string indent(size_t(depth), '\t');
        const std::string name = host::HostSpelling(part.internalName.substr(0, part.internalName.find(':')));
        out += indent + (depth ? "JOINT " : "ROOT ") + name + "\n" + indent + "{\n" + indent;
        const Vector3 offset = (part.origin - part.parent->origin) * scale;
        if (depth)
            Add("\tOFFSET\t%f %f %f\n", offset.x, offset.y, offset.z);
        else
            out += "\tOFFSET\t0.00  0.00  0.00 \n";
        out += indent + (depth ? "\tCHANNELS 3" : "\tCHANNELS 6 Xposition Yposition Zposition");
        const AxisOrder order = part.RotationOrder().order;
        for (int place = 2; place >= 0; --place) Add(" %crotation", 'X' + order[place]);
        out += '\n';
        for (actor* child : Below(part)) WriteBvhJoint(*child, depth + 1);
        if (Below(part).empty()) {
            const Vector3 end = (part.endPoint - part.origin) * scale;
            out += indent + "\tEnd Site\n" + indent + "\t{\n" + indent;
            Add("\t\tOFFSET %f %f %f\n", end.x, end.y, end.z);
            out += indent + "\t}\n";
        }
        out += indent + "}\n";
    }

    void WriteBvhFrameValues(actor& part, int depth) {
        const RotationChannels rotations = part.RotationOrder();
        Vector3 angles;
        for (int axis = 0; axis < 3; ++axis)
            if (CChannel* channel = rotations.channels[axis]) angles[axis] = channel->GetValue();
        if (part.HasFlag(kActorOriented)) {
            Matrix4 turn;
            const Vector3 radians = angles * float(DegreesToRadians(1.0));
            MatrixFromAngles(radians.x, radians.y, radians.z, rotations.order, turn);
            turn = AffineProduct(AffineProduct(part.orientationMatrix, turn), part.inverseOrientationMatrix);
            MatrixToAngles(turn, angles, rotations.order, angles);
        }
        if (depth == 0) {
            Vector3 place = part.origin - Vector3{0, lowest, 0};
            for (int axis = 0; axis < 3; ++axis)
                if (CChannel* channel = part.FindChannelById(kTranslateXId + axis)) place[axis] += channel->GetValue();
            Add("%f %f %f ", place.x * scale, place.y * scale, place.z * scale);
        }
        for (int place = 2; place >= 0; --place) Add("%f ", angles[rotations.order[place]]);
        for (actor* child : Below(part)) WriteBvhFrameValues(*child, depth + 1);
    }

    const figure& body;
    float lowest = std::numeric_limits<float>::max(), highest = std::numeric_limits<float>::lowest(), scale = 1;
};

}  // namespace

std::string WriteBvh(figure& body) {
    CAnimController& time = *body.scene->animController;
    BvhWriter writer(body);
    writer.Hierarchy();
    writer.Add("MOTION\nFrames:     %d\n", time.FrameCount());
    writer.Add("Frame Time: %f\n", 1.0 / (time.framesPerSecond > 0 ? time.framesPerSecond : 30));
    const float before = time.CurrentFrame();
    for (int frame = 0; frame < time.FrameCount() && GoesOn(frame, time.FrameCount()); ++frame) {
        time.SetCurrentFrame(float(frame), false, false);
        writer.Frame();
    }
    time.SetCurrentFrame(before, false, false);
    return std::move(writer.out);
}
