#pragma once
#include "engine/screen/canvas/Touch.h"
#include "game/battle/treasures/view/TreasureCard.h"
#include "game/data/Rows.h"
#include "game/kit/view/UiKit.h"

// Over a darkened battle, a column of cards below a title, of which players choose. They pop in one
// after another, and can be tapped once they are there.
class TreasurePanel final : public Component {
public:
    TreasurePanel(Object& object, const std::string& title, int cards);
    void Close();

    using ChooseHandler = std::function<void(Rect& card)>;
    Rect& Add(const TreasureCardContent& card, ChooseHandler choose);
    Rect& Add(const std::function<void(Rect& card)>& fill, ChooseHandler choose);  // 39 by 10 units

    // Its cross, the back key, and a tap beside the cards close it; not so soon that a tap meant
    // for the battle would.
    void EnableClosing(bool hasButton = true);

    const UiKit& ui;
    Rect& title;  // 43 x 8 units, above the cards

private:
    Rect& list;
    int count = 0;
    TouchLayer layer{app};
};

Label& AddOutlinedLabel(Rect& rect, const std::string& words,
                        const TextStyle& style);  // beside the cards

// What somebody has chosen goes from its card to where its new owner stands.
void FlyToPlayer(App& app, const Rect& card, const std::string& picture);
