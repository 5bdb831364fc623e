// The program: what lives as long as it runs, and the commands that no document answers.
#pragma once

#include <memory>
#include <vector>

#include "classlib/application.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/ui/support/size_listeners.h"

class CFloatDirector;
class CGWorldBuffer;
class CInterfaceManager;
class CStartupScreen;
class TUIDoc;

// At the end of the chain of listeners: refreshes what shows the scene outside its window.
class TUIAppListener : public CSceneListener {
  public:
    int Notify(CUniverse* scene, int code) override;
    int OnObject(CSceneElement* object, int a, int b) override;
};

class TUIApp : public CApplication, public CSizeListenerOwner {
  public:
    TUIApp();
    ~TUIApp() override;

    // ---- application_startup

    void Init();
    void MakeSwitchboard() override;
    void MakeDesktop() override;
    void SetUpFileParameters() override;
    void SetUpMenus() override;
    void ShowStartupText(const std::string& text, const std::string& below);

    // ---- application_commands

    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) override;
    void UpdateMenus() override;
    bool CanUndo() override;
    void TaskGone(CTask* task) override;
    void EventDone() override;
    void Idle() override;

    // ---- application_documents

    void StartUpAction(int16_t documentCount) override;
    void ChooseFile(SFReply& reply) override;
    void CreateDocument() override;
    void OpenDocument(SFReply& reply) override;
    void RevertDocument();
    bool OpenPreferredScene(int kind);
    void SetCurrentDocument(TUIDoc* newDocument);  // null: none
    bool CloseOpenDocument();                      // true when none is open afterwards

    // ---- application_palettes

    bool DoPaletteCommand(int32_t command, intptr_t extra);  // false: none that shows or hides one
    void UpdatePaletteMenus() const;
    void RememberPalettePlaces() const;  // in the preferences
    // Those of what is deleted, and those that show nothing any more.
    void CloseGraphWindowsOfFigure(const figure& object);
    void CloseGraphWindowsOfActor();

    // ---- application_interface

    void SetInterfaceMode(bool on);  // the composited one, or the classic palettes
    // The colours of the view. The answers are 0xRRGGBB.
    void SetForegroundColor(const RGBColor& colour);
    void SetBackgroundColor(const RGBColor& colour);
    void SetShadowColor(const RGBColor& colour);
    void SetGroundColor(const RGBColor& colour);
    uint32_t GetForegroundColor(RGBColor* out) const;
    uint32_t GetBackgroundColor(RGBColor* out) const;
    uint32_t GetShadowColor(RGBColor* out) const;
    uint32_t GetGroundColor(RGBColor* out) const;

    // ---- application_services

    int32_t CleanUp() override;
    void Resume() override;
    bool MemoryShortage(Size bytes) override;
    bool CloseAllWindows() override;
    void AddRenderWindow(CDirector* window);
    void RemoveRenderWindow(CDirector* window);

    TUIDoc* document = nullptr;  // the open one; it deletes itself when it closes
    TUIAppListener listener;
    std::unique_ptr<CGWorldBuffer> viewBuffer;  // every document's view is drawn into it
    std::string closedScene;                    // the file of the last document; empty when it had none

  private:
    void NewDocument(bool withDefaultFigure);
    void GoBackTo(const std::string& scene);  // from one that could not be read
    void ShowDocument();
    void ShowEditingTools();
    bool OpenScene(const FSSpec& spec, OSType type);  // false: what could not be read is missing in it
    bool MakeViewBuffer();
    void UseOffscreenView();
    void ShowStartupScreen();
    void EndStartupScreen(bool timed);
    void HidePalettes();
    void ToggleParameterDials();
    bool IsLibraryShown() const;
    void ToggleLibrary();

    std::unique_ptr<CInterfaceManager> interfaceManager;
    std::unique_ptr<CStartupScreen> startupScreen;
    std::vector<CDirector*> renderWindows;  // they belong to themselves
};

extern TUIApp* gTavex;

// Scenes are known by their type or by the ending of their name.
bool IsSceneFileName(const Str255 name);
bool IsSceneType(OSType type);

// Where palettes stand on a screen of this size before anybody has moved them; three places, from 0.
Point GetPalettePosition(int index);

// Files dropped on a window or handed over by a second start, when their turn has come.
void OpenDroppedFile(SFReply& reply);
