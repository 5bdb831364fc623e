#include "tavex/ui/panes/inplace_number_editors.h"

#include "platform/ui.h"
#include "tavex/app/testing/open_program.h"

struct InPlaceEditors : OpenProgram {
    static constexpr Rect kPlace = {200, 200, 220, 264};
    static void Type(const char* keys) { host::HostScript((std::string("wait\n") + keys).c_str()); }
};

TEST_F(InPlaceEditors, TakeWhatIsInRange) {
    int32_t frame = 5;
    Type("text \"12\"\nkey tab\n");
    EXPECT_TRUE(EditInPlace(kPlace, frame, 1, 20));
    EXPECT_EQ(frame, 12);
    Type("text \"99\"\nkey return\nwait\nkey return\nwait\nkey escape\n");  // the second one closes the complaint
    EXPECT_FALSE(EditInPlace(kPlace, frame, 1, 20));
    EXPECT_EQ(frame, 12);
    Type("click 230 210\ntext \"7\"\nkey return\n");  // the second half of the double click that opens the field
    EXPECT_TRUE(EditInPlace(kPlace, frame, 1, 2000));
    EXPECT_EQ(frame, 7);

    float angle = 0;
    Type("text \"-2.5\"\nkey return\n");
    EXPECT_TRUE(EditInPlace(kPlace, angle, -10.0f, 10.0f));
    EXPECT_EQ(angle, -2.5f);
    Type("text \"-2.5\"\nkey return\n");
    EXPECT_TRUE(EditInPlace(kPlace, angle, -10.0f, 10.0f)) << "typed again, to keep it here";
    Type("click 400 400\n");
    EXPECT_FALSE(EditInPlace(kPlace, angle, -10.0f, 10.0f)) << "only looked at";
    EXPECT_EQ(host::HostScriptFailure(), "");
}

TEST_F(InPlaceEditors, ACommandTakesWhatWasTypedAndComesAfterIt) {
    int32_t frame = 5;
    Type("text \"12\"\nkey ctrl+a\nkey ctrl+s\n");
    EXPECT_TRUE(EditInPlace(kPlace, frame, 1, 20));
    EXPECT_EQ(frame, 12);
    EventRecord next;
    ASSERT_TRUE(GetNextEvent(keyDownMask, &next));
    EXPECT_EQ(char(next.message), 's');
    EXPECT_TRUE(next.modifiers & cmdKey);

    Type("text \"99\"\nkey ctrl+s\nwait\nkey escape\nwait\nkey escape\n");  // not after a complaint
    EXPECT_FALSE(EditInPlace(kPlace, frame, 1, 20));
    EXPECT_FALSE(GetNextEvent(keyDownMask, &next));
}
