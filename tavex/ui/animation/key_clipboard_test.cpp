#include "tavex/ui/animation/key_clipboard.h"

#include "tavex/app/testing/open_program.h"
#include "tavex/base/dual_strings.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/channels/key_track.h"
#include "tavex/ui/library/library_items.h"

namespace {

struct KeyClipboard : OpenProgram {
    CChannel* Turn(std::string_view part) { return Part(part)->FindChannelById(kRotateYId); }
    void KeyAt(CChannel* channel, int frame, float value) { channel->SetValueAtFrame(value, frame); }
};

TEST_F(KeyClipboard, ValuesGoFromPartToPartAndCanBeTakenBack) {
    document->SelectActor(Part("lShldr"));
    Turn("lShldr")->SetValue(25);
    Do(cmdCopy);
    document->SelectActor(Part("rShldr"));
    EXPECT_TRUE(IsOffered(cmdPaste));
    Do(cmdPaste);
    EXPECT_NEAR(Value("rShldr", kRotateYId), 25, 1e-3f);
    Do(cmdUndo);
    EXPECT_NEAR(Value("rShldr", kRotateYId), 0, 1e-3f);

    // A leg twists about another axis than an arm.
    document->SelectActor(Part("lForeArm"));
    Part("lForeArm")->FindChannelById(kRotateXId)->SetValue(15);
    Do(cmdCopy);
    document->SelectActor(Part("lShin"));
    Do(cmdPaste);
    EXPECT_NEAR(Value("lShin", kRotateYId), 15, 1e-3f);
    EXPECT_NEAR(Value("lShin", kRotateXId), 0, 1e-3f);

    // Only the hip has a dial for its place.
    document->SelectActor(Part("hip"));
    SetValue("hip", kTranslateXId, 0.1f);
    SetValue("hip", kRotateYId, 10);
    Do(cmdCopy);
    document->SelectActor(Part("abdomen"));
    Do(cmdPaste);
    EXPECT_NEAR(Value("abdomen", kRotateYId), 10, 1e-3f);
    EXPECT_EQ(Value("abdomen", kTranslateXId), 0) << "it is torn off";
}

TEST_F(KeyClipboard, KeysKeepTheirDistanceAndInterpolation) {
    document->animController->SetFrameCount(33, false, false);
    CChannel *from = Turn("lShldr"), *to = Turn("rShldr");
    for (int frame : {10, 12, 15}) KeyAt(from, frame, float(frame));
    from->track->SetKeyFlagsAtFrame(12, kLinearKey);

    std::string copied;
    gKeyClipboard.CopyChannelKeys(from, 10, 20, copied);
    EXPECT_EQ(std::ranges::count(copied, '\n'), 3);
    EXPECT_NE(copied.find("\t2\t"), std::string::npos);

    CStringScanner text(copied.c_str());
    gKeyClipboard.pasteStartFrame = 30;
    gKeyClipboard.PasteIntoChannel(to, text);
    EXPECT_NEAR(to->ValueAtFrame(30), 10, 1e-3f);
    EXPECT_NEAR(to->ValueAtFrame(32), 15, 1e-3f) << "what lies behind the end comes to the last frame";

    // A damaged line ends the paste, what came before it stays.
    CStringScanner damaged("x\t0\ty\tLinear\t7\r\nx\tnothing\ty\tStep\t9\r\n");
    gKeyClipboard.pasteStartFrame = 5;
    gKeyClipboard.PasteIntoChannel(to, damaged);
    EXPECT_NEAR(to->ValueAtFrame(5), 7, 1e-3f);
    EXPECT_TRUE(to->track->KeyFlagsAtFrame(5) & kLinearKey);
}

TEST_F(KeyClipboard, KeysGoHomeOrToTheSamePartsOfAnotherFigure) {
    PointerListOf<actor> arms;
    for (const char* name : {"lShldr", "rShldr"}) arms.Append(Part(name));
    const struct {
        const char *text, *what;
        float left, right;
    } cases[] = {
        {"rShldr:7\t0\tyrot\tLinear\t7\r\nlShldr:7\t0\tyrot\tLinear\t8\r\n", "copied from another figure", 8, 7},
        {"rShldr:1\t0\tyrot\tLinear\t3\r\nlShldr:7\t0\tyrot\tLinear\t4\r\n", "copied from both", 8, 3},
    };
    gKeyClipboard.pasteStartFrame = 0;
    for (const auto& c : cases) {
        CStringScanner text(c.text);
        gKeyClipboard.PasteIntoActors(arms, text);
        EXPECT_NEAR(Turn("lShldr")->ValueAtFrame(0), c.left, 1e-3f) << c.what;
        EXPECT_NEAR(Turn("rShldr")->ValueAtFrame(0), c.right, 1e-3f) << c.what;
    }
}

TEST_F(KeyClipboard, KeysOfSeveralFiguresGoToOneEach) {
    actor* const arm = Part("lShldr");
    AddLibraryFigure(*document, {LibraryKind::Figure, "Clothes", "Man's Shirt"});
    actor* const sleeve = Part("lShldr");
    const struct {
        const char *text, *what;
        float arm, sleeve;
    } cases[] = {
        {"lShldr:7\t0\tyrot\tLinear\t7\r\nlShldr:8\t0\tyrot\tLinear\t8\r\n", "of two others", 7, 8},
        {"lShldr:7\t0\tyrot\tLinear\t5\r\n", "of one other", 5, 5},
    };
    PointerListOf<actor> both;
    for (actor* each : {arm, sleeve}) both.Append(each);
    gKeyClipboard.pasteStartFrame = 0;
    for (const auto& c : cases) {
        CStringScanner text(c.text);
        gKeyClipboard.PasteIntoActors(both, text);
        EXPECT_NEAR(arm->FindChannelById(kRotateYId)->ValueAtFrame(0), c.arm, 1e-3f) << c.what;
        EXPECT_NEAR(sleeve->FindChannelById(kRotateYId)->ValueAtFrame(0), c.sleeve, 1e-3f) << c.what;
    }
}

TEST_F(KeyClipboard, ThingsTakeTheKeysOfTheSameThings) {
    const auto hold = [&](const char* name, const char* part) {
        actor* const ball = document->AddBuiltinProp(cmdCreateBall);
        document->ChangeParent(*ball, Part(part), false);
        ball->SetDisplayName(name);
        return ball;
    };
    actor* const apple = hold("Apple", "lHand");
    CChannel* const turn = apple->FindChannelById(kRotateXId);
    turn->SetValue(40);
    std::string copied;
    gKeyClipboard.CopyFigureKeys(document->currentFigure, 0, 0, copied);
    gKeyClipboard.pasteStartFrame = 0;
    const auto paste = [&] {
        CStringScanner text(copied.c_str());
        gKeyClipboard.PasteIntoActors(document->currentFigure->actors, text);
    };
    turn->SetValue(0);
    apple->SetDisplayName("Pear");
    document->ChangeParent(*apple, Part("rHand"), false);
    paste();
    EXPECT_NEAR(turn->GetValue(), 40, 1e-3f) << "it is the one that was copied, whatever it is called by now";

    constexpr struct {
        const char *name, *part;
        bool isSame;
    } kCases[] = {{"Apple", "lHand", true}, {"Apple", "rHand", false}, {"Cup", "lHand", false}};
    for (const auto& c : kCases) {
        AddLibraryFigure(*document, {LibraryKind::Figure, "People", "Slim Figure"});
        CChannel* const other = hold(c.name, c.part)->FindChannelById(kRotateXId);
        paste();
        EXPECT_NEAR(other->GetValue(), c.isSame ? 40 : 0, 1e-3f) << c.name << " in " << c.part;
    }
}

TEST_F(KeyClipboard, ThingsThatAreCalledTheSameTakeTheirOwnKeys) {
    PointerListOf<actor> trays;
    std::string copied;
    gKeyClipboard.pasteStartFrame = 0;
    for (const char* name : {"Box_1", "Tray_1"}) {  // one was made here, the other comes from the library
        actor* const tray = document->AddBuiltinProp(cmdCreateBox);
        tray->SetInternalName(name);
        tray->SetDisplayName("Tray");
        tray->FindChannelById(kRotateXId)->SetValue(trays.GetCount() ? 20.f : 10.f);
        trays.Append(tray);
        gKeyClipboard.CopyActorKeys(tray, 0, 0, copied);
    }
    CStringScanner text(copied.c_str());
    gKeyClipboard.PasteIntoActors(trays, text);
    float turn = 0;
    for (actor* tray : trays) EXPECT_NEAR(tray->FindChannelById(kRotateXId)->GetValue(), turn += 10, 1e-3f);
}

TEST_F(KeyClipboard, ArmsThatAreHeldTakeTheKeysOfFreeOnes) {
    figure& person = *document->currentFigure;
    const auto wrist = [&] {
        document->UpdateAndSolve();
        return MatrixTransformPoint(Part("lHand")->origin, Part("lHand")->displayMatrix);
    };
    Turn("lForeArm")->SetValue(-90);
    const Vector3 bent = wrist();
    std::string copied;
    gKeyClipboard.CopyFigureKeys(&person, 0, 0, copied);
    Turn("lForeArm")->SetValue(0);
    inkyChain* const arm = Part("lHand")->goalOfChain;
    person.BakeChainFromOff(arm, false);
    gKeyClipboard.pasteStartFrame = 0;
    CStringScanner text(copied.c_str());
    gKeyClipboard.PasteIntoActors(person.actors, text);
    EXPECT_LT(Length(wrist() - bent), 0.005f);
    EXPECT_TRUE(arm->IsOn());
}

TEST_F(KeyClipboard, HandsThatHangOnSomethingTakeTheKeysOfOthers) {
    actor& hand = *Part("lHand");
    const auto fingers = [&] {
        document->UpdateAndSolve();
        return MatrixTransformPoint(hand.endPoint, hand.displayMatrix);
    };
    Turn("lForeArm")->SetValue(-90);
    const Vector3 straight = fingers();
    std::string copied;
    gKeyClipboard.CopyActorKeys(&hand, 0, 0, copied);
    Turn("lHand")->SetValue(40);
    document->ChangeParent(hand, document->currentFigure->root, false);
    PointerListOf<actor> rows;
    rows.Append(&hand);
    gKeyClipboard.pasteStartFrame = 0;
    CStringScanner text(copied.c_str());
    gKeyClipboard.PasteIntoActors(rows, text);
    EXPECT_LT(Length(fingers() - straight), 0.001f);
    EXPECT_EQ(hand.parent, document->currentFigure->root);
}

TEST_F(KeyClipboard, FiguresWithoutChainsTakeTheKeysOfFeetThatAreHeld) {
    figure& person = *document->currentFigure;
    const auto ankle = [&] {
        document->UpdateAndSolve();
        return MatrixTransformPoint(Part("lFoot")->origin, Part("lFoot")->displayMatrix);
    };
    person.PartNamed("hip")->FindChannelById(kTranslateYId)->SetValue(-0.1f);
    Part("lFoot")->FindChannelById(kTranslateZId)->SetValue(0.05f);
    const Vector3 placed = ankle();
    std::string copied;
    gKeyClipboard.CopyFigureKeys(&person, 0, 0, copied);
    while (!person.chains.empty()) person.DeleteInkyChain(person.chains.back().get());
    EXPECT_LT(Length(ankle() - placed), 0.005f) << "it was torn off with its chain";
    gKeyClipboard.pasteStartFrame = 0;
    CStringScanner text(copied.c_str());
    gKeyClipboard.PasteIntoActors(person.actors, text);
    EXPECT_LT(Length(ankle() - placed), 0.005f);
    EXPECT_TRUE(person.chains.empty());
}

TEST_F(KeyClipboard, AFootThatIsHeldTakesItsOwnTurnAlone) {
    document->animController->SetFrameCount(30, false, false);
    CChannel* const turn = Part("lFoot")->FindChannelById(kRotateXId);
    KeyAt(turn, 9, 20);
    KeyAt(Part("hip")->FindChannelById(kTranslateYId), 29, -0.08f);
    std::string copied;
    gKeyClipboard.CopyActorKeys(Part("lFoot"), 9, 9, copied);
    PointerListOf<actor> foot;
    foot.Append(Part("lFoot"));
    gKeyClipboard.pasteStartFrame = 19;
    CStringScanner text(copied.c_str());
    gKeyClipboard.PasteIntoActors(foot, text);
    EXPECT_NEAR(turn->ValueAtFrame(19), 20, 1e-3f);
    EXPECT_EQ(turn->track->KeyCount(), 3);
}

TEST_F(KeyClipboard, APlaceForOneTakesItsOwnKeysOfSeveral) {
    PointerListOf<actor> shoulder;
    shoulder.Append(Part("lShldr"));
    const char* const kArm =
        "lShldr:7\t0\tyrot\tLinear\t7\r\nlShldr:7\t0\tzrot\tLinear\t8\r\n"
        "lForeArm:7\t0\tyrot\tLinear\t9\r\n";
    gKeyClipboard.pasteStartFrame = 0;
    CStringScanner text(kArm), again(kArm), other(kArm);
    gKeyClipboard.PasteIntoActors(shoulder, text);
    EXPECT_NEAR(Turn("lShldr")->ValueAtFrame(0), 7, 1e-3f);
    gKeyClipboard.PasteIntoChannel(Turn("lForeArm"), again);
    EXPECT_NEAR(Turn("lForeArm")->ValueAtFrame(0), 9, 1e-3f);
    gKeyClipboard.PasteIntoChannel(Turn("chest"), other);
    EXPECT_NEAR(Turn("chest")->ValueAtFrame(0), 9, 1e-3f) << "all, as it has none of its own";

    CChannel* const width = Part("chest")->FindChannelById(kScaleXId);
    for (const char* keys : {kArm, "lShldr:7\t0\tyrot\tLinear\t30\r\n"}) {
        CStringScanner degrees(keys);
        gKeyClipboard.PasteIntoChannel(width, degrees);
        EXPECT_EQ(width->ValueAtFrame(0), 1) << "30 degrees are not 3000 %";
    }
}

}  // namespace
