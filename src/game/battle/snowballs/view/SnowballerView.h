#pragma once
#include "game/battle/snowballs/view/SnowballThings.h"

struct ClipEvent;

// Shows the envelopes, abilities and throws of a player in a snowball fight, and plays their
// sounds.
class SnowballerView final : public Component {
public:
    // `object` must already have a Snowballer and a WeaponCharacter
    explicit SnowballerView(Object& object);

private:
    void ShowEnvelope(int slot, const Envelope& newEnvelope);
    void ShowPickedAbility();
    void OnClipEvent(const ClipEvent& event);
    void ShowThrow(HongbaoType ability);
    void PutSnowballInHand();

    Snowballer& snowballer;
    WeakRef<EnvelopeView> envelopeViews[Snowballer::maxEnvelopes];
    std::int32_t shownAbilityCount = 0;
};
