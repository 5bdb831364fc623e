// Dialogs of the Animation menu: its length and size, and its keys. The user counts frames from 1.
#pragma once

#include "tavex/ui/support/view_dialog.h"

class CAnimController;
class TUIDoc;

// Name, picture size, rate and length; the length as a number of frames and as a time.
struct x_CAnimSetup {
    static constexpr ViewName kView = {"AnimSetup", 128};
    enum { kName = 6, kWidth = 10, kHeight = 12, kRate, kFrames, kHours, kMinutes = 17, kSeconds, kRest };
    struct Values {
        std::string name;
        int32_t width, height, rate, frames;
    };
    static constexpr ValueItem<Values> kValues[] = {{kName, &Values::name},
                                                    {kWidth, &Values::width},
                                                    {kHeight, &Values::height},
                                                    {kRate, &Values::rate},
                                                    {kFrames, &Values::frames}};
};
class CAnimSetup : public CViewDialog<x_CAnimSetup> {
  public:
    void Init(TUIDoc* document);

  protected:
    void DefaultValues(Values& values) override;
    void ValueChanged(const ItemValue& value, int32_t item) override;
    void StoreValues(const Values& values) override;

  private:
    void ShowTime(int32_t rate, int32_t frames);

    TUIDoc* document = nullptr;
};

// A frame, and a number of frames.
struct FrameLayout {
    enum { kNumber = 4 };
    struct Values {
        int32_t number;
    };
    static constexpr ValueItem<Values> kValues[] = {{kNumber, &Values::number}};
};
struct x_CGoToFrame : FrameLayout {
    static constexpr ViewName kView = {"GoToFrame", 72};
};
struct x_CTotalFrames : FrameLayout {
    static constexpr ViewName kView = {"TotalFrames", 64};
};
using CGoToFrame = CViewDialog<x_CGoToFrame>;
using CTotalFrames = CViewDialog<x_CTotalFrames>;

// Runs one of the two. False: the user cancelled.
template <typename Dialog>
bool AskForFrame(CDirectorOwner* supervisor, int32_t& number) {
    Dialog dialog;
    dialog.Init(supervisor);
    dialog.SetValues({number});
    const bool isAccepted = dialog.RunModal() != cmdCancel;
    number = dialog.GetValues().number;
    return isAccepted;
}

// The dialogs that change keys in a range of frames.
template <typename Layout>
class CKeysDialog : public CViewDialog<Layout> {
  public:
    void Init(CDirectorOwner* chief, CAnimController& controller) {
        time = &controller;
        CViewDialog<Layout>::Init(chief);
    }

  protected:
    CAnimController* time = nullptr;
};

// How the values between keys are found.
struct x_CInterpParms {
    static constexpr ViewName kView = {"InterpParms", 104};
    enum { kFirst = 9, kLast, kTension = 14 };
    struct Values {
        bool smoothFirst, smoothLast, wholeFigure, spline, linear, constant;
        int32_t first, last;
        float tension;
    };
    static constexpr ValueItem<Values> kValues[] = {
        {4, &Values::smoothFirst}, {5, &Values::smoothLast},   {kFirst, &Values::first},
        {kLast, &Values::last},    {12, &Values::wholeFigure}, {kTension, &Values::tension},
        {16, &Values::spline},     {17, &Values::linear},      {18, &Values::constant}};
};
class CInterpParms : public CKeysDialog<x_CInterpParms> {
  public:
    bool Validate() override;

  protected:
    void DefaultValues(Values& values) override;
    void StoreValues(const Values& values) override;
};

// The keys of one range of frames move to another.
struct x_CRetimeDlog {
    static constexpr ViewName kView = {"RetimeDlog", 216};
    enum { kFromFirst = 5, kFromLast, kToFirst, kToLast, kWhose = 13 };
    struct Values {
        int32_t fromFirst, fromLast, toFirst, toLast;
    };
    static constexpr ValueItem<Values> kValues[] = {{kFromFirst, &Values::fromFirst},
                                                    {kFromLast, &Values::fromLast},
                                                    {kToFirst, &Values::toFirst},
                                                    {kToLast, &Values::toLast}};
};
class CRetimeDlog : public CKeysDialog<x_CRetimeDlog> {
  public:
    bool Validate() override;

  protected:
    void DefaultValues(Values& values) override;
    void StoreValues(const Values& values) override;
};

// Fewer keys: those that the motion needs, or one every few frames.
struct x_CResampleKeysDlog {
    static constexpr ViewName kView = {"ResampleKeysDlog", 304};
    enum { kEvery = 8, kStep = 10, kFirst = 15, kLast = 17 };
    struct Values {
        bool ofActor, ofAll, keepsEvery;
        int32_t step, first, last;
    };
    static constexpr ValueItem<Values> kValues[] = {{3, &Values::ofActor},         {5, &Values::ofAll},
                                                    {kEvery, &Values::keepsEvery}, {kStep, &Values::step},
                                                    {kFirst, &Values::first},      {kLast, &Values::last}};
};
class CResampleKeysDlog : public CKeysDialog<x_CResampleKeysDlog> {
  public:
    bool Validate() override;

  protected:
    void DefaultValues(Values& values) override;
    void ValueChanged(const ItemValue& value, int32_t item) override;
    void StoreValues(const Values& values) override;
};
