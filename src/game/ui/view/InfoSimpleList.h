#pragma once
#include "engine/screen/canvas/TableView.h"
#include "game/account/requests/SocialRequests.h"
#include "game/ui/view/UiKit.h"

// A list of players, each with photo, name and a button to look at them.
class InfoSimpleList : public TableView<InfoSimple> {
public:
    explicit InfoSimpleList(Object& object);
    void Update() override;
    void Reset() override;

    Property<std::vector<InfoSimple>> UserDataList;
    std::function<void(const InfoSimple&)> OnUserTap;  // on a row, or on its button

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(6.5f); }

    bool isChanged = false;
};
