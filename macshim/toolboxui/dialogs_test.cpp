#include "macshim/files/paths_and_volumes.h"
#include "macshim/toolboxui/testing/program.h"
#include "macshim/utilities/trap_patches.h"
#include "platform/testing/temporary_folder.h"

namespace {

// Resources as they stand in memory.
class Data {
  public:
    Data& Words(std::initializer_list<int> values) {
        for (const int value : values) bytes.append({char(value), char(value >> 8)});
        return *this;
    }
    Data& Long(uint32_t value) { return Words({int(value & 0xFFFF), int(value >> 16)}); }
    Data& Byte(int value) {
        bytes += char(value);
        return *this;
    }
    Data& Text(std::string_view text) {
        Byte(int(text.size()));
        bytes += text;
        return *this;
    }
    Data& Item(int type, const Rect& box, std::string_view text) {
        Long(0).Words({box.top, box.left, box.bottom, box.right}).Byte(type).Text(text);
        if (text.size() % 2) Byte(0);
        return *this;
    }
    void Add(ResType type, int16_t id) const {
        Handle handle = nullptr;
        PtrToHand(bytes.data(), &handle, Size(bytes.size()));
        AddResource(handle, type, id, PString(""));
    }

  private:
    std::string bytes;
};

struct DialogTest : ProgramTest {
    DialogTest() {
        CreateResFile(PString(folder.Windows("test.rsr")));
        file = OpenResFile(PString(folder.Windows("test.rsr")));
        Data().Words({100, 200, 250, 560, 10, 0x5555}).Add('ALRT', 10);
        Data()
            .Words({3})
            .Item(4, {}, "Save")
            .Item(4, {}, "Don't Save")
            .Item(4, {}, "Cancel")
            .Item(8 + 128, {}, "Save changes to \"^0\"? Changes that are not saved are lost.")
            .Add('DITL', 10);
        Data()
            .Words({120, 300, 320, 640, 5})
            .Byte(1)
            .Byte(0)
            .Byte(1)
            .Byte(0)
            .Long(0)
            .Words({20})
            .Text("Light Properties")
            .Add('DLOG', 20);
        Data()
            .Words({5})
            .Item(4, {160, 240, 184, 324}, "OK")
            .Item(4, {160, 144, 184, 228}, "Cancel")
            .Item(16, {16, 80, 40, 324}, "Light 1")
            .Item(5, {56, 80, 80, 324}, "Cast shadows")
            .Item(8 + 128, {16, 16, 40, 76}, "Name")
            .Item(0 + 128, {100, 80, 140, 120}, "")
            .Add('DITL', 20);
    }

    host::TemporaryFolder folder;
    int16_t file = -1;
};

}  // namespace

TEST_F(DialogTest, AlertsShowTheirTextAndAnswerByNumber) {
    ParamText(PString("leap %s.TV3"), nullptr, nullptr, nullptr);
    host::HostScript("wait\nexpect text \"leap %s.TV3\"\nshot build/pictures/toolbox_alert.png\nkey return");
    EXPECT_EQ(CautionAlert(10, nullptr), 1);
    host::HostScript("key escape\nwait\npress \"Don't Save\"");
    EXPECT_EQ(CautionAlert(10, nullptr), 2);
    EXPECT_EQ(host::HostScriptFailure(), "");
    EXPECT_EQ(NoteAlert(99, nullptr), -1);
    EXPECT_EQ(FrontWindow(), nullptr);
}

TEST_F(DialogTest, DialogsHaveTextsBoxesAndItemsOfTheirOwn) {
    const DialogPtr dialog = GetNewDialog(20, nullptr, kInFront);
    ASSERT_NE(dialog, nullptr);
    static int drawn;
    drawn = 0;
    int16_t type;
    Handle handle;
    Rect box;
    GetDialogItem(dialog, 6, &type, &handle, &box);
    const UserItemProc draw = [](DialogPtr, int16_t item) { drawn = item; };
    SetDialogItem(dialog, 6, type, reinterpret_cast<Handle>(draw), &box);

    host::HostScript(R"(wait
                        shot build/pictures/toolbox_dialog.png
                        text "Key Light"
                        press "Cast shadows")");
    HideWindow(dialog);  // it comes back when it is to be answered
    int16_t hit = 0;
    while (hit != 4) ModalDialog(nullptr, &hit);  // every key in an editable text is a hit of its own
    EXPECT_EQ(drawn, 6);
    GetDialogItem(dialog, 3, &type, &handle, &box);
    Str255 text;
    GetDialogItemText(handle, text);
    EXPECT_EQ(TextOf(text), "Key Light");

    // A number is chosen as a whole.
    SetDialogItemText(handle, PString("-0.500"));
    host::HostScript(R"(wait
                        origin "Light Properties"
                        click 100 50 2
                        text "2"
                        key return)");
    for (hit = 0; hit != 1;) ModalDialog(nullptr, &hit);
    GetDialogItemText(handle, text);
    EXPECT_EQ(TextOf(text), "2");

    // An alert in front of a dialog leaves it as it was.
    host::HostScript("wait\nkey return\nwait\nkey return");
    EXPECT_EQ(NoteAlert(10, nullptr), 1);
    ModalDialog(nullptr, &hit);
    EXPECT_EQ(hit, 1);
    DisposeDialog(dialog);
    GetDialogItem(dialog, 1, &type, &handle, &box);
    EXPECT_EQ(type, 0);
    EXPECT_EQ(host::HostScriptFailure(), "");
}

TEST_F(DialogTest, MenusAreReadShownAndChosen) {
    const auto menu = [](int16_t id, const char* title, const char* items) {
        const MenuHandle made = NewMenu(id, PString(title));
        AppendMenu(made, PString(items));
        return made;
    };
    const MenuHandle more = menu(152, "Import", "BVH Motion...;Sound...");
    InsertMenu(more, kHierarchicalMenu);
    InsertMenu(menu(1, "App", "About..."), 0);
    const MenuHandle fileMenu = menu(2, "File", "New/N;Open.../O;-;(Revert;Import;-;Quit/Q");
    SetItemCmd(fileMenu, 5, kSubMenuKey);
    SetItemMark(fileMenu, 5, 152);
    InsertMenu(fileMenu, 0);
    const MenuHandle edit = menu(3, "Edit", "Undo/Z;-;Cut/X");
    InsertMenu(edit, 0);
    DrawMenuBar();
    EXPECT_EQ(CountMItems(fileMenu), 7);
    EXPECT_EQ(MenuKey('q'), 2 << 16 | 7);
    EXPECT_EQ(MenuKey('r'), 0);

    std::vector<int32_t> choices;
    Run(R"(menu "File" "Import" "Sound..."
           wait
           menu "Edit" "Cut"
           key a
           wait
           key alt+e
           key down
           key return
           wait
           close
           close
           wait)",
        [&](const EventRecord& event) {
            WindowPtr window;
            if (event.what == mouseDown && FindWindow(event.where, &window) == inMenuBar)
                choices.push_back(MenuSelect(event.where));
            if (event.what == keyDown) choices.push_back(event.message & 0xFF);
            for (int i = 0; i < 10; ++i) Button();  // finds keys, which come after the choice made before them
            // Texts with signs of their own come in by SetMenuItemText and show at the next opening.
            SetMenuItemText(edit, 1, PString("Undo a/b (left)"));
        });
    EXPECT_THAT(choices, testing::ElementsAre(152 << 16 | 2, 3 << 16 | 3, 'a', 3 << 16 | 1, 2 << 16 | 7, 2 << 16 | 7));

    host::HostScript("wait dialog \"Undo\"\nexpect text \"Undo a/b (left)\"\npress \"Cut\"");
    EXPECT_EQ(PopUpMenuSelect(edit, 300, 300, 1), 3 << 16 | 3);
    SetMenuItemText(edit, 1, PString("-"));
    EXPECT_FALSE((*edit)->items[0].IsSeparator()) << "a name is no line";
}

TEST_F(DialogTest, FilesAnswerAsVolumeDirectoryAndName) {
    static const FileTypeEntry types[] = {{'TV3F', {'T', 'V', '3'}, "Tavex 3.0 file        (*.TV3)"}, {}};
    MSH_Set_MacWin(types, nullptr);
    folder.Write("leap.TV3");
    folder.Write("notes.txt");
    *toolboxGlobals.CurDirStore = RegisterDirectory(folder.Windows() + "\\");

    const OSType wanted = 'TV3F';
    MSH_SF_String(1, -1, &wanted);
    host::HostScript("wait dialog \"Tavex 3.0 file (*.TV3)\"\ntext \"leap.tv3\"\nkey return");
    SFReply reply;
    SFGetFile({}, PString("Open Scene"), nullptr, 1, &wanted, nullptr, &reply);
    EXPECT_TRUE(reply.good);
    EXPECT_EQ(reply.fType, wanted);
    char path[kPathSize];
    EXPECT_EQ(MSH_FSpec(reply.vRefNum, reply.fName, path), noErr);
    EXPECT_EQ(std::string(path), folder.Windows("leap.TV3"));

    host::HostScript("wait dialog \"Save\"\nkey escape");
    StandardFileReply save;
    StandardPutFile(PString("Save Scene"), PString("new"), &save);
    EXPECT_FALSE(save.sfGood);
    EXPECT_EQ(host::HostScriptFailure(), "");
    MSH_Set_MacWin(nullptr, nullptr);
}

TEST_F(DialogTest, AProgramMayReplaceTheCallsOfWindowsMenusEventsAndDialogs) {
    for (const uint16_t trap : {0xA80B, 0xA860, 0xA913, 0xAA45, 0xA92D, 0xA938, 0xA974})
        EXPECT_NE(GetTrapAddress(trap), -1) << trap;
    constexpr uint16_t kModalDialog = 0xA991;
    const intptr_t own = GetTrapAddress(kModalDialog);
    SetTrapAddress(reinterpret_cast<ProcPtr>(+[](ModalFilterProc, int16_t* item) { *item = 7; }), kModalDialog);
    int16_t item = 0;
    ModalDialog(nullptr, &item);
    SetTrapAddress(reinterpret_cast<ProcPtr>(own), kModalDialog);
    EXPECT_EQ(item, 7);
}
