// The palette in which the user plays the animation, sets its length and rate, goes to frames and keys, and edits the
// keys on the time line. It turns clicks into commands of the document and shows what its controller says.
#pragma once

#include "classlib/director.h"
#include "classlib/pictures.h"
#include "classlib/text.h"
#include "tavex/scene/object_ref.h"
#include "tavex/ui/support/dialog_commands.h"

class CChannel;
class TUITimePane;
class actor;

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
    void Show();
    void RememberPlace();  // for the next start
    bool IsOpen() const { return ShownWindow() && ShownWindow()->IsVisible(); }
    CWindow* ShownWindow() const;  // its own, or that of the composited interface's palette

    void ShowFrame();                   // its number and time code, also while the animation plays
    void Refresh();                     // after every change: the time line follows the current frame and element
    void SelectElement(actor* object);  // the time line goes to its row
    void FollowParameter();             // and to that of a parameter that was chosen somewhere else
    void SetPlaying(bool plays);
    void SetTimeLineLive(bool on) { timeLineLive = on; }  // off: it doesn't follow frame and element
    bool IsTimeLineLive() const { return timeLineLive; }
    bool HandleClickWhilePlaying(const EventRecord& event);  // true: it was one of the buttons that stop
    void TrackResize(const EventRecord& event);
    void ClickInTimeLineSizer(Point inWindow, int16_t modifiers, uint32_t when);
    void EndClickInPicture();  // what was being typed is given up
    bool UpdatesWhileScrubbing() const;
    bool KeysOfAllElements() const;
    void ResetTimeLineRows();
    void TakeLength(int32_t frameCount);  // asks before frames are lost
    TUITimePane* TimeLine() const { return timeLine; }

    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) override;
    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;
    void CloseWindow(CWindow* closing) override;
    bool Close(bool quitting) override;  // hides it

  private:
    void EndEditing();  // of a number
    void AskLength();
    void AskFrame();

    TUITimePane* timeLine = nullptr;  // the one that is shown
    TUITimePane* ownTimeLine = nullptr;
    int32_t shownFrame = -1;
    ObjectRef<actor> shownElement;
    const CChannel* shownParameter = nullptr;  // only compared
    bool timeLineLive = true;
    bool isShowing = false;  // controls take over what the controller says
};

extern CAnimPalette* gAnimPalette;
