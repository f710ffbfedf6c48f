#include "game/store/view/Purchases.h"

#include "engine/core/WorldTime.h"
#include "game/home/Offers.h"
#include "game/home/view/MainScene.h"
#include "game/home/view/Promotions.h"
#include "game/kit/view/Alert.h"
#include "game/store/PayService.h"

static void TellTickets(App& app, int tickets) {
    const std::string count = std::to_string(tickets);
    auto& alert = Open<Alert>(app, "Alert");
    alert.stringContent = "获得了 " + count + " 个月尘宝箱！";
    alert.stringImage = "commercialChest" + count;
    alert.stringButton = "去开启";
    alert.showCloseButton = true;
    alert.OnClick = [&app] {
        HidePromotions(app);
        if (auto* home = app.Find<MainScene>()) home->SwitchTabbar("Store", true);
    };
}

static void Tell(App& app, const IapProduct& product, const std::string& content) {
    if (!app.Get<UiKit>().GetCanvas()) return;
    if (product.packId == PackNewPlayer) return TellTickets(app, newPlayerPackTickets);
    if (product.packId == PackOldPlayer || product.packId == PackPromotionActivity)
        return TellTickets(app, oldPlayerPackTickets);
    const bool isTrack = product.packId == PackLevelReward;
    if (product.packId != 0 && product.id != idSeasonCard && !isTrack) return;
    auto& alert = Open<Alert>(app, "Alert");
    alert.stringButton = "好";
    alert.showCloseButton = true;
    if (product.id == idSeasonCard) {
        alert.stringTitle = "购买成功";
        alert.stringContent =
            "获得了 <sprite name=\"moon\">680 月尘！<br>获得了闪耀昵称！<br>"
            "获得了专属社交动作！<br>对局奖励已翻倍！";
    } else if (isTrack) {
        alert.stringTitle = "购买成功";
        alert.stringContent = "已解锁进阶升级奖励！";
    } else {
        alert.stringContent = "获得了 <sprite name=\"moon\">" + content + " 月尘！";
    }
}

void FollowPurchases(PayService& service) {
    App& app = service.app;
    service.bought.Listen(service, [&app](const IapProduct& product, const std::string& content) {
        auto& offers = app.Get<Offers>();
        if (product.packId == PackNewPlayer) offers.LimitTimePurchased();
        if (product.packId == PackOldPlayer)
            offers.LimitTimeOldPlayerPurchased(app.Get<WorldTime>().Now());
        Tell(app, product, content);
    });
}
