#include "tavex/ui/panes/inplace_number_editors.h"

#include "macshim/toolbox.h"
#include "tavex/fileformat/locale_numbers.h"
#include "tavex/ui/support/number_fields.h"
#include "tavex/ui/support/view_dialog.h"

// ---- The field

void RegisterFloatText() {
    AttachFactory<CFloatText>("CFloatText");
}

void CFloatText::SetRange(float least, float greatest) {
    minimum = least;
    maximum = greatest;
}

float CFloatText::GetFloat() const {
    return float(NumberIn(*this));
}

bool CFloatText::Validate() {
    if (!HoldsNumber(*this)) return CheckNumber(*this) && Refuse(TextOfFault(NumberFault::None));
    return CheckNumber(*this, minimum, maximum) && CDialogText::Validate();
}

// ---- The window that is nothing but a field

namespace {

struct x_CIntTextWindow : WithoutValues {
    static constexpr ViewName kView = {"IntTextWindow", 344};
};
struct x_CFloatTextWindow : WithoutValues {
    static constexpr ViewName kView = {"FloatTextWindow", 440};
};
constexpr int32_t kField = 1;

template <typename Layout>
class CInPlaceEditor : public CViewDialog<Layout> {
  public:
    CInPlaceEditor(const Rect& place, bool checksNumber) : checksNumber(checksNumber) {
        FindWindow({int16_t((place.top + place.bottom) / 2), int16_t((place.left + place.right) / 2)}, &beneath);
        RegisterFloatText();
        CViewDialog<Layout>::Init(gApplication);
        this->window->SetSizeLimits({1, 1, 32000, 32000});
        this->window->ChangeSize(place.right - place.left, place.bottom - place.top);
        this->window->Move(place.left, place.top);
    }

    template <typename Value>
    bool Run(const Value& value) {
        this->SetItem(kField, value);
        this->template Item<CEditText>(kField).OpenedByClick();
        const std::string before = this->Text(kField);
        const Restoring elsewhereAccepts(gDesktop->inPlaceEditing, 1);
        return this->RunModal() != cmdCancel && (isConfirmed || this->Text(kField) != before);
    }

    // A complaint is a dialog like any other.
    bool Validate() override {
        const Restoring complaining(gDesktop->inPlaceEditing, 0);
        return !checksNumber || CDialogDirector::Validate();
    }

    void DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) override {
        constexpr int16_t kTab = 9;
        isConfirmed = event && event->what == keyDown;
        character == kTab ? this->DoCommand(cmdOK) : CDialogDirector::DoKeyDown(character, keyCode, event);
        if (event && event->what == mouseDown && this->DismissedBy()) RepeatPress(*event);
    }

  private:
    // A press elsewhere ends the editor. In the window that it stands in it then does what it points at.
    void RepeatPress(const EventRecord& press) {
        WindowPtr under = nullptr;
        EvQElPtr again = nullptr;
        if (FindWindow(press.where, &under) != inContent || under != beneath) return;
        if (PPostEvent(mouseDown, press.message, &again) != noErr) return;
        again->evtQWhere = press.where;
        again->evtQModifiers = press.modifiers;
    }

    bool checksNumber, isConfirmed = false;  // by Enter or Tab, not by a click or command elsewhere
    WindowPtr beneath = nullptr;
};
using CIntTextWindow = CInPlaceEditor<x_CIntTextWindow>;
using CFloatTextWindow = CInPlaceEditor<x_CFloatTextWindow>;

}  // namespace

bool EditInPlace(const Rect& place, int32_t& number, int32_t least, int32_t greatest) {
    CIntTextWindow editor(place, true);
    editor.SetRange(kField, least, greatest);
    if (!editor.Run(number)) return false;
    number = editor.Number(kField);
    return true;
}

bool EditInPlace(const Rect& place, float& number, float least, float greatest) {
    CFloatTextWindow editor(place, true);
    editor.Item<CFloatText>(kField).SetRange(least, greatest);
    if (!editor.Run(number)) return false;
    number = NumberIn(editor.Item<CEditText>(kField), number);
    return true;
}

bool EditInPlace(const Rect& place, std::string& text) {
    CIntTextWindow editor(place, false);
    if (!editor.Run(text)) return false;
    text = editor.Text(kField);
    return true;
}
