// Motion of a skeleton as BVH text: its joints, then a line of values for each frame. Figures take it over through
// FigureMotion, and their own motion is written in the same form.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "tavex/scene/figure/figure.h"

class BvhMotion : public FigureMotion {
  public:
    // Texts of kMessageTexts that tell what is wrong.
    enum Problem : int16_t { kFine = 0, kChannelList = 46, kEndSite = 47, kNoFrames = 48, kMissingValues = 49 };

    // With swapped axes the figure of the file looks along x, its arms lie along z. A damaged file is read as far
    // as it goes; the answer is its first problem.
    Problem Read(std::string_view text, bool swapAxes);

    int FrameCount() const override { return int(frames.size()); }
    float LowestY() const override { return lowest; }
    float HighestY() const override { return highest; }
    void MapToFigure(figure* target) override;
    const std::vector<JointPose>& PoseAt(int frame) override;

    // After MapToFigure: joints for which the figure has no part. Their turns go to the joints below them.
    std::vector<std::string> UnknownJoints() const;

  private:
    struct Channel {
        int axis = -1;  // none: its values are passed over
        bool turns = false;
    };
    struct BvhJoint {
        std::string name;
        int parent = -1;
        Vector3 offset, end;  // against the parent, and where the joint's own bone ends
        std::vector<Channel> channels;
        size_t firstValue = 0;  // in a frame
        actor* part = nullptr;
        bool isKnown = false;                 // also without a part, when an earlier joint has taken that
        Matrix4 alignment, inverseAlignment;  // from the bone of the figure to that of the file
        Matrix4 local;                        // of the frame at work
        Vector3 place;                        // likewise, without its parents
    };
    class Parser;

    Vector3 InFigure(const Vector3& place) const { return swapAxes ? Vector3{-place.z, place.y, place.x} : place; }
    void MeasureHeight();
    void ComputePose(std::span<const float> values);  // of one frame
    void FoldUnmappedParents();
    void Align(BvhJoint& joint, const BvhJoint* child);
    Matrix4 LocalMatrix(const BvhJoint& joint, std::span<const float> frame) const;

    std::vector<BvhJoint> joints;            // parents before children
    std::vector<std::vector<float>> frames;  // values that are missing at the end of one are 0
    size_t valuesInFrame = 0;
    float lowest = 0, highest = 0;
    bool swapAxes = false;
    std::vector<JointPose> poses;
};

// The motion of a figure over the whole animation. The animation returns to where it stood.
std::string WriteBvh(figure& body);
