// Panes of text: labels, and fields of one line that are edited with the Toolbox's text editing.
#pragma once

#include "classlib/controls.h"

struct TERec;
using TEHandle = TERec**;

class CStaticText : public CPane {
  public:
    ~CStaticText() override;
    void ReadView(const ViewItem& item) override;

    virtual void SetText(const Str255 text);
    void GetText(Str255 text) const;
    void SetFont(int16_t number);
    void SetSize(int16_t points);
    void SetAlignment(int16_t alignment);  // as the Toolbox counts them
    void Draw(const Rect& area) override;

  protected:
    void UseFont() const;  // and the colour

    Str255 text = {};
    int16_t font = 0;  // the system font
    int16_t size = 0;
    int16_t alignment = 0;
};

class CEditText : public CStaticText {
  public:
    CEditText() { wantsClicks = canBeGopher = true; }
    ~CEditText() override;

    void SetText(const Str255 text) override;
    void SetEditable(bool on);
    void Hide() override;
    void Deactivate() override;
    void SelectAll();
    void OpenedByClick();  // which may be half of a double click: its other half leaves all selected
    RGBColor GroundColor() const override;
    void Draw(const Rect& area) override;
    void DoClick(Point where, int16_t modifiers, uint32_t when) override;
    void AdjustCursor(Point where, struct Region** region) override;
    void DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) override;
    void DoAutoKey(int16_t character, int16_t keyCode, const EventRecord* event) override;
    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void UpdateMenus() override;
    void BecomeGopher(bool on) override;
    void MarkKeyboard() override {}  // its box does
    void ResizeFrame(const LongRect& delta) override;
    void Idle();

  protected:
    bool Editor();  // makes it when needed
    void TakeText();
    void LeaveKeyboard();  // to the dialog or palette
    Rect TextArea() const;

    TEHandle editor = nullptr;
    bool editable = true;
    uint32_t clicksCountFrom = 0;
};

class CDialogText : public CEditText {
  public:
    void ReadView(const ViewItem& item) override;
    virtual bool Validate();  // false refuses the text and has said why
    void SetRequired(bool on) { required = on; }
    bool Refuse(std::string_view why);  // says it, leaves what was typed and leads back to it; false

  protected:
    bool required = false;
};

class CIntegerText : public CDialogText {
  public:
    void ReadView(const ViewItem& item) override;
    bool Validate() override;
    void SetRange(int32_t least, int32_t greatest);
    void SetDefault(int32_t number) { ifEmpty = number; }
    void SetNumber(int32_t number);
    int32_t GetNumber() const;  // 0 for text that is none

  private:
    bool Read(int64_t& number) const;  // any that is typed, also beyond the range
    int32_t minimum = INT32_MIN;
    int32_t maximum = INT32_MAX;
    int32_t ifEmpty = 0;
};

// The reasons for which numbers are refused. A range puts its ends in.
enum class NumberFault : int16_t { None = 3, OutOfRange, NotWhole, OtherSign, LimitsCross };
std::string TextOfFault(NumberFault fault, std::string_view first = {}, std::string_view second = {});

void IdleFocusedText();  // the caret blinks
