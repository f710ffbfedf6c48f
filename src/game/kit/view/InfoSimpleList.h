#pragma once
#include "engine/screen/canvas/TableView.h"
#include "game/account/requests/SocialRequests.h"
#include "game/kit/view/UiKit.h"

// A list of players, each with photo, name and a button to look at them. It asks for more while its
// last rows come into view; whoever fills it sees to it that it asks the game server once.
class InfoSimpleList : public TableView<InfoSimple> {
public:
    explicit InfoSimpleList(Object& object);
    void Update() override;
    void Reset() override;

    Property<std::vector<InfoSimple>> UserDataList;
    std::function<void()> OnLoadMore;
    std::function<void(const InfoSimple&)> OnUserTap;  // on a row, or on its button

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(6.5f); }
    void OnScrollChange(float position) const;

    bool isChanged = false;
    std::optional<double> listensFrom;  // a second after it first had more rows than fit
};
