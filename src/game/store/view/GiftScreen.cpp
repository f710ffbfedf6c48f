#include "game/store/view/GiftScreen.h"

#include "game/data/DailyGifts.h"
#include "game/data/Data.h"
#include "game/data/MyAccount.h"
#include "game/store/Chests.h"
#include "game/store/view/AlertSeasonCard.h"
#include "game/store/view/GiftCalendar.h"

namespace {

class GiftScreen : public GiftCalendar {
public:
    explicit GiftScreen(Object& object);
    void Start() override;

private:
    std::int64_t GetCardEndTime() const override { return GetChestCounters().card; }
    std::int64_t GetLastClaimTime(DailyGift gift) const override {
        return gift == FreeGift ? GetChestCounters().giftStar : GetChestCounters().giftMoon;
    }
    const StructDream& GetChestCounters() const { return app.Get<Data>().account.Get().dream; }
};

GiftScreen::GiftScreen(Object& object)
    : GiftCalendar(object, *GetIapProductById(idSeasonCard),
                   {.title = "闪耀季卡",
                    .subtitleWithoutCard = "全澄屿最优惠",
                    .cardBenefitsImage = "AlertSeasonCard",
                    .benefits = seasonCardBenefits,
                    .priceBefore = "650",
                    .value = "955%\n超值",
                    .cardGiftsTitle = "季卡礼物",
                    .unlockInstructions = "开通季卡解锁",
                    .moonChestWeekdayText = "每周二送月尘宝箱",
                    .cardRequiredText = "开通季卡来解锁吧！"},
                   GachaType::DAILYGIFT, moonGiftWeekday) {}

void GiftScreen::Start() {
    GiftCalendar::Start();
    app.Get<Data>().account.Watch(*this, &StructMe::dream,
                                  [this](const StructDream&) { Refresh(); });
}

}  // namespace

void OpenGiftScreen(App& app) { Open<GiftScreen>(app, "VCGift").Show(); }
