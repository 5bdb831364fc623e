#include "macshim/quickdraw/testing/world.h"

struct Shapes : QuickDrawTest {};

TEST_F(Shapes, LookRightInEveryVerbAndPen) {
    TestWorld world(420, 300);
    const RGBColor red = {0xDDDD, 0x3333, 0x2222}, paper = {0xEEEE, 0xEEEE, 0xDDDD}, white = {0xFFFF, 0xFFFF, 0xFFFF};
    for (int row = 0; row < 5; ++row) {
        PenNormal();
        if (row == 1) PenSize(4, 3);
        if (row == 2) PenSize(3, 6), PenPat(&kGrayPattern);
        RGBForeColor(&red);
        RGBBackColor(row == 3 ? &paper : &white);
        const auto place = [&](int column) {
            return Rect{int16_t(6 + row * 58), int16_t(6 + column * 68), int16_t(56 + row * 58),
                        int16_t(66 + column * 68)};
        };
        const PolyHandle star = OpenPoly();
        for (const Point pt : {Point{0, 30}, {50, 12}, {18, 58}, {18, 2}, {50, 48}, {0, 30}}) {
            if (pt == Point{0, 30} && PointCount(**star) == 0)
                MoveTo(pt.h, pt.v);
            else
                LineTo(pt.h, pt.v);
        }
        ClosePoly();
        OffsetPoly(star, place(4).left, place(4).top);
        Rect r[6];
        for (int i = 0; i < 6; ++i) r[i] = place(i);
        if (row < 3) {
            FrameRect(&r[0]), FrameOval(&r[1]), FrameRoundRect(&r[2], 24, 18), FrameArc(&r[3], 30, 250),
                FramePoly(star);
            MoveTo(r[5].left, r[5].top), LineTo(int16_t(r[5].right - 10), int16_t(r[5].bottom - 10));
            MoveTo(r[5].left, r[5].bottom - 10), Line(40, -30);
        } else if (row == 3) {
            for (const Rect& place : r) EraseRect(&place);
            PaintRect(&r[0]), PaintOval(&r[1]), PaintRoundRect(&r[2], 24, 18), PaintArc(&r[3], 30, 250),
                PaintPoly(star);
            FillOval(&r[5], &kLightGrayPattern);
        } else {
            PaintRect(&r[0]);
            InvertOval(&r[0]), InvertOval(&r[1]), InvertRoundRect(&r[2], 24, 18), InvertArc(&r[3], 30, 250),
                InvertPoly(star);
            FillRoundRect(&r[5], 30, 30, &kDarkGrayPattern);
        }
        KillPoly(star);
    }
    world.Save("quickdraw_shapes", 3);
}
