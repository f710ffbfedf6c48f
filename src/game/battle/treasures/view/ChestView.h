#pragma once
#include "game/battle/run/stories/TimedFight.h"
#include "game/ui/view/UiKit.h"

// A chest in a room. It opens when the player comes close, shows a panel with its contents, and
// closes with the panel.
class ChestView final : public Component {
public:
    explicit ChestView(Object& chest);

    void Open();
    void Close();

    bool IsPhotoInChest() const;  // a photo of the companion; false in battles for one player
    void MarkPhotoAsCollected() { hasCollectedPhoto = true; }
    bool IsEmpty() const;

    // Returns the ids of the treasure families that this chest offers. Call this only for chests of
    // a timed fight.
    std::vector<std::int32_t> GetOfferedFamilies() const {
        return timedFight->GetChestOffer(chestIndex);
    }
    void ChooseTreasureFamily(std::int32_t familyId) {
        timedFight->ChooseTreasureFamily(chestIndex, familyId);
    }

private:
    TimedFight* const timedFight;
    const int chestIndex;  // position of the chest in Level::listNPC
    bool isOpening = false, hasCollectedPhoto = false;
};
