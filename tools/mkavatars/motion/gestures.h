// The avatar's stand and its gestures, from a table of key poses.
#pragma once

#include "tools/mkavatars/kit/data_folder.h"
#include "tools/mkavatars/kit/model.h"
#include "tools/mkavatars/kit/table.h"

// `figure` is the table that has the joints, `body` what must stay above the ground.
void MakeGestures(const std::vector<Statement>& poses, const std::vector<Statement>& figure, const Model& body,
                  const DataFolder& data);

// The section of a save file that gives the avatar all of them.
std::string GestureListOf(const std::vector<Statement>& poses);
