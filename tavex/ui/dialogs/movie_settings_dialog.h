// Asks how a movie looks and which part of the animation it shows.
#pragma once

#include "classlib/dialog.h"

class CAnimController;
class CUniverse;

enum MovieOutput { kAviMovie = 1, kImageSequence };

struct MovieSize {
    int width = 0, height = 0;
};
// In the proportions of the view.
MovieSize SizeOfMovie(CUniverse& scene);
int RateOfMovie(const CAnimController& controller);     // frames a second
double StepOfMovie(const CAnimController& controller);  // frames of the animation from one of the movie to the next

class CMakeMovie : public CDialogDirector {
  public:
    void Init(CUniverse* scene, CDirectorOwner* supervisor);

    bool Validate() override;
    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;

  protected:
    void FinishValues(int32_t command) override;

  private:
    template <typename T>
    T* Item(int32_t item) const;
    void ShowTime(int32_t firstItem, int frame);
    int TimeIn(int32_t firstItem) const;
    int Rate() const;
    void ShowSize();
    void ShowLength();
    void ShowStyle();

    CUniverse* scene = nullptr;
    CAnimController* controller = nullptr;
    bool busy = true;
};
