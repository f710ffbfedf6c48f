#include "game/store/view/ChestAlert.h"

#include "game/ui/view/OpenScreens.h"
#include "game/ui/view/Reward.h"
#include "game/ui/view/Screen.h"

Alert& ShowChestAlert(App& app, std::string content) {
    auto& alert = ShowRewardAlert(app, std::move(content));
    alert.stringButton = "去开启";
    alert.OnClick = [&app] {
        app.Get<Screens>().CloseAllScreens();
        GoToMoonChests(app);
    };
    return alert;
}
