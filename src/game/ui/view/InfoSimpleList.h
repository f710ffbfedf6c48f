#pragma once
#include "engine/screen/canvas/TableView.h"
#include "game/account/requests/SocialRequests.h"
#include "game/ui/view/UiKit.h"

// A list of players. Each row has a player's photo and name, and a button to view the player.
class InfoSimpleList : public TableView<InfoSimple> {
public:
    explicit InfoSimpleList(Object& object);
    void Update() override;
    void Reset() override;

    Property<std::vector<InfoSimple>> UserDataList;
    std::function<void(const InfoSimple&)> OnUserTap;

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(6.5f); }

    bool hasListChanged = false;
};
