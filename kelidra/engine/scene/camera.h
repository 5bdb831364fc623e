// A node that looks along its z axis. Its `local` matrix leads from camera space to the world; objects that have it as
// their parent stay in front of it.
#pragma once

#include "kelidra/engine/scene/scene_object.h"

namespace kelidra {

class CCamera : public CTransformNode {
  public:
    int halfFieldOfView = 512;  // horizontal, in 4096ths of a turn
    CVector target{0, 0, 0};

    // `angles` x, y, z are the first (pitch), second (yaw) and third (roll) angle.
    void SetAngles(float first, float second, float third);
    void AddAngles(float first, float second, float third);
    void BuildMatrix();  // `local`, from angles and position
    void LookAtTarget();

    void SetFocalLength(float millimetres);
    float GetFocalLength() const;
    void SetFieldOfView(float degrees);  // the whole field

    // From the world to camera space, with its axes scaled.
    void BuildViewMatrix(CMatrix& out, float scaleX, float scaleY, float scaleZ);
};

}  // namespace kelidra
