#pragma once
#include "game/data/StructUser.h"
#include "game/ui/view/UiKit.h"

// A piece of equipment or a gem that a player has; a tap tells all about it.
class MeCell : public Component {
public:
    explicit MeCell(Object& object);

    // Of the signed-in player. An empty place has nothing.
    void Show(const std::optional<LookItem>& item);
    void ShowUpgradeMark(bool on);  // a sign that it beats what is worn
    // Of another player, who must stay as long as the cell.
    void ShowForPlayer(const StructUser& owner, const std::optional<LookItem>& item);

private:
    void Draw();
    void ShowDetail();

    Rect& rect;
    Rect* better = nullptr;
    std::optional<LookItem> lookItem;
    const StructUser* owner = nullptr;  // nothing: the signed-in player
};
