// Clothes, hats and glasses grow and taper with who wears them, at each frame.
//
// Each of their dials keeps the whole size, which users see and files hold, as it was when it fitted. Before anybody
// asks for its value or its keys it takes over what has changed in the keys of the wearer since then, whoever changed
// them.
#pragma once

#include <memory>
#include <vector>

#include "tavex/scene/channels/channel.h"

class CUniverse;

// A size or a taper.
class CFittedChannel : public CChannel {
  public:
    explicit CFittedChannel(ObjectTypeCode typeCode, CSceneListener* listener = nullptr);
    ~CFittedChannel() override;

    void SetValue(float value) override;
    float GetValue() override;
    void KeepInStep() override;

    bool IsTaper() const { return channelId >= kTaperXId && channelId <= kTaperZId; }
    void TakeOff();
    void PutOn();
    void FitsNow();  // as it is, whatever has changed

  private:
    friend class WornStays;
    struct Fit;
    actor* Wearer() const;  // the part that wears the owner

    std::unique_ptr<Fit> fit;
    bool isStaying = false;
};

void TakeOff(actor& part);                // which goes on to somebody else
void PutOn(actor& part);                  // which conforms to another from now on
void KeepWornInStep(actor& wearer);       // before it goes
void KeepAllInStep(CUniverse& scene);     // before its keys are kept
void TakeAllAsFitting(CUniverse& scene);  // when keys of both have come back

// While it lives, dials of a wearer change that are no change of size in the world: what is worn stays as it is.
class WornStays {
  public:
    explicit WornStays(actor& wearer);
    ~WornStays();
    WornStays(const WornStays&) = delete;

  private:
    std::vector<ObjectRef<CFittedChannel>> dials;
};

// A prop grows with the part that carries it when it has enclosed or touched that as it was hung there. What stands
// beside it does not, nor what a hand holds; hair goes with the head by itself.
bool Touches(const actor& object, const actor& part);

// By how much a part's own dials enlarge it. Props that are worn fit it only when they are larger by as much. What a
// hand holds has its own size, and the answer is 1.
float SizeForWorn(actor& part);
