#pragma once
#include "engine/screen/canvas/TableView.h"
#include "game/account/requests/SocialRequests.h"
#include "game/ui/view/UiKit.h"

// Each row has a player's photo and name, and a button to view the player.
class InfoSimpleList : public TableView<InfoSimple> {
public:
    explicit InfoSimpleList(Object& object);  // a list of players
    void Update() override;
    void Reset() override;  // removes all players from the list

    Property<std::vector<InfoSimple>> UserDataList;    // the players to show
    std::function<void(const InfoSimple&)> OnUserTap;  // called when a row or its button is tapped

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(6.5f); }

    bool hasListChanged = false;
};
