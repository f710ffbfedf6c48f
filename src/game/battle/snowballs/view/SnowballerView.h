#pragma once
#include "game/battle/snowballs/view/SnowballThings.h"

struct ClipEvent;

// What is seen and heard of a snowballer besides its body: the red envelopes that lie for it, what
// each gives, and what it throws.
class SnowballerView final : public Component {
public:
    // Which has its Snowballer and its WeaponCharacter already.
    explicit SnowballerView(Object& object);

private:
    void ShowEnvelope(int slot, const Envelope& now);
    void ShowPicked();
    void OnClipEvent(const ClipEvent& event);
    void ShowThrow(HongbaoType ability);
    void TakeBall();

    Snowballer& snowballer;
    WeakRef<EnvelopeView> envelopeViews[Snowballer::maxEnvelopes];
    std::int32_t shownCount = 0;
};
