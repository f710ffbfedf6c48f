#pragma once
#include <memory>

#include "game/battle/fighters/view/RotatablePortrait.h"
#include "game/equipment/view/MeCell.h"

// The equipment of the signed-in player or of another one: eight item cells around their avatar,
// which can be rotated by dragging, and the total score. Needs a rectangle of 43 x 35 layout units.
class MeEquip : public Component {
public:
    explicit MeEquip(Object& object);

    void Show(std::shared_ptr<const StructUser> user);  // call it again after each change

private:
    bool IsMine() const;
    void ShowEquipmentScore();
    void ExplainEquipmentScore();

    Rect& rect;
    Rect& avatarBackground;
    RotatablePortrait& portrait;
    std::array<MeCell*, itemSlotCount> arrLooks;
    Rect& badge;  // area of the equipment score
    Image& scoreBackground;
    Label& equipmentScoreLabel;
    std::shared_ptr<const StructUser> user;
    int score = -1;  // -1 until a score is shown
};
