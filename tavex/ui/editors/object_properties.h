// The properties of one object: its name, how it is shown, and what is special to its kind.
#pragma once

#include "classlib/dialog.h"
#include "tavex/scene/object_ref.h"

class CControl;
class CEditText;
class actor;
class figure;
struct PropertyView;

// Dialogs with a name field; names have room for 31 characters.
class CNamedObjectDialog : public CDialogDirector {
  public:
    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;

  protected:
    void Show(CDirectorOwner* supervisor, std::string_view view, int32_t nameItem, const std::string& name);
    std::string Name() const;

    CEditText* nameField = nullptr;
};

// Of any actor: body parts, props, deformers, zones, lights and cameras have each their own view.
class CObjectOptions : public CNamedObjectDialog {
  public:
    void Init(CDirectorOwner* supervisor, actor& object);
    void DoCommand(int32_t command, intptr_t extra = 0) override;

  protected:
    void FinishValues(int32_t command) override;

  private:
    CControl& Box(int32_t item) const;

    ObjectRef<actor> object;
    const PropertyView* view = nullptr;
};

class CFigureOptions : public CNamedObjectDialog {
  public:
    void Init(CDirectorOwner* supervisor, figure& object);

  protected:
    void FinishValues(int32_t command) override;

  private:
    ObjectRef<figure> object;
};

// A morph target for the current actor, out of a geometry file.
class CAddTargetDlog : public CNamedObjectDialog {
  public:
    void Init(CDirectorOwner* supervisor);
    void DoCommand(int32_t command, intptr_t extra = 0) override;

  protected:
    void FinishValues(int32_t command) override;

  private:
    std::string path;
};
