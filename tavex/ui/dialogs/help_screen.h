// Short help on two topics, for a program that has no guide beside it.
#pragma once

#include "tavex/ui/support/view_dialog.h"

// Shows the paragraphs of a topic below each other.
class CHelpPane : public CPane {
  public:
    void Reset() { paragraphs.clear(); }
    void TakeTopic(std::string_view name);
    void Draw(const Rect& area) override;

  private:
    std::vector<std::string> paragraphs;
};

struct x_CHelpScreen : WithoutValues {
    static constexpr ViewName kView = {"HelpScreen", 16};
    enum { kText = 3 };
};

class CHelpScreen : public CViewDialog<x_CHelpScreen> {
  public:
    void Init(CDirectorOwner* supervisor) override;
    void ShowAnimHelp() { ShowTopic("AnimHelp"); }
    void ShowScrollingHelp() { ShowTopic("ScrollingHelp"); }

  protected:
    void ButtonCommand(int32_t command) override;

  private:
    void ShowTopic(std::string_view name);
};
