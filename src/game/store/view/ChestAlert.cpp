#include "game/store/view/ChestAlert.h"

#include "game/home/view/MainScene.h"
#include "game/store/view/Store.h"
#include "game/ui/view/Reward.h"
#include "game/ui/view/Screen.h"

Alert& ShowChestAlert(App& app, std::string content) {
    auto& alert = ShowRewardAlert(app, std::move(content));
    alert.stringButton = "去开启";
    alert.OnClick = [&app] {
        app.Get<Screens>().CloseAll();
        if (auto* home = app.Find<MainScene>()) home->GoToStore().ScrollToMoonChest();
    };
    return alert;
}
