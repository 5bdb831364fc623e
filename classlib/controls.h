// Controls: panes with a value that others depend on. Buttons, check boxes and radio buttons wrap the Toolbox's own, so
// that all of them look alike; picture buttons draw themselves.
#pragma once

#include <memory>

#include "classlib/pictures.h"
#include "classlib/view.h"

struct ControlRecord;
using ControlHandle = ControlRecord**;

constexpr int32_t kControlChanged = 'CON0';  // info: int16_t*, the new value
constexpr int32_t kTextChanged = 'DIA0';
constexpr int32_t kPopupChosen = 'POP0';  // info: int16_t*, the item

class CControl : public CPane {
  public:
    ~CControl() override;
    void ReadView(const ViewItem& item) override;
    virtual void SetValue(int16_t value);  // draws it; dependents hear of a change
    int16_t GetValue() const { return value; }
    void SetMaximum(int16_t greatest) { maximum = greatest; }

    void Draw(const Rect& area) override;
    void MarkKeyboard() override;
    void Activate() override;
    void Deactivate() override;
    void ResizeFrame(const LongRect& delta) override;

  protected:
    void MakeControl(int16_t definition, const Str255 title);
    bool TrackPress(Point where);

    ControlHandle control = nullptr;
    int16_t value = 0;
    int16_t minimum = 0;
    int16_t maximum = 1;
};

// Sends its command as the last thing it does: the window may be gone afterwards.
class CButton : public CControl {
  public:
    CButton() { tabStop = true; }
    void ReadView(const ViewItem& item) override;
    void Create(const Str255 title, int32_t command);
    void SetTitle(const Str255 title);
    void SetCommand(int32_t click) { command = click; }
    int32_t Command() const { return command; }
    void SetDefault(bool on);
    void DrawAll(const LongRect& windowArea) override;
    void Draw(const Rect& area) override;
    void DoClick(Point where, int16_t modifiers, uint32_t when) override;
    void DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) override;
    void Press();  // by key: shows the button pressed

  protected:
    virtual int16_t Definition() const { return 0; }
    virtual void Choose();
    int32_t command = 0;
    bool isDefault = false;
};

class CCheckBox : public CButton {
  protected:
    void Choose() override;
    int16_t Definition() const override { return 1; }
};

class CRadioControl : public CButton {
  public:
    void ReadView(const ViewItem& item) override;
    void DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) override;  // arrows go to the others
    void SetValue(int16_t value) override;  // 1: the others of the group go to 0
    bool IsTabStop() const override;        // for the whole group

    int32_t group = 0;

  protected:
    void Choose() override;
    int16_t Definition() const override { return 2; }

  private:
    std::vector<CRadioControl*> Group() const;
};

// Its value is the item number of the radio control that is on inside it.
class CRadioGroup : public CControl {
  public:
    void SetValue(int16_t value) override;
    void Draw(const Rect& area) override {}
    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;
    CView* ViewAt(LongPt windowPoint, bool forClick) override;

  private:
    bool busy = false;
};

class CPicture : public CPane {
  public:
    void ReadView(const ViewItem& item) override;
    void SetPicture(int16_t id);
    void Draw(const Rect& area) override;

  protected:
    int16_t pictureId = 0;
};

// Shows one picture when off and another when on, in the middle of its frame. Buttons that stay on tell it by their
// ground.
class CPictureButton : public CControl {
  public:
    enum Kind : int16_t { kPush, kToggle, kStayOn };

    CPictureButton() { wantsClicks = true; }
    void ReadView(const ViewItem& item) override;
    void SetPictures(int16_t off, int16_t on);
    void SetCommand(int32_t click, int32_t doubleClick);
    void SetValue(int16_t value) override;  // 1: the others of its group go to 0
    void Draw(const Rect& area) override;
    void DoClick(Point where, int16_t modifiers, uint32_t when) override;
    virtual bool TrackPress(const Rect& frame);  // true when released inside
    virtual void Highlight(bool on);
    virtual void GroupChanged(CView* chosen);
    int32_t Group() const { return group; }
    void SetGroup(int32_t number) { group = number; }

  protected:
    int16_t pictures[2] = {};
    int16_t kind = kPush;
    int32_t group = 0;
    int32_t command = 0;
    int32_t doubleCommand = 0;
    bool highlighted = false;
    std::string name;  // by which scripts press it
};

// Lets scripts find a pane that shows no text of its own. For its Draw.
void NoteNameOfPane(CPane& pane, std::string_view name);
