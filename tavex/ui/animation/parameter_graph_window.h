// A window with the graph of one parameter of an element. Several can be open; the one opened first follows the current
// element and its current parameter.
#pragma once

#include "classlib/director.h"
#include "tavex/scene/object_ref.h"

class CChannel;
class CGraphSizer;
class CInterfaceElement;
class CParmGraphView;
class CPopupPane;
class CTextElement;
class TUIDoc;
class actor;

class CParmGraphWindow : public CFloatDirector {
  public:
    ~CParmGraphWindow() override;
    void Init(CDirectorOwner* supervisor) override;

    void SetActor(actor* shown);
    void SetChannel(CChannel* shown);
    actor* GetActor() const { return object; }
    CChannel* GetChannel() const;
    CParmGraphView* View() const { return view; }
    void Refresh(bool showAll);  // of the values, or what was seen before
    void FollowCurrentActor();   // and its current parameter
    void FollowScene();          // what is shown may have another name, or another sound
    void IdleUpdate();

    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) override;
    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;
    void OpenAt(Point corner) override;
    void CloseWindow(CWindow* closing) override;
    bool Close(bool quitting) override;

  private:
    void BuildStrips();
    void TakeKeyboard();
    void Rescale(bool showAll);
    void FollowTime();
    void GoToKey(bool next);
    void ShowNames();

    TUIDoc* document = nullptr;
    ObjectRef<actor> object;
    CParmGraphView* view = nullptr;
    CGraphSizer *timeBar = nullptr, *valueBar = nullptr;
    CPopupPane* popup = nullptr;
    CTextElement* title = nullptr;
    CInterfaceElement* soundButton = nullptr;
    std::vector<ObjectRef<CChannel>> listed;  // in the pop-up
    std::vector<std::string> shownNames;      // of the element and of these
    float followed = 0;                       // the time that it has last been at
};

// Of the current element. The first window takes it when there is one, unless another one is wanted.
void OpenParameterGraph(TUIDoc& document, bool another);
void UpdateGraphWindows();  // after every drawing of the scene
void FollowInGraph();       // the parameter that was chosen somewhere else
Point FirstGraphPlace();    // stands for: nobody has dragged one yet
