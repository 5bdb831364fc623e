#include "classlib/text.h"

#include <charconv>

#include "classlib/application.h"
#include "classlib/dialog.h"
#include "classlib/view_loader.h"
#include "macshim/toolbox.h"
#include "macshim/toolboxui/appearance.h"

namespace {

constexpr int16_t kNumberAlert = 129, kNumberTexts = 133;
constexpr int16_t kReturn = 13, kEnter = 3, kTab = 9, kEscape = 27;

// The keys that end or leave a field are none of its business.
bool IsTextKey(int16_t character, const EventRecord* event) {
    if (character == kReturn || character == kEnter || character == kTab || character == kEscape) return false;
    return !event || !(event->modifiers & cmdKey);
}

void SetPString(Str255 out, std::string_view text) {
    out[0] = static_cast<uint8_t>(std::min<size_t>(text.size(), 255));
    text.copy(reinterpret_cast<char*>(out + 1), out[0]);
}

}  // namespace

void IdleFocusedText() {
    if (auto* text = dynamic_cast<CEditText*>(gGopher)) text->Idle();
}

// ---- Labels
// -----------------------------------------------------------------------------------------------------------

CStaticText::~CStaticText() = default;

void CStaticText::ReadView(const ViewItem& item) {
    CPane::ReadView(item);
    item.GetShorts("font", {&font});
    item.GetShorts("size", {&size});
    item.GetShorts("align", {&alignment});
    Str255 stored;
    item.GetText("text", stored);
    SetText(stored);
}

void CStaticText::SetText(const Str255 newText) {
    if (memcmp(text, newText, newText[0] + 1) == 0) return;
    memcpy(text, newText, newText[0] + 1);
    Refresh();
}

void CStaticText::GetText(Str255 out) const {
    memcpy(out, text, text[0] + 1);
}

void CStaticText::SetFont(int16_t number) {
    font = number;
    Refresh();
}

void CStaticText::SetSize(int16_t points) {
    size = points;
    Refresh();
}

void CStaticText::SetAlignment(int16_t where) {
    alignment = where;
    Refresh();
}

void CStaticText::UseFont() const {
    TextFont(font);
    TextSize(size);
    TextFace(0);
    const bool isLabel = alignment == teFlushRight && !wantsClicks;  // of the field beside it
    const RGBColor ink = GetLookColor(!IsActive() ? LookColor::DisabledText
                                      : isLabel   ? LookColor::Label
                                                  : LookColor::Text);
    RGBForeColor(&ink);
}

void CStaticText::Draw(const Rect&) {
    UseFont();
    const Rect frame = ToRect(GetFrame());
    TETextBox(text + 1, text[0], &frame, alignment);
}

// ---- Editable text
// ----------------------------------------------------------------------------------------------------

CEditText::~CEditText() {
    if (editor) TEDispose(editor);
}

Rect CEditText::TextArea() const {
    constexpr int kLine = 16, kSide = 6;
    Rect area = ToRect(GetFrame());
    InsetRect(&area, kSide, ToShort(std::max((area.bottom - area.top - kLine) / 2, 0)));
    return area;
}

RGBColor CEditText::GroundColor() const {
    return GetLookColor(editable && IsActive() ? LookColor::Field : LookColor::DisabledField);
}

bool CEditText::Editor() {
    if (editor) return true;
    if (!Window() || !Window()->MacWindow()) return false;
    Prepare();
    UseFont();
    const Rect view = TextArea();
    editor = TENew(&view, &view);
    if (!editor) return false;
    (*editor)->crOnly = -1;
    TESetAlignment(alignment, editor);
    TESetText(text + 1, text[0], editor);
    return true;
}

void CEditText::SetText(const Str255 newText) {
    if (memcmp(text, newText, newText[0] + 1) == 0) return;
    CStaticText::SetText(newText);
    if (editor) {
        Prepare();
        TESetText(text + 1, text[0], editor);
    }
    BroadcastChange(kTextChanged, nullptr);
}

// Takes over what the editor holds now. A key may have moved no more than the caret.
void CEditText::TakeText() {
    Str255 now;
    SetPString(now, {*(*editor)->hText, size_t((*editor)->teLength)});
    if (memcmp(text, now, now[0] + 1) == 0) return;
    memcpy(text, now, now[0] + 1);
    BroadcastChange(kTextChanged, nullptr);
}

void CEditText::SetEditable(bool on) {
    editable = on;
    wantsClicks = canBeGopher = on;
    if (!on && gGopher == this) BecomeGopher(false);
    Refresh();
}

void CEditText::LeaveKeyboard() {
    if (gGopher == this && supervisor) supervisor->BecomeGopher(true);
}

void CEditText::Hide() {
    LeaveKeyboard();
    CStaticText::Hide();
}

void CEditText::Deactivate() {
    LeaveKeyboard();
    CStaticText::Deactivate();
}

void CEditText::SelectAll() {
    if (!Editor()) return;
    Prepare();
    TESetSelect(0, 32767, editor);
}

void CEditText::Draw(const Rect& area) {
    if (!Editor()) return CStaticText::Draw(area);
    const Rect frame = ToRect(GetFrame());
    DrawFieldBox(&frame, editable && IsActive(), gGopher == this);
    UseFont();
    TEUpdate(&area, editor);
}

void CEditText::OpenedByClick() {
    clicksCountFrom = TickCount() + GetDblTime();
}

void CEditText::DoClick(Point where, int16_t modifiers, uint32_t when) {
    if (when < clicksCountFrom || !Editor()) return;
    Prepare();
    TEClick(where, (modifiers & shiftKey) != 0, editor);
}

void CEditText::AdjustCursor(Point where, RgnHandle region) {
    Cursor** beam = editable ? GetCursor(1) : nullptr;
    beam ? SetCursor(*beam) : CStaticText::AdjustCursor(where, region);
}

void CEditText::DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) {
    if (editable && event && event->modifiers & cmdKey && (character | 0x20) == 'a') return SelectAll();
    if (!editable || !IsTextKey(character, event) || !Editor())
        return CStaticText::DoKeyDown(character, keyCode, event);
    // Meant for a menu that is closed now.
    if (event && event->modifiers & optionKey && character > ' ' && character < 127) return;
    Prepare();
    TEKey(character, editor);
    TakeText();
}

// A Return that is still held from before must not answer the next dialog.
void CEditText::DoAutoKey(int16_t character, int16_t keyCode, const EventRecord* event) {
    if (IsTextKey(character, event)) DoKeyDown(character, keyCode, event);
}

void CEditText::DoCommand(int32_t command, intptr_t extra) {
    if (command < cmdCut || command > cmdClear || !editable || !Editor()) return CStaticText::DoCommand(command, extra);
    Prepare();
    switch (command) {
        case cmdCut: TECut(editor); break;
        case cmdCopy: TECopy(editor); return;
        case cmdPaste: TEPaste(editor); break;
        case cmdClear: TEDelete(editor); break;
    }
    TakeText();
}

void CEditText::UpdateMenus() {
    CStaticText::UpdateMenus();
    if (!editable || !editor) return;
    gBartender->Enable(cmdPaste);
    if ((*editor)->selStart == (*editor)->selEnd) return;
    for (int32_t command : {cmdCut, cmdCopy, cmdClear}) gBartender->Enable(command);
}

void CEditText::BecomeGopher(bool on) {
    CStaticText::BecomeGopher(on);
    if (!Editor() || !IsVisible()) return;
    Prepare();
    on ? TEActivate(editor) : TEDeactivate(editor);
    Refresh();
}

void CEditText::ResizeFrame(const LongRect& delta) {
    CStaticText::ResizeFrame(delta);
    if (!editor) return;
    (*editor)->destRect = (*editor)->viewRect = TextArea();
    TECalText(editor);
}

void CEditText::Idle() {
    if (!editor || !IsVisible()) return;
    Prepare();
    TEIdle(editor);
}

// ---- Fields of dialogs
// ------------------------------------------------------------------------------------------------

void CDialogText::ReadView(const ViewItem& item) {
    CEditText::ReadView(item);
    required = item.GetNumber("required", 0);
}

std::string TextOfFault(NumberFault fault, std::string_view first, std::string_view second) {
    Str255 stored = {};
    GetIndString(stored, kNumberTexts, int16_t(fault));
    std::string text(reinterpret_cast<char*>(stored + 1), stored[0]);
    for (const auto& [mark, value] : {std::pair{"^1", first}, std::pair{"^2", second}})
        if (const size_t at = text.find(mark); at != std::string::npos) text.replace(at, 2, value);
    return text;
}

bool CDialogText::Refuse(std::string_view why) {
    Str255 text;
    SetPString(text, why);
    ParamText(text, nullptr, nullptr, nullptr);
    if (gDecorator) gDecorator->PositionDialog('ALRT', kNumberAlert);
    CautionAlert(kNumberAlert, AlertFilter);
    ForceNextPrepare();
    BecomeGopher(true);
    SelectAll();
    return false;
}

bool CDialogText::Validate() {
    if (!required || text[0] > 0) return true;
    SysBeep(3);
    BecomeGopher(true);
    return false;
}

void CIntegerText::ReadView(const ViewItem& item) {
    CDialogText::ReadView(item);
    const std::string_view range = item.GetText("range");
    if (const size_t comma = range.find(','); comma != std::string_view::npos) {
        std::from_chars(range.data(), range.data() + comma, minimum);
        std::from_chars(range.data() + comma + 1, range.data() + range.size(), maximum);
    }
    if (item.Has("value")) SetNumber(item.GetNumber("value", 0));
}

void CIntegerText::SetRange(int32_t least, int32_t greatest) {
    minimum = least;
    maximum = greatest;
}

void CIntegerText::SetNumber(int32_t number) {
    Str255 digits;
    SetPString(digits, std::to_string(number));
    SetText(digits);
}

bool CIntegerText::Read(int64_t& number) const {
    std::string_view digits(reinterpret_cast<const char*>(text + 1), text[0]);
    while (!digits.empty() && digits.front() == ' ') digits.remove_prefix(1);
    while (!digits.empty() && digits.back() == ' ') digits.remove_suffix(1);
    if (digits.empty()) return number = ifEmpty, true;
    if (digits.front() == '+') digits.remove_prefix(1);
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    return error == std::errc() && end == digits.data() + digits.size();
}

int32_t CIntegerText::GetNumber() const {
    int64_t number = 0;
    return Read(number) && number == int32_t(number) ? int32_t(number) : 0;
}

bool CIntegerText::Validate() {
    int64_t number = 0;
    if (!Read(number)) return Refuse(TextOfFault(NumberFault::NotWhole));
    if (number < minimum || number > maximum)
        return Refuse(TextOfFault(NumberFault::OutOfRange, std::to_string(minimum), std::to_string(maximum)));
    return CDialogText::Validate();
}
