// Calls of every kind in any order, around an area of 80 by 80 pixels of the current port. The same round draws the
// same.
#pragma once

#include <functional>

#include "macshim/quickdraw/quickdraw.h"

class RandomDrawing {
  public:
    enum Kind {
        InColour,       // all that a picture holds
        BlackAndWhite,  // regions and copies, too
    };
    explicit RandomDrawing(Kind kind) {
        calls = {
            [this] { PenSize(Next(0, 5), Next(0, 5)); },
            [this] { PenMode(Next(patCopy, notPatBic)); },
            [] { PenNormal(); },
            [this] { pattern = AnyPattern(), PenPat(&pattern); },
            [this] { pattern = AnyPattern(), BackPat(&pattern); },
            [this] { ClipRect(&r); },
            [this] {
                r = {-40, -40, 120, 120}, ClipRect(&r);
            },
            [this] { WithRing(SetClip); },
            [this] { FrameRect(&r); },
            [this] { PaintRect(&r); },
            [this] { EraseOval(&r); },
            [this] { pattern = AnyPattern(), FillOval(&r, &pattern); },
            [this] { InvertRoundRect(&r, Next(0, 20), 12); },
            [this] { FrameArc(&r, Next(0, 360), Next(-90, 300)); },
            [this] { MoveTo(r.left, r.top), LineTo(r.right, r.bottom), Line(Next(-9, 9), 0); },
            [this] {
                const PolyHandle corner = OpenPoly();
                MoveTo(r.left, r.top), LineTo(r.right, r.top), LineTo(r.left, r.bottom);
                ClosePoly(), Next(0, 1) ? PaintPoly(corner) : FramePoly(corner), KillPoly(corner);
            },
            [this] { TextSize(Next(8, 20)), TextFace(Style(Next(0, 7))), TextFont(Next(0, 4)), TextMode(Next(0, 3)); },
            [this] { MoveTo(r.left, r.bottom), DrawText("Pose", 0, 4), DrawText("!", 0, 1); },
        };
        if (kind == InColour) {
            calls.push_back([this] { colour = AnyColour(), RGBForeColor(&colour); });
            calls.push_back([this] { colour = AnyColour(), RGBBackColor(&colour); });
            calls.push_back([] { ForeColor(redColor), BackColor(whiteColor); });
            calls.push_back([this] { SetOrigin(Next(-20, 20), Next(-20, 20)); });
        } else {
            calls.push_back([] { ForeColor(whiteColor), BackColor(blackColor); });
            calls.push_back([] { ForeColor(blackColor), BackColor(whiteColor); });
            for (const auto draw : {FrameRgn, PaintRgn, EraseRgn, InvertRgn}) {
                calls.push_back([this, draw] { WithRing(draw); });
            }
            calls.push_back([this] { ScrollRect(&r, Next(-9, 9), Next(-9, 9), nullptr); });
            calls.push_back([this] {
                GrafPtr port;
                GetPort(&port);
                const Rect from = {10, 10, 30, 40};
                CopyBits(&port->portBits, &port->portBits, &from, &r, Next(srcCopy, notSrcBic), nullptr);
            });
        }
    }
    RandomDrawing(const RandomDrawing&) = delete;

    void operator()(uint32_t round) {
        random = round * 7919;
        for (int i = 0; i < 14; ++i) {
            const int16_t top = Next(-5, 60), left = Next(-5, 60);
            r = {top, left, int16_t(top + Next(0, 40)), int16_t(left + Next(0, 40))};
            calls[size_t(Next(0, int(calls.size()) - 1))]();
        }
    }

  private:
    int16_t Next(int low, int high) {
        random = random * 1664525 + 1013904223;
        return int16_t(low + int(random >> 8) % (high - low + 1));
    }
    RGBColor AnyColour() { return {uint16_t(Next(0, 255) * 257), 0x8080, uint16_t(Next(0, 255) * 257)}; }
    Pattern AnyPattern() {
        constexpr Pattern kPatterns[] = {kBlackPattern, kWhitePattern, kGrayPattern, kLightGrayPattern};
        return kPatterns[Next(0, 3)];
    }
    void WithRing(void (*draw)(RgnHandle)) {
        const RgnHandle ring = NewRgn();
        OpenRgn(), FrameOval(&r), InsetRect(&r, 4, 4), FrameRect(&r), CloseRgn(ring);
        draw(ring), DisposeRgn(ring);
    }

    std::vector<std::function<void()>> calls;
    uint32_t random = 0;
    Rect r;
    RGBColor colour;
    Pattern pattern;
};
