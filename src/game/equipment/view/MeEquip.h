#pragma once
#include <memory>

#include "game/battle/fighters/view/RotatablePortrait.h"
#include "game/equipment/view/MeCell.h"

// What a player wears, the signed-in one or another: eight places around their figure, which a
// finger turns, and the score of it all. 43 by 35 units.
class MeEquip : public Component {
public:
    explicit MeEquip(Object& object);

    void Show(std::shared_ptr<const StructUser> user);  // again after each change

private:
    bool IsMine() const;
    void ShowScore();
    void ExplainScore();

    Rect& rect;
    Rect& stage;
    RotatablePortrait& portrait;
    std::array<MeCell*, slots> arrLooks;
    Rect& badge;
    Image& badgeBackground;
    Label& scoreText;
    std::shared_ptr<const StructUser> user;
    int score = -1;
};
