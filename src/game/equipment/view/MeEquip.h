#pragma once
#include <memory>

#include "game/battle/fighters/view/RotatablePortrait.h"
#include "game/equipment/view/MeCell.h"

// The equipment of the signed-in player or of another one: eight item cells around their avatar,
// which can be rotated by dragging, and the total score. Its size is 43 x 35 layout units.
class MeEquip : public Component {
public:
    explicit MeEquip(Object& object);  // shows a player's avatar and equipped items

    void Show(std::shared_ptr<const StructUser> user);  // call it again after each change

private:
    bool IsMine() const;  // this is the equipment of the signed-in player
    void ShowEquipmentScore();
    void ExplainEquipmentScore();

    Rect& rect;
    Rect& avatarBackground;
    RotatablePortrait& portrait;
    std::array<MeCell*, itemSlotCount> arrLooks;  // cells of the equipped items
    Rect& badge;                                  // area of the equipment score
    Image& scoreBackground;
    Label& equipmentScoreLabel;
    std::shared_ptr<const StructUser> user;
    int score = -1;  // equipment score that is shown; -1: none yet
};
