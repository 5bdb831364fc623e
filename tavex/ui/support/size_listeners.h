// Who hears that the program's own window has got another size.
#pragma once

#include <vector>

class CSizeListener {
  public:
    virtual void ProgramResized() = 0;

  protected:
    ~CSizeListener() = default;
};

class CSizeListenerOwner {
  public:
    void AddSizeListener(CSizeListener* listener) { listeners.push_back(listener); }
    void RemoveSizeListener(CSizeListener* listener) { std::erase(listeners, listener); }
    void TellSizeListeners() const {
        for (CSizeListener* listener : std::vector(listeners)) listener->ProgramResized();
    }

  private:
    std::vector<CSizeListener*> listeners;
};
