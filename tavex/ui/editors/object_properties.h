// The properties of one object: its name, how it is shown, and what is special to its kind.
#pragma once

#include "tavex/app/commands/document_commands.h"
#include "tavex/scene/object_ref.h"
#include "tavex/ui/support/view_dialog.h"

class CDeformerProp;
class CZoneProp;
class camera;
class light;

// All of them have a name field, `kName`.
template <typename Layout, typename Object>
class CPropertiesDialog : public CViewDialog<Layout> {
  public:
    explicit CPropertiesDialog(Object& shown) : object(&shown) {}

  protected:
    void ValueChanged(const ItemValue& value, int32_t item) override { CheckDialogName(*this, Layout::kName); }
    void FinishValues(int32_t command) override {
        if (object) CViewDialog<Layout>::FinishValues(command);
    }

    ObjectRef<Object> object;
};

// Runs one of them and shows what it has changed.
template <typename Dialog, typename Object>
void AskForProperties(TUIDoc& document, Object& object) {
    Dialog dialog(object);
    dialog.Init(&document);
    if (dialog.RunModal() == cmdCancel || !dialog.IsChanged()) return;
    document.ForgetUndo();  // a button may have begun a step
    document.RebuildFigurePopup();
    FinishChange(document);
}

// A body part.
struct x_CObjectOptions {
    static constexpr ViewName kView = {"ObjectOptions", 152};
    enum { kName = 3, kBends = 8, kAddTarget };
    struct Values {
        std::string name;
        bool visible, bends, castsShadow;
    };
    static constexpr ValueItem<Values> kValues[] = {
        {kName, &Values::name}, {7, &Values::visible}, {kBends, &Values::bends}, {10, &Values::castsShadow}};
};
class CObjectOptions : public CPropertiesDialog<x_CObjectOptions, actor> {
    using CPropertiesDialog::CPropertiesDialog;
    void DefaultValues(Values& values) override;
    void StoreValues(const Values& values) override;
    void ButtonCommand(int32_t command) override;
};

struct x_CPropProperties {
    static constexpr ViewName kView = {"PropProperties", 208};
    enum { kName = 3, kVisible = 7, kShowsOrigin, kSetParent, kAddTarget, kCastsShadow };
    struct Values {
        std::string name;
        bool visible, showsOrigin, castsShadow;
    };
    static constexpr ValueItem<Values> kValues[] = {{kName, &Values::name},
                                                    {kVisible, &Values::visible},
                                                    {kShowsOrigin, &Values::showsOrigin},
                                                    {kCastsShadow, &Values::castsShadow}};
};
class CPropProperties : public CPropertiesDialog<x_CPropProperties, actor> {
    using CPropertiesDialog::CPropertiesDialog;
    void DefaultValues(Values& values) override;
    void StoreValues(const Values& values) override;
    void ButtonCommand(int32_t command) override;
};

struct x_CLightOptions {
    static constexpr ViewName kView = {"LightOptions", 96};
    enum { kName = 4, kSetParent = 16 };
    struct Values {
        std::string name;
        bool animated, castsShadows, isOn, visible, isInfinite, isSpot;
    };
    static constexpr ValueItem<Values> kValues[] = {
        {kName, &Values::name}, {6, &Values::animated},    {7, &Values::castsShadows}, {10, &Values::isOn},
        {11, &Values::visible}, {12, &Values::isInfinite}, {13, &Values::isSpot}};
};
class CLightOptions : public CPropertiesDialog<x_CLightOptions, light> {
    using CPropertiesDialog::CPropertiesDialog;
    void DefaultValues(Values& values) override;
    void StoreValues(const Values& values) override;
    void ButtonCommand(int32_t command) override;
};

struct x_CCameraOptions {
    static constexpr ViewName kView = {"CameraOptions", 112};
    enum { kName = 3 };
    struct Values {
        std::string name;
        bool animated;
    };
    static constexpr ValueItem<Values> kValues[] = {{kName, &Values::name}, {5, &Values::animated}};
};
class CCameraOptions : public CPropertiesDialog<x_CCameraOptions, camera> {
    using CPropertiesDialog::CPropertiesDialog;
    void DefaultValues(Values& values) override;
    void StoreValues(const Values& values) override;
};

struct x_CFigureOptions {
    static constexpr ViewName kView = {"FigureOptions", 144};
    enum { kName = 3 };
    struct Values {
        std::string name;
        bool visible;
    };
    static constexpr ValueItem<Values> kValues[] = {{kName, &Values::name}, {7, &Values::visible}};
};
class CFigureOptions : public CPropertiesDialog<x_CFigureOptions, figure> {
    using CPropertiesDialog::CPropertiesDialog;
    void DefaultValues(Values& values) override;
    void StoreValues(const Values& values) override;
};

// A magnet or a wave.
struct x_CDeformerProperties {
    static constexpr ViewName kView = {"DeformerProperties", 376};
    enum { kName = 3, kRound = 9, kPlane, kAlongAxis, kAlongNormals };
    struct Values {
        std::string name;
        bool visible, isRound, isPlane, alongAxis, alongNormals;
    };
    static constexpr ValueItem<Values> kValues[] = {
        {kName, &Values::name},           {7, &Values::visible},
        {kRound, &Values::isRound},       {kPlane, &Values::isPlane},
        {kAlongAxis, &Values::alongAxis}, {kAlongNormals, &Values::alongNormals}};
};
class CDeformerProperties : public CPropertiesDialog<x_CDeformerProperties, CDeformerProp> {
    using CPropertiesDialog::CPropertiesDialog;
    void DefaultValues(Values& values) override;
    void StoreValues(const Values& values) override;
    void ButtonCommand(int32_t command) override;
};

// Each choice in its pop-up checks a group of the deformed meshes, or takes the check away.
struct x_CSphereZoneProperties {
    static constexpr ViewName kView = {"SphereZoneProperties", 384};
    enum { kName = 3, kGroups = 10, kIsLimited };
    struct Values {
        std::string name;
        bool visible;
    };
    static constexpr ValueItem<Values> kValues[] = {{kName, &Values::name}, {7, &Values::visible}};
};
class CSphereZoneProperties : public CPropertiesDialog<x_CSphereZoneProperties, CZoneProp> {
    using CPropertiesDialog::CPropertiesDialog;
    void DefaultValues(Values& values) override;
    void ValueChanged(const ItemValue& value, int32_t item) override;
    void StoreValues(const Values& values) override;
    void ButtonCommand(int32_t command) override;

    void FillGroups();
    void ShowGroups();
    void ApplyGroups();

    std::vector<bool> isChecked;  // for each item of the pop-up
};

// A morph target for the current actor, out of a geometry file.
struct x_CAddTargetDlog {
    static constexpr ViewName kView = {"AddTargetDlog", 280};
    enum { kName = 3, kFile = 6 };
    struct Values {
        std::string name, file;
    };
    static constexpr ValueItem<Values> kValues[] = {{kName, &Values::name}, {kFile, &Values::file}};
};
class CAddTargetDlog : public CViewDialog<x_CAddTargetDlog> {
    void DefaultValues(Values& values) override;
    void ValueChanged(const ItemValue& value, int32_t item) override { CheckDialogName(*this, kName); }
    void ButtonCommand(int32_t command) override;
    bool Validate() override;
    std::string FilePath() const;  // empty: there is none yet

    std::string folder;  // of the file that was chosen last
};
