#pragma once
#include "game/battle/snowballs/view/SnowballObjectViews.h"

struct ClipEvent;

// Shows what a player does in a snowball fight, and plays the sounds: picking up red envelopes,
// which contain abilities, and throwing.
class SnowballerView final : public Component {
public:
    // `object` must already be a complete player with a Snowballer.
    explicit SnowballerView(Object& object);

private:
    void ShowEnvelope(int slot, const Envelope& newEnvelope);
    void ShowPickedAbility();
    void OnClipEvent(const ClipEvent& event);
    void UpdateHandAfterThrow(HongbaoType ability);
    void PutSnowballInHand();

    Snowballer& snowballer;
    WeakRef<EnvelopeView> envelopeViews[Snowballer::maxEnvelopes];
    std::int32_t shownAbilityCount = 0;
};
