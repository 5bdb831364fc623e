#include "tavex/ui/walk/walk_apply_dialog.h"

#include "classlib/application.h"
#include "classlib/popup.h"
#include "classlib/text.h"
#include "macshim/toolbox.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/deform/curve.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/animation/stoppable_change.h"
#include "tavex/ui/support/centred_alerts.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/popup_menus.h"
#include "tavex/ui/walk/walk_generator.h"

namespace {

constexpr int32_t kView = 288 * 256;
enum DialogItem : int32_t {
    kFirstFrame = kView + 5,
    kLastFrame,
    kFigure,
    kPath,
    kFitSteps = kView + 11,
    kLookAhead,
    kLookAtEnd,
    kLookAtTurn,
    kBlendIn,
    kBlendOut,
    kTurnHead,
    kBlendInFrames,
    kBlendOutFrames,
    kOnTheSpot,
    kCycles = kView + 23,
};

constexpr struct {
    int32_t item;
    bool WalkOptions::*value;
} kBoxes[] = {{kFitSteps, &WalkOptions::fitStepsToPath},
              {kBlendIn, &WalkOptions::blendIn},
              {kBlendOut, &WalkOptions::blendOut},
              {kOnTheSpot, &WalkOptions::onTheSpot}};
constexpr struct {
    int32_t item;
    WalkOptions::Look look;
} kLooks[] = {{kLookAhead, WalkOptions::Look::AlongPath},
              {kLookAtEnd, WalkOptions::Look::EndOfPath},
              {kLookAtTurn, WalkOptions::Look::NextTurn}};

template <typename T>
std::vector<std::string> NamesOf(const std::vector<T*>& objects) {
    std::vector<std::string> names;
    for (const T* object : objects) names.push_back(object->displayName);
    return names;
}

}  // namespace

bool CWalkApplyDialog::IsOn(int32_t item) const {
    return Window()->Find<CControl>(item)->GetValue() != 0;
}

void CWalkApplyDialog::Init(TUIDoc* newDocument, CWalkGenerator& newGenerator) {
    document = newDocument;
    generator = &newGenerator;
    CDirector::Init(document);
    BuildFrom("WalkApplyDialog");
    FillValues();
}

void CWalkApplyDialog::FillValues() {
    for (figure* body : document->figures)
        if (WearerOf(body) == body) figures.push_back(body);  // clothes go along
    document->ForEachActor([this](actor* object) {
        if (auto* path = dynamic_cast<curveProp*>(object)) paths.push_back(path);
    });
    const auto chosen = std::ranges::find(figures, WearerOf(document->currentFigure));
    const int proposed = chosen == figures.end() ? !figures.empty() : int(chosen - figures.begin()) + 1;
    PopupPaneFill(Window()->Find<CPopupPane>(kFigure), NamesOf(figures), proposed);
    PopupPaneFill(Window()->Find<CPopupPane>(kPath), NamesOf(paths), !paths.empty());

    const WalkOptions& options = generator->options;
    constexpr int32_t kFirst = 1, kLast = 120;
    Window()->Find<CIntegerText>(kFirstFrame)->SetNumber(kFirst);
    Window()->Find<CIntegerText>(kLastFrame)->SetNumber(kLast);
    Window()->Find<CIntegerText>(kBlendInFrames)->SetNumber(options.blendInFrames);
    Window()->Find<CIntegerText>(kBlendOutFrames)->SetNumber(options.blendOutFrames);
    Window()->Find<CIntegerText>(kCycles)->SetNumber(int32_t(std::lround(options.cycleCount)));
    for (const auto& box : kBoxes) Window()->Find<CControl>(box.item)->SetValue(options.*box.value);
    if (paths.empty()) Window()->Find<CControl>(kOnTheSpot)->SetValue(1);
    Window()->Find<CControl>(kTurnHead)->SetValue(options.look != WalkOptions::Look::Ahead);
    Window()->Find<CControl>(kLookAhead)->SetValue(1);
    for (const auto& look : kLooks)
        if (look.look == options.look) Window()->Find<CControl>(look.item)->SetValue(1);
    EnableChoices();
}

// On the spot there is nothing ahead to look at.
void CWalkApplyDialog::EnableChoices() {
    const auto enable = [this](int32_t item, bool on) {
        CView* view = Window()->FindItem(item);
        on ? view->Activate() : view->Deactivate();
        view->Refresh();
    };
    const bool followsPath = !IsOn(kOnTheSpot) && !paths.empty();
    enable(kTurnHead, followsPath);
    for (const auto& look : kLooks) enable(look.item, followsPath && IsOn(kTurnHead));
    enable(kCycles, IsOn(kOnTheSpot));
}

void CWalkApplyDialog::ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {
    if (reason == kControlChanged && generator) EnableChoices();
    CDialogDirector::ProviderChanged(provider, reason, info);
}

bool CWalkApplyDialog::ReadRange() {
    constexpr int16_t kNoPath = 168;
    if (!Validate()) return false;
    const int path = Window()->Find<CPopupPane>(kPath)->Menu()->CurrentItem();
    if (!IsOn(kOnTheSpot) && (path == 0 || !paths[size_t(path - 1)]->WorldPath())) {
        NoteAlertCentered(kNoPath);
        return false;
    }
    WalkOptions& options = generator->options;
    generator->SetFrameRange(Window()->Find<CIntegerText>(kFirstFrame)->GetNumber() - 1,
                             Window()->Find<CIntegerText>(kLastFrame)->GetNumber() - 1,
                             document->animController->framesPerSecond);
    options.blendInFrames = Window()->Find<CIntegerText>(kBlendInFrames)->GetNumber();
    options.blendOutFrames = Window()->Find<CIntegerText>(kBlendOutFrames)->GetNumber();
    options.cycleCount = Window()->Find<CIntegerText>(kCycles)->GetNumber();
    for (const auto& box : kBoxes) options.*box.value = IsOn(box.item);
    options.look = WalkOptions::Look::Ahead;
    for (const auto& look : kLooks)
        if (IsOn(kTurnHead) && IsOn(look.item)) options.look = look.look;
    if (!options.onTheSpot) options.path = *paths[size_t(path - 1)]->WorldPath();
    return true;
}

void CWalkApplyDialog::MakeWalk() {
    constexpr int16_t kTitle = 3, kNotPossible = 15;
    const int chosen = Window()->Find<CPopupPane>(kFigure)->Menu()->CurrentItem();
    if (chosen == 0) return;
    bool isMade = false;
    const auto make = [&] {
        generator->SetFigure(figures[size_t(chosen - 1)]);
        isMade = generator->Generate();
    };
    if (!RunStoppable(*document, GetIndexedString(kWalkTexts, kTitle), make)) return;
    document->DoCommand(cmdSceneChanged);
    document->DoCommand(cmdShowParameters);
    document->DoCommand(cmdEvaluateRedraw);
    if (!isMade) ShowWarningText(GetIndexedString(kWalkTexts, kNotPossible));
}

void CWalkApplyDialog::DoCommand(int32_t command, intptr_t extra) {
    if (command != cmdOK) return CDialogDirector::DoCommand(command, extra);
    if (!ReadRange()) return;
    MakeWalk();
    EndDialog(cmdOK, false);
}
