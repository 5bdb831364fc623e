// Dialogs that ask for a name, or for one of several.
#pragma once

#include "tavex/ui/support/view_dialog.h"

class CActorFilter;
class CUniverse;
class actor;

template <int32_t nameItem>
struct NameLayout {
    enum { kName = nameItem };
    struct Values {
        std::string name;
    };
    static constexpr ValueItem<Values> kValues[] = {{kName, &Values::name}};
};

// It does not take an empty one.
template <typename Layout>
class CNameDialog : public CViewDialog<Layout> {
  public:
    void SetDefaultName(const std::string& name) { this->SetValues({name}); }
    const std::string& GetName() const { return this->GetValues().name; }

  protected:
    void DefaultValues(typename Layout::Values&) override {
        this->template Item<CDialogText>(Layout::kName).SetRequired(true);
    }
};

struct x_CSetName : NameLayout<4> {
    static constexpr ViewName kView = {"SetName", 224};
    enum { kPrompt = 3, kChooseButton = 5 };
};
class CSetName : public CNameDialog<x_CSetName> {
  public:
    // With a filter a button lets the user choose the objects that the name is for. They are then the only marked ones.
    struct Chooser {
        CUniverse* scene;
        CActorFilter* filter;
        bool allAtFirst;
    };
    void Init(CDirectorOwner* supervisor, const Chooser& chooser);
    void SetPrompt(const std::string& prompt);  // without one it asks for the "Name:"
    bool HasChosenObjects() const { return hasChosenObjects; }

  protected:
    void ValueChanged(const ItemValue& value, int32_t item) override { CheckDialogName(*this, kName); }
    void ButtonCommand(int32_t command) override;

  private:
    Chooser chooser = {};
    bool hasChosenObjects = false;
};

struct x_CUniqueActorName : NameLayout<2> {
    static constexpr ViewName kView = {"UniqueActorName", 176};
};
using CUniqueActorName = CNameDialog<x_CUniqueActorName>;

struct x_CLibName : NameLayout<4> {
    static constexpr ViewName kView = {"LibName", 48};
};
using CLibName = CNameDialog<x_CLibName>;

struct x_CPopupSelector : WithoutValues {
    static constexpr ViewName kView = {"PopupSelector", 424};
    enum { kChoices = 1, kPrompt = 5 };
};
class CPopupSelector : public CViewDialog<x_CPopupSelector> {
  public:
    void SetPrompt(const std::string& prompt);
    CPopupPane* Popup() const { return &Item<CPopupPane>(kChoices); }
};

// False: the user cancelled, and the name is as it was.
bool AskForName(CDirectorOwner* supervisor, const std::string& prompt, std::string& name);

// The same for one of several texts.
bool AskForChoice(CDirectorOwner* supervisor, const std::string& prompt, const std::vector<std::string>& choices,
                  std::string& choice);

// Another name for an object that comes to live among others of its name. It gets a number when the user has none.
void AskUniqueActorName(actor* object, std::string& candidate);
