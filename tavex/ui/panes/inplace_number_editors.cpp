#include "tavex/ui/panes/inplace_number_editors.h"

#include "classlib/application.h"
#include "classlib/dialog.h"
#include "macshim/toolbox.h"
#include "tavex/fileformat/locale_numbers.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/support/number_fields.h"
#include "tavex/ui/support/pascal_strings.h"

// ---- The field

void RegisterFloatText() {
    AttachFactory<CFloatText>("CFloatText");
}

void CFloatText::SetRange(float least, float greatest) {
    minimum = least;
    maximum = greatest;
}

void CFloatText::SetFloat(float number) {
    ShowNumber(*this, number);
}

float CFloatText::GetFloat() const {
    return float(NumberIn(*this));
}

bool CFloatText::Validate() {
    constexpr int16_t kNotANumber = 3, kOutOfRange = 4, kDecimals = 3;
    if (!HoldsNumber(*this)) return Refuse(kNotANumber);
    if (GetFloat() < minimum || GetFloat() > maximum)
        return Refuse(kOutOfRange, FormatLocalNumber(minimum, kDecimals).c_str(),
                      FormatLocalNumber(maximum, kDecimals).c_str());
    return CDialogText::Validate();
}

// ---- The window that is nothing but a field

namespace {

constexpr int32_t kWholeNumbers = 344 * 256 + 1, kDecimals = 440 * 256 + 1;

class CInPlaceEditor : public CDialogDirector {
  public:
    CInPlaceEditor(std::string_view view, const Rect& place, bool checksNumber) : checksNumber(checksNumber) {
        RegisterFloatText();
        CDirector::Init(gApplication);
        BuildFrom(view);
        window->SetSizeLimits({1, 1, 32000, 32000});
        window->ChangeSize(place.right - place.left, place.bottom - place.top);
        window->Move(place.left, place.top);
    }

    bool Run() {
        const Restoring elsewhereAccepts(gDesktop->inPlaceEditing, 1);
        return RunModal() != cmdCancel;
    }

    // A complaint is a dialog like any other.
    bool Validate() override {
        const Restoring complaining(gDesktop->inPlaceEditing, 0);
        return !checksNumber || CDialogDirector::Validate();
    }

    void DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) override {
        constexpr int16_t kTab = 9;
        character == kTab ? DoCommand(cmdOK) : CDialogDirector::DoKeyDown(character, keyCode, event);
    }

  private:
    bool checksNumber;
};

}  // namespace

bool EditInPlace(const Rect& place, int32_t& number, int32_t least, int32_t greatest) {
    CInPlaceEditor editor("IntTextWindow", place, true);
    auto* field = editor.Window()->Find<CIntegerText>(kWholeNumbers);
    field->SetRange(least, greatest);
    field->SetNumber(number);
    if (!editor.Run()) return false;
    number = field->GetNumber();
    return true;
}

bool EditInPlace(const Rect& place, float& number, float least, float greatest) {
    CInPlaceEditor editor("FloatTextWindow", place, true);
    auto* field = editor.Window()->Find<CFloatText>(kDecimals);
    field->SetRange(least, greatest);
    field->SetFloat(number);
    if (!editor.Run()) return false;
    number = field->GetFloat();
    return true;
}

bool EditInPlace(const Rect& place, std::string& text) {
    CInPlaceEditor editor("IntTextWindow", place, false);
    auto* field = editor.Window()->Find<CEditText>(kWholeNumbers);
    field->SetText(ToolboxText(text));
    if (!editor.Run()) return false;
    Str255 typed;
    field->GetText(typed);
    text = WindowsText(typed);
    return true;
}
