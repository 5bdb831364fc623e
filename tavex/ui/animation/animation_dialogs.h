// Dialogs of the Animation menu: its length and size, and its keys.
#pragma once

#include "classlib/dialog.h"

class CAnimController;
class TUIDoc;

// Name, picture size, rate and length; the length as a number of frames and as a time.
class CAnimSetup : public CDialogDirector {
  public:
    void Init(TUIDoc* document);
    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;

  protected:
    void FinishValues(int32_t command) override;

  private:
    void ShowTime();
    void TakeTime();

    TUIDoc* document = nullptr;
    int32_t shownHeight = 0;  // of the movie, in the proportions of the view
    bool busy = false;
};

// A number of frames, or a frame, counted from 1. False: the user cancelled.
bool AskForFrame(CDirectorOwner* supervisor, std::string_view view, int& number);

// How the values between keys are found, in a range of frames.
class CInterpParms : public CDialogDirector {
  public:
    void Init(CDirectorOwner* supervisor, CAnimController& time);

  protected:
    void FinishValues(int32_t command) override;

  private:
    CAnimController* time = nullptr;
};

// The keys of one range of frames move to another.
class CRetimeDlog : public CDialogDirector {
  public:
    void Init(CDirectorOwner* supervisor, CAnimController& time);
    bool Validate() override;

  protected:
    void FinishValues(int32_t command) override;

  private:
    CAnimController* time = nullptr;
};

// Fewer keys: those that the motion needs, or one every few frames.
class CResampleKeysDlog : public CDialogDirector {
  public:
    void Init(CDirectorOwner* supervisor, CAnimController& time);
    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;

  protected:
    void FinishValues(int32_t command) override;

  private:
    void ShowStep();

    CAnimController* time = nullptr;
};

// The frames that a file gets: the current one, or a range.
class CSaveRange : public CDialogDirector {
  public:
    void Init(CDirectorOwner* supervisor, const CAnimController& time);
    bool Validate() override;

    int32_t First() const { return HasRange() ? Frame(kFirst) : currentFrame; }
    int32_t Last() const { return HasRange() ? Frame(kLast) : currentFrame; }

  private:
    enum Item { kCurrent = 2, kRange, kFirst = 5, kLast };
    bool HasRange() const;
    int32_t Frame(Item item) const;

    int32_t currentFrame = 0;
};
