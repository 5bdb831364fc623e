// What stands in the palette beside its buttons: the parameter dials with their names and values, and the colours of
// the lights. Each knows its place and asks the palette for the rest.
#pragma once

#include "classlib/text.h"

class CChannel;
class light;

void RegisterModePaletteClasses();

// How the value of a channel is written.
enum class DialUnit { Plain, Degrees, Percent, Millimetres, Whole };
DialUnit UnitOfDial(const CChannel& channel);
std::string FormatDialValue(DialUnit unit, float value);

// What the dials of both interfaces do. The channel is one of the mode palette's.
bool TurnDial(CPane& pane, CChannel& channel, Point where);  // false: the mouse was released where it was pressed
void AskForDialSettings(CChannel& channel);
void TypeDialValue(CChannel& channel, const Rect& placeOnScreen);
void AskForLightColour(light& source, Point beside);

// A groove whose ticks slide with the value. A drag turns it.
class CDialPane : public CPane {
  public:
    CDialPane() { wantsClicks = true; }
    void Draw(const Rect& area) override;
    void DoClick(Point where, int16_t modifiers, uint32_t when) override;
    void AdjustCursor(Point where, struct Region** region) override;

    int position = 0;  // on the page, from 1
};

class CParmLabel : public CStaticText {
  public:
    CParmLabel() { wantsClicks = true; }
    void DoClick(Point where, int16_t modifiers, uint32_t when) override;  // like a drag of its dial

    int position = 0;
};

class CParmValue : public CStaticText {
  public:
    CParmValue() { wantsClicks = true; }
    void DoClick(Point where, int16_t modifiers, uint32_t when) override;  // asks for the value

    int position = 0;
};

// A click chooses the colour.
class CLiteColorPane : public CPane {
  public:
    CLiteColorPane() { wantsClicks = tabStop = true; }
    void Draw(const Rect& area) override;
    void DoClick(Point where, int16_t modifiers, uint32_t when) override;

    int number = 0;  // 1 to 3; 0: the current actor, when it is a light

  private:
    light* Light() const;
};
