// Asked before a plug-in brings a model into the scene: how it is cleaned and placed.
#pragma once

#include "tavex/interchange/suite3d_import.h"
#include "tavex/ui/support/view_dialog.h"

struct x_CPropOptions {
    static constexpr ViewName kView = {"PropOptions", 88};
    enum { kNormalize = 6, kSizePercent, kIsMoved, kX, kY, kZ };
    struct Values : ImportOptions {
        bool isMoved;
        float x, y, z;
    };
    static constexpr ValueItem<Values> kValues[] = {{4, &Values::centre},
                                                    {5, &Values::setOnFloor},
                                                    {kNormalize, &Values::normalize},
                                                    {kSizePercent, &Values::sizePercent},
                                                    {kIsMoved, &Values::isMoved},
                                                    {kX, &Values::x},
                                                    {kY, &Values::y},
                                                    {kZ, &Values::z},
                                                    {13, &Values::weldVertices},
                                                    {14, &Values::orientToNormals},
                                                    {15, &Values::reverseWinding},
                                                    {16, &Values::flipU},
                                                    {17, &Values::flipV}};
};

class CPropOptions : public CViewDialog<x_CPropOptions> {
  public:
    void Init(CDirectorOwner* supervisor, ImportOptions& options);
    bool Validate() override;

  protected:
    void DefaultValues(Values& values) override;
    void ValueChanged(const ItemValue& value, int32_t item) override { FollowSwitches(); }
    void StoreValues(const Values& values) override;

  private:
    void FollowSwitches();

    ImportOptions* options = nullptr;
};
