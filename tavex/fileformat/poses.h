// A pose as the library and the quick slots keep it. Its first block has joint angles, as the parts show them, for any
// figure; the second one the IK chains that are on.
#pragma once

class figure;
struct PoseFileOptions;

// The animation stays as it is, and so does what can be undone.
bool SavePose(figure& person, const char* name, const char* library, PoseFileOptions options);
void ApplyPose(figure& person, const char* name, const char* library, PoseFileOptions options);
