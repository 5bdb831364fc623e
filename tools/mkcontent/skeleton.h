// The joints of a figure as numbers: where its parts go when they are turned.
#pragma once

#include <map>
#include <string>

#include "tools/mkcontent/body_table.h"

// Degrees about x, y and z by part, with names of both sides (lShldr).
using Pose = std::map<std::string, Vec>;

class Skeleton {
  public:
    explicit Skeleton(const BodyTable& body) : body(body) {}

    // Parts with their side, parents first.
    std::vector<std::string> Parts() const;
    std::vector<std::string> PosedParts() const;  // a pose leaves the eyes where they look
    const JointRow& Joint(const std::string& part) const;
    std::string ParentOf(const std::string& part) const;

    // Where a place on a part lies in the pose; in centimetres.
    Vec Placed(Vec point, std::string part, const Pose& pose) const;
    double LowestPoint(const Pose& pose) const;

  private:
    const BodyTable& body;
};
