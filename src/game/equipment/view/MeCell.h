#pragma once
#include "game/data/LookItem.h"
#include "game/ui/view/UiKit.h"

struct StructUser;

// A cell with an item or a gem of a player. A tap shows its details.
class MeCell : public Component {
public:
    explicit MeCell(Object& object);

    // Shows an item or a gem of the signed-in player, or an empty cell.
    void Show(const std::optional<LookItem>& item);
    // Shows or hides the arrow that marks an item as better than the equipped one.
    void ShowBetterItemMark(bool isShown);
    // Shows an item of another player. `owner` must exist until the cell shows something else.
    void ShowItemForPlayer(const StructUser& owner, const std::optional<LookItem>& item);

private:
    void UpdateContent();
    void ShowItemDetail();

    Rect& rect;
    Rect* betterItemMark = nullptr;
    std::optional<LookItem> lookItem;
    const StructUser* owner = nullptr;  // null: the signed-in player
};
