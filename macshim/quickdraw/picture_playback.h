// Plays pictures (PICT, versions 1 and 2) into the current port, scaled from their frame to a rectangle.
#pragma once

#include "macshim/quickdraw/picture_recording.h"

void DrawPicture(PicHandle picture, const Rect* to);
void StdGetPic(void* data, uint16_t count);  // the next bytes of the picture being played; 0 beyond its end
int32_t MSH_AllowPictStatePush(int32_t on);  // on: pen, text and colours are put back after a picture

namespace picture {

// Reads what a picture holds. Beyond its end everything is 0, and IsAtEnd tells.
class Reader {
  public:
    explicit Reader(PicHandle picture);
    ~Reader();
    Reader(const Reader&) = delete;

    uint8_t Byte();
    uint16_t Word();
    int16_t Short() { return int16_t(Word()); }
    int32_t Long();
    Point ReadPoint();
    Rect ReadRect();
    RGBColor ReadColor();
    Pattern ReadPattern();
    bool Read(void* data, size_t count);  // false: the picture ends before
    void Skip(size_t count);
    void AlignToWord();  // opcodes of version 2 begin at even places
    bool IsAtEnd() const { return atEnd; }
    bool IsSoon(std::string_view text) const;  // among the next few hundred bytes

  private:
    friend void ::StdGetPic(void* data, uint16_t count);

    PicHandle picture;
    size_t place = kPictureHeaderBytes, consumed = 0;
    bool atEnd = false;
    Reader* outer;  // a picture drawn from within another
};

// How a picture's coordinates lead to the port's.
struct Frame {
    Rect from, to;
    Rect Map(Rect r) const;
    Point Map(Point pt) const;
    int ScaleH(int length) const;
    int ScaleV(int length) const;
};

// Nothing is drawn that would cover all of what is shown already.
void PlayPixels(Reader& reader, const Frame& frame, int opcode, const Rect& shown);
Rect PlayCompressedImage(Reader& reader, const Frame& frame);  // what it covers; empty when it cannot be read
PixPatHandle ReadPixelPattern(Reader& reader);                 // null: damaged

}  // namespace picture
