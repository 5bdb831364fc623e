#include "kelidra/shell/widgets/testing/widget_bench.h"

namespace kelidra {
namespace {

constexpr EventCode kEvent = 7;

struct Widgets : ::testing::Test, WidgetBench {
    // The only widget of an open panel: row 1.
    template <typename Widget>
    Widget& Opened(WidgetType type, const char* caption = "Name") {
        Widget* widget = panel->Add<Widget>(type, caption, 2, owner, kEvent);
        panels->OpenPanel(panel);
        Settle();
        return *widget;
    }
    void Type(std::initializer_list<int> keys) {
        for (const int key : keys) {
            gadgets.KeyDown(key, 1, 0);
            gadgets.KeyUp(key, 1, 0);
        }
    }
    bool IsShown(const CWidget& widget) { return std::ranges::count(scene.DisplayList(), widget.object.get()); }

    CPanel* panel = panels->AddPanel("Panel", 1, owner, kEvent);
    std::vector<WidgetEvent>& reports = owner->reports;
};

TEST_F(Widgets, TwoButtonsOnOnePlateAndASwitch) {
    panel->AddWidget(WidgetType::BiBool, "Yes No", 3, owner, kEvent);
    auto& toggle = Opened<CBooleanWidget>(WidgetType::Boolean);
    for (const host::POINT place : {InRow(1, 100), InRow(1, 150), InRow(2, 9), InRow(2, 9), InRow(5, 9)}) Click(place);
    toggle.enabled = false;
    Click(InRow(2, 9));

    std::vector<std::pair<uint32_t, bool>> heard;
    for (const WidgetEvent& report : reports) heard.emplace_back(report.id, report.on);
    EXPECT_EQ(heard, (decltype(heard){{3, true}, {3, false}, {2, true}, {2, false}}));
}

TEST_F(Widgets, ASliderStepsFollowsADragAndStopsAtItsEnd) {
    auto& slider = Opened<CSliderWidget>(WidgetType::Slider);
    Click(InRow(1, 20));
    EXPECT_FLOAT_EQ(reports.back().value, 0.4f);
    Drag(InRow(1, 80), InRow(3, 150));
    EXPECT_NEAR(reports.back().value, 0.75f, 0.005f);
    Drag(InRow(1, 150), InRow(1, 390));
    EXPECT_EQ(slider.value, 1);

    slider.SetCaption("SYMMETRY");
    EXPECT_FALSE(slider.Randomise());
}

TEST_F(Widgets, PickersReportOnceOnRelease) {
    panel->AddWidget(WidgetType::Picker, "", 3, owner, kEvent);
    Opened<CColorPickerWidget>(WidgetType::PickRgb);
    Drag(InRow(1, 20), InRow(1, 50));
    Drag(InRow(2, 50, 5), InRow(2, -50, 60));  // to the corner of the fullest red
    Click(InRow(2, 100, 30));                  // half as bright
    ASSERT_EQ(reports.size(), 3u);
    EXPECT_NEAR(reports[0].value, 0.25f, 0.005f);
    EXPECT_EQ(PackPixel(kFormat565, reports[1].colour), 0xF800);
    EXPECT_NEAR(reports[2].colour.red, 128, 2);
}

TEST_F(Widgets, AComboStopsAtBothEnds) {
    auto& combo = Opened<CComboWidget>(WidgetType::Combo);
    combo.AddItem("One");
    combo.AddItem("Two");
    for (const int x : {20, 230, 230, 100, 20}) Click(InRow(1, x));
    ASSERT_EQ(reports.size(), 2u);
    EXPECT_EQ(reports[0].index, 1);
    EXPECT_EQ(reports[1].index, 0);
}

TEST_F(Widgets, AnEditHasTheKeysUntilEnterAndAgainInTheNextDialog) {
    auto& edit = Opened<CEditWidget>(WidgetType::Edit, "X");
    Type({'Q'});
    Click(InRow(1, 50));
    Type({host::VK_BACK, host::VK_BACK, 'A', 'B', host::VK_OEM_5, host::VK_NUMPAD0 + 7, host::VK_RETURN, 'Q'});
    ASSERT_EQ(reports.size(), 1u);
    EXPECT_EQ(reports[0].text, "Ab7");

    panels->ClosePanel();
    panels->OpenPanel(panel);
    panels->SetFocusWidget(&edit);
    for (int i = 0; i < 20; ++i) Type({'Z'});
    Type({host::VK_ESCAPE});
    EXPECT_EQ(edit.caption, "Zzzzzzzzzzzzzzzz") << "the first letter takes the place of the old name";
    EXPECT_EQ(reports.size(), 1u);
}

TEST_F(Widgets, TheTitleMovesAndClosesThePanel) {
    auto& button = Opened<CButtonWidget>(WidgetType::Button);
    Drag(InRow(0, 50), InRow(0, 50, 400), MouseButton::Right);
    EXPECT_EQ(hook.position.z, 0) << "never behind the scenery";
    Drag(InRow(0, 50), InRow(2, 20));
    EXPECT_TRUE(hook.position.IsWithin({30 - kPanelLeft, -2 * kRow - kPanelTop, 0}, 0.5f));
    EXPECT_TRUE(reports.empty());

    Click(InRow(2, 200));
    EXPECT_FALSE(panels->OpenedPanel() || IsShown(*panel) || IsShown(button));
    ASSERT_EQ(reports.size(), 1u);
    EXPECT_FALSE(reports[0].open);
}

TEST_F(Widgets, SuspensionsNestAndEndADrag) {
    auto& slider = Opened<CSliderWidget>(WidgetType::Slider);
    Mouse(host::HostInput::Down, InRow(1, 100));
    Frames();
    panels->Suspend();
    EXPECT_EQ(slider.dragButton, MouseButton::None);
    Mouse(host::HostInput::Up, InRow(1, 100));
    panels->Suspend();
    panels->Resume();
    EXPECT_FALSE(IsShown(slider));
    panels->Resume();
    EXPECT_TRUE(IsShown(slider));
}

TEST_F(Widgets, AnEntryOpensItsPanelAndTakesItAlongWhenItGoes) {
    CPanel* tab = tabs->AddPanel("Tab", 10, nullptr, kNoEvent);
    auto* first = tab->Add<CButtonListWidget>(WidgetType::ButtonList, "First", 11, owner, kEvent);
    auto* second = tab->Add<CButtonListWidget>(WidgetType::ButtonList, "Second", 12, owner, kEvent);
    auto* slider = first->SubPanel()->Add<CSliderWidget>(WidgetType::Slider, "Slider", 13, owner, kEvent);
    slider->SetValue(0.2f);
    tabs->OpenPanel(tab);
    Settle();

    const host::POINT firstEntry = {50, kPanelTop + kRow + 9};
    Click(firstEntry);
    Click(firstEntry);
    EXPECT_EQ(panels->OpenedPanel(), first->SubPanel());
    EXPECT_EQ(reports.size(), 1u);

    tab->RemoveWidgetByName("FIRST");
    EXPECT_FALSE(panels->OpenedPanel() || panels->FindPanel(11) || IsShown(*slider));
    Frames();
    Click(firstEntry);
    EXPECT_EQ(panels->OpenedPanel(), second->SubPanel()) << "it has moved up";

    EXPECT_EQ(panel->AddWidget(WidgetType::Slider, "Again", 14, owner, kEvent), slider);
    EXPECT_EQ(slider->value, 0.2f);
}

}  // namespace
}  // namespace kelidra
