#pragma once
#include "engine/screen/canvas/TouchLayer.h"
#include "game/battle/treasures/view/TreasureCard.h"
#include "game/data/TreasureRows.h"
#include "game/ui/view/UiKit.h"

// A column of cards with a title, on top of the darkened battle. The cards appear one after another
// and can be tapped from then on.
class TreasurePanel final : public Component {
public:
    TreasurePanel(Object& object, const std::string& title, int cardCount);
    void Close();

    using ChooseHandler = std::function<void(Rect& card)>;
    Rect& AddTreasureCard(const TreasureCardContent& card, ChooseHandler onChosen);
    // `fill` draws the contents of a card of 39 x 10 layout units
    Rect& AddTreasureCard(const std::function<void(Rect& card)>& fill, ChooseHandler onChosen);

    // Lets the player close the panel with its button, the back key or a tap beside the cards. Taps
    // close it only after a moment, so that a tap for the battle does not close it.
    void EnableClosing(bool hasButton = true);

    const UiKit& ui;
    Rect& titleArea;  // 43 x 8 layout units, above the cards

private:
    Rect& cardList;
    int addedCardCount = 0;
    TouchLayer touchLayer{app};
};

// for texts in the panel that are not on a card
Label& AddOutlinedLabel(Rect& rect, const std::string& text, const TextStyle& style);

// The picture starts at the child of `card` with the name "image", which must exist.
void AnimatePictureFlyingToPlayer(App& app, const Rect& card, const std::string& picture);
