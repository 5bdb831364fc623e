// Whether two pictures show the same thing, for tests and scripts. Each answer is empty, or says what differs.
#pragma once

#include "platform/ui.h"

namespace host {

HostPicture PartOfPicture(const HostPicture& picture, const RECT& part);  // black beyond its edges

// A few pixels may differ a little.
std::string DifferenceOfPictures(const HostPicture& is, const HostPicture& wanted);

// A stored picture is half as wide and high as what it stands for, or a shot of the same size. With UPDATE_PICTURES set
// in the environment it is written anew: look at it before it goes into the repository.
std::string DifferenceFromStoredPicture(const HostPicture& is, const std::string& hostPath);

}  // namespace host
