// What all windows that are built from a view have in common: their items by number, and for dialogs the road of their
// values from the program into the panes and back.
#pragma once

#include <string>
#include <variant>

#include "classlib/application.h"
#include "classlib/dialog.h"
#include "classlib/failure.h"
#include "classlib/popup.h"
#include "classlib/text.h"
#include "classlib/view_loader.h"
#include "tavex/scene/globals.h"

struct ViewName {
    std::string_view name;
    int32_t number = 0;  // the id of a pane is this x 256 + its item number
};

// What a pane holds after a change. Only the member of its kind is filled.
struct ItemValue {
    std::string text;
    int32_t number = 0;
    int16_t value = 0;  // of a control; the chosen item of a pop-up
};

// The items of one window.
class ViewItems {
  public:
    // Fails when the view has no such item.
    template <typename T = CView>
    T& Item(int32_t item) const {
        T* const found = itemWindow->Find<T>(firstId + item);
        if (!found) Failure(resNotFound, 0);
        return *found;
    }

    bool IsOn(int32_t item) const { return Item<CControl>(item).GetValue() != 0; }
    int32_t Number(int32_t item) const;  // of a field, or the value of a control
    float Real(int32_t item) const;
    std::string Text(int32_t item) const;
    void SetItem(int32_t item, int32_t number) const;
    void SetItem(int32_t item, float number) const;
    void SetItem(int32_t item, const std::string& text) const;

    void SetRange(int32_t item, int32_t least, int32_t greatest) const;
    void SetShown(int32_t item, bool on) const { on ? Item(item).Show() : Item(item).Hide(); }
    void SetActive(int32_t item, bool on) const;
    void SelectField(int32_t item) const;  // it gets the keyboard

  protected:
    // Called after the user has changed a field, a control or a pop-up; not for what it changes itself.
    virtual void ValueChanged(const ItemValue& value, int32_t item) {}
    bool ReportChange(CCollaborator* provider, int32_t reason, void* info);  // false: no change of a value

    CWindow* itemWindow = nullptr;
    int32_t firstId = 0;
    bool busy = false;  // the program is filling panes
};

template <typename Director>
class CViewDirector : public Director, public ViewItems {
  public:
    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override {
        if (!busy && !ReportChange(provider, reason, info)) Director::ProviderChanged(provider, reason, info);
    }

  protected:
    void BuildWindow(const ViewName& view) {
        const Restoring quiet(busy, true);
        if constexpr (std::derived_from<Director, CDialogDirector>)
            this->BuildFrom(view.name);
        else
            this->SetWindow(LoadView(view.name, this));
        itemWindow = this->Window();
        firstId = view.number * 256;
    }
};
using CViewPalette = CViewDirector<CFloatDirector>;
using CTemplateDialog = CViewDirector<CDLOGDirector>;  // keeps its values itself

// The part of a dialog that does not depend on its values.
class CViewDialogBase : public CViewDirector<CDialogDirector> {
  public:
    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void UpdateMenus() override;
    bool IsChanged() const { return isChanged; }  // after the run: it was confirmed with other values than it had

  protected:
    virtual void ButtonCommand(int32_t command) {}  // of the view's buttons but OK and Cancel
    bool IsCancelled() const { return dismissedBy == cmdCancel; }
    bool isChanged = false;

    using ValuePlace = std::variant<bool*, int32_t*, float*, std::string*>;
    void ValueToPane(int32_t item, ValuePlace value) const;
    void ValueFromPane(int32_t item, ValuePlace value) const;

  private:
    std::vector<int32_t> ButtonCommands() const;
};

// An item and the member of a values record that stands for it.
template <typename Values>
struct ValueItem {
    int32_t item;
    std::variant<bool Values::*, int32_t Values::*, float Values::*, std::string Values::*> member;
};

struct WithoutValues {
    struct Values {};
    static constexpr std::array<ValueItem<Values>, 0> kValues = {};
};

// A dialog is described by a layout, called x_ and its name: `kView`, the names of its items, the record `Values`, and
// the table `kValues` that ties the two together.
template <typename Layout>
class CViewDialog : public CViewDialogBase, public Layout {
  public:
    using Values = typename Layout::Values;

    void Init(CDirectorOwner* chief) override {
        CDirector::Init(chief);
        BuildWindow(Layout::kView);
        LoadValues();
    }
    void SetValues(const Values& values) {
        ValuesToPanes(values);
        shown = ValuesFromPanes();
        saved = values;
    }
    const Values& GetValues() const { return saved; }  // after the run: those that were stored

  protected:
    virtual void DefaultValues(Values& values) {}      // they come as the view has them
    virtual void StoreValues(const Values& values) {}  // after Cancel, too: with those that were loaded

    void LoadValues() {
        const Restoring quiet(busy, true);
        Values values = ValuesFromPanes();
        DefaultValues(values);
        SetValues(values);
    }
    void FinishValues(int32_t command) override {
        if (command != cmdCancel) {
            saved = ValuesFromPanes();
            isChanged = !AreSame(saved, shown);
        }
        StoreValues(saved);
    }

    void ValuesToPanes(Values values) {
        const Restoring quiet(busy, true);
        for (const ValueItem<Values>& each : Layout::kValues) ValueToPane(each.item, PlaceOf(each, values));
    }
    Values ValuesFromPanes() const {
        Values values = {};
        for (const ValueItem<Values>& each : Layout::kValues) ValueFromPane(each.item, PlaceOf(each, values));
        return values;
    }

  private:
    static bool AreSame(const Values& a, const Values& b) {
        return std::ranges::all_of(Layout::kValues, [&](const ValueItem<Values>& each) {
            return std::visit([&](auto member) { return a.*member == b.*member; }, each.member);
        });
    }
    static ValuePlace PlaceOf(const ValueItem<Values>& item, Values& values) {
        return std::visit([&](auto member) { return ValuePlace(&(values.*member)); }, item.member);
    }

    Values shown = {}, saved = {};
};

// ---- Checks that several dialogs share. They tell the user what is wrong.

void CheckDialogName(const ViewItems& dialog, int32_t item);  // cuts it to what scene files have room for
bool AreFramesInOrder(const ViewItems& dialog, int32_t first, int32_t last);  // items

std::string NoneText();  // stands for no choice in a list of objects

void RegisterDialogClasses();  // those that are known by name only
