#include "game/store/view/ChestAlert.h"

#include "game/home/view/MainScene.h"
#include "game/kit/view/Reward.h"
#include "game/store/view/Store.h"

Alert& ShowChestAlert(App& app, std::string content, std::function<void()> leave) {
    auto& alert = ShowReward(app, std::move(content));
    alert.stringButton = "去开启";
    alert.OnClick = [&app, leave = std::move(leave)] {
        if (auto* home = app.Find<MainScene>()) home->GoToStore().ScrollToMoonChest();
        if (leave) leave();
    };
    return alert;
}
