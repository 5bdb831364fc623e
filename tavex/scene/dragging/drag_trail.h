// The way of a pointer that pulls at a part, and the poses that it led to.
#pragma once

#include <functional>
#include <vector>

#include "tavex/base/math_types.h"
#include "tavex/scene/dragging/turning_parts.h"

struct Stride {
    Vector3 place, missed;  // by the end, when that is much
    Pose pose;
};

// Its strides, without the loops.
class DragTrail {
  public:
    bool IsEmpty() const { return strides.empty(); }
    bool IsLong() const;  // each step of a drag looks through it
    const Stride& First() const { return strides.front(); }
    const Stride& Last() const { return strides.back(); }

    void Clear() { strides.clear(); }
    void Add(const Stride& stride) { strides.push_back(stride); }
    void Turn(const Pose& from, const Pose& to);  // what others have turned stays so
    // Something else is held, which is there in each pose.
    void FindPlaces(const std::function<Vector3(const Pose&)>& placeIn);
    void MoveToEnds();  // as if the pointer had always been where the end was
    bool GoBackTo(const Vector3& next, float stride);

  private:
    std::vector<Stride> strides;
};
