// The palette in which the user plays the animation, sets its length and rate, goes to frames and keys, and edits the
// keys on the time line. It turns clicks into commands of the document and shows what its controller says.
#pragma once

#include "classlib/director.h"
#include "classlib/pictures.h"
#include "classlib/text.h"
#include "tavex/scene/object_ref.h"

class TUITimePane;
class actor;

// What the palette's buttons send. Most stand for a command of the document.
enum AnimPaletteCommand : int32_t {
    cmdPaletteLength = 561,
    cmdPaletteFrame = 562,
    cmdPaletteLoop = 588,
    cmdAddKeys = 594,
    cmdDeleteKeys = 595,
    cmdFirstRow = 597,
    cmdNextRow = 598,
    cmdPreviousRow = 599,
    cmdLastRow = 600,
    cmdPaletteSkipFrames = 610,
    cmdSplineKeys = 616,
    cmdLinearKeys = 617,
    cmdBreakKeys = 618,
    cmdConstantKeys = 644,
};

// A number that is typed over. What the program shows meanwhile waits until the typing ends.
class CStaticTextEditable : public CIntegerText {
  public:
    void ShowNumber(int32_t number, int digits = 1);
    void BecomeGopher(bool on) override;
    void DoClick(Point where, int16_t modifiers, uint32_t when) override;
    bool IsEdited() const { return gGopher == this; }

  private:
    Str255 shown = {};
    bool isNew = false;  // the click that begins the typing chooses the whole number
};

// A picture that is clicked: by its name the palette's corner, or the box that sizes the cells of the time line.
class CAnimClickPicture : public CPicture {
  public:
    CAnimClickPicture() { wantsClicks = true; }
    void ReadView(const ViewItem& item) override;
    void DoClick(Point where, int16_t modifiers, uint32_t when) override;

  private:
    std::string name;
};

class CAnimPalette : public CFloatDirector {
  public:
    ~CAnimPalette() override;
    void Init(CDirectorOwner* supervisor) override;

    void ShowDocument(CDirectorOwner* document);  // null: none is open
    void Open();
    void RememberPlace();  // for the next start
    bool IsOpen() const { return ShownWindow() && ShownWindow()->IsVisible(); }
    CWindow* ShownWindow() const;  // its own, or that of the composited interface's palette

    void ShowFrame();  // its number and time code, also while the animation plays
    void Refresh();    // after every change: the time line follows the current frame and element
    void SetPlaying(bool plays);
    bool UpdatesWhileScrubbing() const;
    void TakeLength(int32_t frameCount);  // asks before frames are lost
    void EndEditing();                    // of a number
    TUITimePane* TimeLine() const { return timeLine; }

    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) override;
    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;
    void CloseWindow(CWindow* closing) override;
    bool Close(bool quitting) override;  // hides it

  private:
    void AskLength();
    void AskFrame();

    TUITimePane* timeLine = nullptr;  // the one that is shown
    TUITimePane* ownTimeLine = nullptr;
    int32_t shownFrame = -1;
    ObjectRef<actor> shownElement;
    bool isShowing = false;  // controls take over what the controller says
};

extern CAnimPalette* gAnimPalette;
