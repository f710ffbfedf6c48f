#pragma once
#include "game/battle/duel/view/DuelThings.h"

struct ClipEvent;

// What is seen and heard of a duelist besides its body: the red envelopes that lie for it, what
// each gives, and what it throws.
class DuelistView final : public Component {
public:
    explicit DuelistView(Object& object);  // which has its Duelist and its WeaponCharacter already

private:
    void Lay(int slot, const Envelope& now);
    void ShowPicked(std::int32_t count);
    void Call(const ClipEvent& event);
    void ShowThrow(HongbaoType ability);
    void TakeBall();

    Duelist& duelist;
    Ref<EnvelopeView> lying[Duelist::mostEnvelopes];
    std::int32_t shown = 0;
};
