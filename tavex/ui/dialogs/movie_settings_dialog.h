// Asks how a movie looks and which part of the animation it shows.
#pragma once

#include "tavex/ui/support/view_dialog.h"

class CAnimController;
class CUniverse;

enum MovieOutput { kAviMovie = 1, kImageSequence };

struct MovieSize {
    int width = 0, height = 0;
};
std::string NameOfMovie(const CAnimController& controller);  // without the ending of a scene or a movie
// In the proportions of the view.
MovieSize SizeOfMovie(CUniverse& scene);
int RateOfMovie(const CAnimController& controller);     // frames a second
double StepOfMovie(const CAnimController& controller);  // frames of the animation from one of the movie to the next

struct x_CMakeMovie {
    static constexpr ViewName kView = {"MakeMovie", 136};
    enum { kSize = 3, kSizeText, kName, kAnimationRate = 7, kOwnRate, kRate };
    enum { kStart = 15, kEnd = 22 };  // each the first of four: hours, minutes, seconds, frames
    enum { kRateText = 31, kLengthText, kCountText, kOutput, kRenderSettings, kStyle, kSmooth, kSmoothText };
    struct Values {
        std::string name;
        int32_t size, output, style;  // items of pop-ups
        bool hasAnimationRate, hasOwnRate, smooth;
        int32_t rate;
    };
    static constexpr ValueItem<Values> kValues[] = {{kName, &Values::name},
                                                    {kSize, &Values::size},
                                                    {kOutput, &Values::output},
                                                    {kStyle, &Values::style},
                                                    {kAnimationRate, &Values::hasAnimationRate},
                                                    {kOwnRate, &Values::hasOwnRate},
                                                    {kSmooth, &Values::smooth},
                                                    {kRate, &Values::rate}};
};

class CMakeMovie : public CViewDialog<x_CMakeMovie> {
  public:
    void Init(CUniverse* scene, CDirectorOwner* supervisor);
    bool Validate() override { return CDialogDirector::Validate() && ValidateRange(); }

  protected:
    void DefaultValues(Values& values) override;
    void ValueChanged(const ItemValue& value, int32_t item) override;
    void StoreValues(const Values& values) override;
    void ButtonCommand(int32_t command) override;

  private:
    bool ValidateRange() const;
    void ShowTime(int32_t firstItem, int frame);
    int TimeIn(int32_t firstItem) const;
    int Rate() const;
    void ShowSize();
    void ShowLength();
    void ShowStyle();

    CUniverse* scene = nullptr;
    CAnimController* controller = nullptr;
};
