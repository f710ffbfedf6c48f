#pragma once
#include "game/battle/run/stories/TimedFight.h"
#include "game/kit/view/UiKit.h"

// A chest in a room, as its player finds it: closed, open with its panel on show, and closed again
// over what is left.
class ChestView final : public Component {
public:
    explicit ChestView(Object& chest);

    void Open();
    void Close();  // with its panel

    bool HasPhoto() const;  // of the companion; nobody has one of somebody who is not there
    void TakePhoto() { hasTakenPhoto = true; }
    bool IsEmpty() const;

    // In a timed fight
    std::vector<std::int32_t> Offer() const { return fight->OfferOf(index); }
    void Choose(std::int32_t family) { fight->Choose(index, family); }

private:
    TimedFight* const fight;
    const int index;  // among those who stand in the room
    bool isOpening = false, hasTakenPhoto = false;
};
