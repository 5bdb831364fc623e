#include "macshim/quickdraw/picture_comments.h"

#include "macshim/quickdraw/lines.h"
#include "macshim/quickdraw/picture_recording.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/records.h"

namespace {

enum CommentKind : int16_t {
    kTextBegin = 150,
    kTextCenter = 154,
    kSetLineWidth = 182,
    kRotateBegin = 200,
    kRotateEnd = 201,
    kRotateCenter = 202,
    kTextRotation = 501,
    kWideLines = 502,
};

// The numbers in a comment's data, by place and width; the rest are single bytes.
struct Number {
    int16_t kind;
    int place, width;
};
constexpr Number kNumbers[] = {
    {kTextBegin, 2, 2},    {kTextBegin, 8, 4},    {kTextBegin, 12, 2},   {kTextCenter, 0, 4},  {kTextCenter, 4, 4},
    {kSetLineWidth, 0, 2}, {kSetLineWidth, 2, 2}, {kRotateBegin, 0, 2},  {kRotateBegin, 2, 2}, {kRotateBegin, 4, 4},
    {kRotateCenter, 0, 4}, {kRotateCenter, 4, 4}, {kTextRotation, 0, 2}, {kWideLines, 0, 2}};

int textRotation = 0;

template <typename Value>
Value NumberAt(Handle data, int place) {
    Value value{};
    if (data && *data && GetHandleSize(data) >= Size(place + int(sizeof value)))
        std::memcpy(&value, *data + place, sizeof value);
    return value;
}

// What a printer does with a comment.
void Print(int16_t kind, Handle data) {
    PortRecord& record = *current.record;
    switch (kind) {
        case kSetLineWidth: {
            const int numerator = NumberAt<int16_t>(data, 0), denominator = NumberAt<int16_t>(data, 2);
            if (!denominator) return;
            record.lineWidth = Fixed(int64_t(numerator) * 65536 / denominator);
            record.lineWidthSet = record.lineWidth != 0x10000;
            return;
        }
        case kRotateBegin: {
            const PortMapping& mapping = record.mapping;
            record.mapping.rotationCentre = {int16_t(printingState.rotationCentre.v - mapping.sourceOrigin.v),
                                             int16_t(printingState.rotationCentre.h - mapping.sourceOrigin.h)};
            record.mapping.flips = NumberAt<uint16_t>(data, 0);
            record.mapping.rotation = NumberAt<int16_t>(data, 2);
            record.textDirty = true;
            return;
        }
        case kRotateEnd:
            record.mapping.rotationCentre = {};
            record.mapping.flips = 0, record.mapping.rotation = 0;
            record.textDirty = true;
            return;
        case kRotateCenter: {
            const auto whole = [data](int place) { return (NumberAt<Fixed>(data, place) + 0x8000) >> 16; };
            const Point pen = current.port->pnLoc;
            printingState.rotationCentre = {int16_t(pen.v + whole(0)), int16_t(pen.h + whole(4))};
            return;
        }
    }
}

}  // namespace

int TextRotation() {
    return textRotation;
}

void SwapCommentData(int16_t kind, Handle data) {
    const Size size = GetHandleSize(data);
    for (const Number& number : kNumbers) {
        if (number.kind != kind || size < number.place + number.width) continue;
        std::reverse(*data + number.place, *data + number.place + number.width);
    }
}

void PicComment(int16_t kind, int16_t size, Handle data) {
    const QDProcsPtr procs = current.port->grafProcs;
    (procs && procs->commentProc ? procs->commentProc : StdComment)(kind, size, data);
}

void StdComment(int16_t kind, int16_t size, Handle data) {
    if (picture::IsRecording()) {
        const auto bytes = data ? size_t(std::clamp<Size>(uint16_t(size), 0, GetHandleSize(data))) : 0;
        if (bytes) {
            Handle swapped = data;
            if (HandToHand(&swapped) != noErr) return;
            SwapCommentData(kind, swapped);
            picture::OpcodeWriter opcode(picture::kLongComment);
            opcode << kind << uint16_t(bytes);
            opcode.Bytes(*swapped, bytes);
            DisposeHandle(swapped);
        } else {
            picture::OpcodeWriter(picture::kShortComment) << kind;
        }
    }
    if (kind == kTextRotation) textRotation = NumberAt<int16_t>(data, 0), current.record->textDirty = true;
    if (kind == kWideLines) SetWideLineOption(NumberAt<int16_t>(data, 0));
    if (printingState.dc && current.dc == printingState.dc) Print(kind, data);
}
