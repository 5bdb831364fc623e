// A file comes into the scene whole or not at all.
#pragma once

#include <functional>
#include <memory>
#include <string>

class CUniverse;

// Whatever comes into the scene from now on can be sent away again. Then the same is chosen as before.
class Newcomers {
  public:
    explicit Newcomers(CUniverse& scene);
    ~Newcomers();
    bool LackTheirShape() const;  // nobody could see them: their mesh could not be read, which the user was told
    void SendAway();

  private:
    struct Present;
    const std::unique_ptr<Present> before;
};

// False when memory has run out: whatever had come into the scene has left again, and the user was told.
bool ReadWhollyOrNot(CUniverse& scene, const std::string& path, const std::function<void()>& read);
