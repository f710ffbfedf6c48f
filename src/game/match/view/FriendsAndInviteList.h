#pragma once
#include <set>

#include "engine/screen/canvas/TableView.h"
#include "game/account/Api.h"
#include "game/account/requests/SocialRequests.h"
#include "game/battle/run/MatchData.h"
#include "game/kit/view/UiKit.h"

// Rows of other players, each with a button for what goes on between them and this one.
class FriendsAndInviteList : public TableView<FriendData> {
public:
    using TableView::TableView;

    static constexpr float rowHeight = 6.5f;  // units

    FriendsVsType type{};
    TeamPlayMode playMode{};
    std::set<int> invited;  // since the dialog has opened

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(rowHeight); }
};

int UserOf(const FriendData& row);  // whom it shows; a guild below 0
