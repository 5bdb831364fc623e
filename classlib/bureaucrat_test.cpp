#include "classlib/bureaucrat.h"

#include <gtest/gtest.h>

#include "classlib/application.h"
#include "classlib/failure.h"

namespace {

struct Clerk : CBureaucrat {
    Clerk(const char* name, CBureaucrat* chief, std::string& log) : name(name), log(log) { supervisor = chief; }
    void DoCommand(int32_t command, intptr_t extra) override {
        log += name;
        if (command != answers) CBureaucrat::DoCommand(command, extra);
    }
    void UpdateMenus() override {
        CBureaucrat::UpdateMenus();
        log += name;
    }
    const char* name;
    std::string& log;
    int32_t answers = 0;
};

struct Listener : CCollaborator {
    void ProviderChanged(CCollaborator*, int32_t reason, void*) override {
        heard += reason;
        delete std::exchange(victim, nullptr);
    }
    int32_t heard = 0;
    Listener* victim = nullptr;
};

TEST(Bureaucrat, CommandsClimbUntilSomebodyAnswersAndMenusComeFromTheTop) {
    std::string log;
    Clerk top("t", nullptr, log), middle("m", &top, log), low("l", &middle, log);
    middle.answers = 7;
    static_cast<CBureaucrat&>(low).DoCommand(7);
    EXPECT_EQ(log, "lm");
    log.clear();
    static_cast<CBureaucrat&>(low).DoCommand(8);
    EXPECT_EQ(log, "lmt");
    log.clear();
    low.UpdateMenus();
    EXPECT_EQ(log, "tml");
}

TEST(Bureaucrat, TheGopherThatDiesHandsOverToTheApplication) {
    std::string log;
    {
        Clerk clerk("c", nullptr, log);
        clerk.BecomeGopher(true);
        EXPECT_EQ(gGopher, &clerk);
    }
    EXPECT_EQ(gGopher, gApplication);
}

TEST(Collaborator, DependentsMayDieWhileTheyAreTold) {
    CCollaborator provider;
    Listener first;
    auto* second = new Listener;
    Listener third;
    for (CCollaborator* listener : {static_cast<CCollaborator*>(&first), static_cast<CCollaborator*>(second),
                                    static_cast<CCollaborator*>(&third), static_cast<CCollaborator*>(&first)})
        provider.AddDependent(listener);
    first.victim = second;
    provider.BroadcastChange(5, nullptr);
    EXPECT_EQ(first.heard, 5);
    EXPECT_EQ(third.heard, 5);
    provider.RemoveDependent(&first);
    provider.BroadcastChange(5, nullptr);
    EXPECT_EQ(first.heard, 5);
    EXPECT_EQ(third.heard, 10);
}

TEST(Objects, AreMadeByTheNameOfTheirClass) {
    AttachFactory<CCollaborator>("CCollaborator");
    std::unique_ptr<CObject> made(CreateByName("CCollaborator"));
    EXPECT_TRUE(dynamic_cast<CCollaborator*>(made.get()));
    try {
        CreateByName("CUnknown");
        FAIL();
    } catch (const CException& failure) {
        EXPECT_EQ(failure.code, resNotFound);
    }
}

}  // namespace
