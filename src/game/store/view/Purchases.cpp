#include "game/store/view/Purchases.h"

#include "engine/core/WorldTime.h"
#include "game/home/Offers.h"
#include "game/home/view/Promotions.h"
#include "game/store/PayService.h"
#include "game/store/view/ChestAlert.h"

static void TellTickets(App& app, int tickets) {
    const std::string count = std::to_string(tickets);
    ShowChestAlert(app, "获得了 " + count + " 个月尘宝箱！", [&app] {
        HidePromotions(app);
    }).stringImage = "commercialChest" + count;
}

static void Tell(App& app, const IapProduct& product, const std::string& content) {
    if (!app.Get<UiKit>().GetCanvas()) return;
    if (product.packId == PackNewPlayer) return TellTickets(app, newPlayerPackTickets);
    if (product.packId == PackOldPlayer || product.packId == PackPromotionActivity)
        return TellTickets(app, oldPlayerPackTickets);
    if (product.id == idSeasonCard)
        ShowAlert(app,
                  "获得了 <sprite name=\"moon\">680 月尘！<br>获得了闪耀昵称！<br>"
                  "获得了专属社交动作！<br>对局奖励已翻倍！",
                  "购买成功");
    else if (product.packId == PackLevelReward)
        ShowAlert(app, "已解锁进阶升级奖励！", "购买成功");
    else if (product.packId == 0)
        ShowAlert(app, "获得了 <sprite name=\"moon\">" + content + " 月尘！");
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
