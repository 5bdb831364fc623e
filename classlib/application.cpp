#include "classlib/application.h"

#include <charconv>

#include "classlib/failure.h"
#include "classlib/text.h"
#include "classlib/view_loader.h"
#include "macshim/toolbox.h"

CApplication* gApplication = nullptr;
CBartender* gBartender = nullptr;
uint32_t gSleepTime = kNormalSleep;
bool gInBackground = false;

bool IsKeyHeld(int keyCode) {
    KeyMap keys;
    GetKeys(keys);
    return IsKeyIn(keys, keyCode);
}

void SetWatchCursor() {
    if (Cursor** watch = GetCursor(4)) SetCursor(*watch);
}

// ---- Switchboard
// ------------------------------------------------------------------------------------------------------

bool CSwitchboard::ProcessEvent() {
    EventRecord event;
    if (GetEvent(event))
        DispatchEvent(event);
    else
        Idle();
    return true;
}

bool CSwitchboard::GetEvent(EventRecord& event) {
    const uint32_t sleep = gSleepTime;
    gSleepTime = kNormalSleep;
    return WaitNextEvent(everyEvent, &event, sleep, nullptr);
}

void CSwitchboard::DispatchEvent(const EventRecord& event) {
    CWindow* window = event.what == updateEvt || event.what == activateEvt
                          ? WindowObject(reinterpret_cast<WindowPtr>(event.message))
                          : nullptr;
    switch (event.what) {
        case mouseDown: return gDesktop->DispatchClick(event);
        case keyDown:
        case autoKey:
        case keyUp: return DoKeyEvent(event);
        case updateEvt:
            if (window) window->Update();
            return;
        case activateEvt:
            if (window) event.modifiers& activeFlag ? window->Activate() : window->Deactivate();
            return;
        default: return;
    }
}

void CSwitchboard::DoKeyEvent(const EventRecord& event) {
    const int16_t character = event.message & 0xFF, code = event.message >> 8 & 0xFF;
    if (event.what == keyDown && event.modifiers & cmdKey) {
        gBartender->UpdateAllMenus();
        const int32_t choice = MenuKey(character);
        if (choice) return gGopher->DoCommand(gBartender->CommandOf(choice));
    }
    if (event.what == keyDown) gGopher->DoKeyDown(character, code, &event);
    if (event.what == autoKey) gGopher->DoAutoKey(character, code, &event);
    if (event.what == keyUp) gGopher->DoKeyUp(character, code, &event);
}

void CSwitchboard::Idle() {
    IdleFocusedText();
    gApplication->Idle();
}

// ---- Menus
// ------------------------------------------------------------------------------------------------------------

void CBartender::ReadMenuBar(int16_t id) {
    Handle bar = GetNewMBar(id);
    if (!bar) FailResError(bar);
    SetMenuBar(bar);
    int16_t count = 0;
    memcpy(&count, *bar, sizeof count);
    for (int16_t i = 0; i < count; ++i) {
        int16_t menuId = 0;
        memcpy(&menuId, *bar + 2 * (i + 1), sizeof menuId);
        ReadMenu(menuId);
    }
    DrawMenuBar();
}

// Cuts the command numbers off the texts, and brings in the sub-menus that the items name.
void CBartender::ReadMenu(int16_t id) {
    MenuHandle menu = GetMenuHandle(id);
    if (!menu) return;
    for (size_t i = 0; i < (*menu)->items.size(); ++i) {
        MenuItem& item = (*menu)->items[i];
        const Item place{id, int16_t(i + 1)};
        const size_t mark = item.text.rfind('#');
        int32_t command = 0;
        if (mark != std::string::npos &&
            std::from_chars(item.text.data() + mark + 1, item.text.data() + item.text.size(), command).ec ==
                std::errc()) {
            item.text.resize(mark);
            while (!item.text.empty() && item.text.back() == ' ') item.text.pop_back();
            items[command] = place;
            codes[id << 16 | place.item] = command;
        }
        if (item.key != kSubMenuKey || GetMenuHandle(item.mark)) continue;
        if (MenuHandle sub = GetMenu(item.mark)) {
            InsertMenu(sub, kHierarchicalMenu);
            ReadMenu(item.mark);
        }
    }
}

std::optional<CBartender::Item> CBartender::Find(int32_t command) const {
    if (command < 0) return Item{int16_t(-command >> 16), int16_t(-command & 0xFFFF)};
    const auto found = items.find(command);
    return found == items.end() ? std::nullopt : std::optional(found->second);
}

void CBartender::UpdateAllMenus() {
    for (const auto& [command, item] : items) {
        if (exempt.contains(command)) continue;
        MenuHandle menu = GetMenuHandle(item.menu);
        if (!menu) continue;
        DisableItem(menu, item.item);
        if ((*menu)->items[item.item - 1].key != kSubMenuKey) CheckItem(menu, item.item, false);
    }
    if (gGopher) gGopher->UpdateMenus();
}

void CBartender::Enable(int32_t command) {
    if (const auto item = Find(command)) EnableItem(GetMenuHandle(item->menu), item->item);
}

void CBartender::Disable(int32_t command) {
    if (const auto item = Find(command)) DisableItem(GetMenuHandle(item->menu), item->item);
}

void CBartender::Check(int32_t command, bool on) {
    if (const auto item = Find(command)) CheckItem(GetMenuHandle(item->menu), item->item, on);
}

bool CBartender::IsEnabled(int32_t command) const {
    const auto item = Find(command);
    MenuHandle menu = item ? GetMenuHandle(item->menu) : nullptr;
    return menu && (*menu)->enabled && (*menu)->items[item->item - 1].enabled;
}

void CBartender::EnableMenu(int16_t menuId, bool on) {
    MenuHandle menu = GetMenuHandle(menuId);
    if (!menu) return;
    on ? EnableItem(menu, 0) : DisableItem(menu, 0);
}

void CBartender::SetItemText(int32_t command, const Str255 text) {
    if (const auto item = Find(command)) SetMenuItemText(GetMenuHandle(item->menu), item->item, text);
}

void CBartender::AppendItem(int16_t menuId, const Str255 text, int32_t command) {
    MenuHandle menu = GetMenuHandle(menuId);
    if (!menu) return;
    static const Str255 blank = {1, ' '};
    AppendMenu(menu, blank);
    const int16_t item = CountMItems(menu);
    SetMenuItemText(menu, item, text);
    if (command == -1) return;
    items[command] = {menuId, item};
    codes[menuId << 16 | item] = command;
}

void CBartender::ClearMenu(int16_t menuId) {
    MenuHandle menu = GetMenuHandle(menuId);
    if (!menu) return;
    while (CountMItems(menu) > 0) DeleteMenuItem(menu, 1);
    std::erase_if(items, [menuId](const auto& entry) { return entry.second.menu == menuId; });
    std::erase_if(codes, [menuId](const auto& entry) { return entry.first >> 16 == menuId; });
}

int32_t CBartender::CommandOf(int32_t choice) const {
    const auto found = codes.find(choice);
    return found == codes.end() ? -choice : found->second;
}

int16_t CBartender::MenuOf(int32_t command) const {
    const auto item = Find(command);
    return item ? item->menu : 0;
}

// ---- Application
// ------------------------------------------------------------------------------------------------------

CApplication::CApplication() {
    gApplication = this;
    gGopher = this;
}

CApplication::~CApplication() {
    lastTask.reset();
    DeleteDirectors();
    condemned.clear();
    SetGrowZone(nullptr);
    FreeReserve();
    desktop.reset();
    if (gBartender == bartender.get()) gBartender = nullptr;
    if (gDecorator == decorator.get()) gDecorator = nullptr;
    if (gApplication == this) gApplication = nullptr;
    gGopher = nullptr;
}

void CApplication::Init(int16_t, Size rainyDay, Size) {
    reserveSize = rainyDay;
    CheckReserve();
    SetGrowZone(HelpWithMemory);
    decorator = std::make_unique<CDecorator>();
    gDecorator = decorator.get();
    bartender = std::make_unique<CBartender>();
    gBartender = bartender.get();
    RegisterViewClasses();
    MakeDesktop();
    gDesktop = desktop.get();
    MakeSwitchboard();
    SetUpFileParameters();
    SetUpMenus();
    RegisterClassFactories();
    GetCursor(4);  // the watch is there when memory is short
}

void CApplication::MakeSwitchboard() {
    switchboard = std::make_unique<CSwitchboard>();
}

void CApplication::MakeDesktop() {
    desktop = std::make_unique<CDesktop>();
}

void CApplication::SetUpMenus() {
    gBartender->ReadMenuBar(1);
}

void CApplication::Run() {
    int16_t message = 0, count = 0;
    CountAppFiles(&message, &count);
    phase = Phase::Running;
    for (int16_t i = 1; i <= count; ++i) {
        AppFile file;
        GetAppFiles(i, &file);
        SFReply reply;
        reply.good = true;
        reply.fType = file.fType;
        reply.vRefNum = file.vRefNum;
        memcpy(reply.fName, file.fName, sizeof reply.fName);
        try {
            OpenDocument(reply);
        } catch (...) {
            ReportFailure();
        }
        ClrAppFiles(i);
    }
    StartUpAction(count);
    while (phase != Phase::Quitting) ProcessOneEvent();
}

void CApplication::ProcessOneEvent() {
    ++depth;
    AtEnd finish([this] {
        if (--depth == 0) condemned.clear();
    });
    try {
        switchboard->ProcessEvent();
        if (depth == 1 && !desktop->FrontWindowIsModal()) EventDone();
    } catch (const CException& failure) {
        ReportFailure(failure);
    } catch (const std::exception&) {
        ReportFailure();
    }
}

void CApplication::FreeLater(std::unique_ptr<CWindow> window) {
    if (depth > 0) condemned.push_back(std::move(window));
}

void CApplication::Quit() {
    if (CloseAllWindows()) phase = Phase::Quitting;
}

void CApplication::Suspend() {
    gInBackground = true;
    SuspendDirectors();
    ForceNextPrepare();
}

void CApplication::Resume() {
    gInBackground = false;
    ResumeDirectors();
    ForceNextPrepare();
}

void CApplication::DoCommand(int32_t command, intptr_t) {
    if (command == cmdQuit) Quit();
}

void CApplication::UpdateMenus() {
    if (gDesktop->FrontWindowIsModal()) return;
    for (int32_t command : {cmdQuit, cmdOpen, cmdAbout}) gBartender->Enable(command);
}

void CApplication::UpdateWindows() {
    EventRecord event;
    while (GetNextEvent(updateMask, &event))
        if (CWindow* window = WindowObject(reinterpret_cast<WindowPtr>(event.message)))
            window->Update();
        else
            return;  // a dialog's own update: its loop answers it
}

void CApplication::SetLastTask(CTask* task) {
    if (task && task == lastTask.get()) {
        task->undone = false;
        return;
    }
    if (lastTask) TaskGone(lastTask.get());
    lastTask.reset(task);
    if (task) task->undone = false;
}

void CApplication::Undo() {
    if (!lastTask) return;
    CTask* task = lastTask.get();
    const bool redo = task->undone;
    task->undone = !redo;
    redo ? task->Redo() : task->Undo();
}

void CApplication::CheckReserve() {
    if (reserve || reserveSize <= 0) return;
    reserve = NewHandle(reserveSize);
    if (!reserve) Failure(memFullErr, 0);
}

// Asked by the Toolbox before it refuses memory; it then tries again.
int32_t CApplication::HelpWithMemory(Size needed) {
    const bool hasFreed = gApplication->MemoryShortage(needed) || gApplication->reserve;
    gApplication->FreeReserve();
    return hasFreed ? needed : 0;
}

void CApplication::FreeReserve() {
    if (reserve) DisposeHandle(reserve);
    reserve = nullptr;
}
