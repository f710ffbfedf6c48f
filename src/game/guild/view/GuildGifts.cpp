#include "game/data/DailyGifts.h"
#include "game/data/Data.h"
#include "game/data/MyAccount.h"
#include "game/data/RichText.h"
#include "game/data/StructMe.h"
#include "game/guild/GuildService.h"
#include "game/guild/view/GuildParts.h"
#include "game/guild/view/OpenGuildScreens.h"
#include "game/store/Chests.h"
#include "game/store/view/GiftCalendar.h"

namespace {

class GuildGifts : public GiftCalendar {
public:
    explicit GuildGifts(Object& object);
    void Start() override;

private:
    std::int64_t GetCardEndTime() const override { return guild.guild.monthlyCardExpiredAt; }
    std::int64_t GetLastClaimTime(DailyGift gift) const override {
        return gift == FreeGift ? guild.stats.freeAt : guild.stats.paidAt;
    }
    const char* GetUnavailableReason(DailyGift gift) const override {
        const bool isAvailable = gift == FreeGift ? IsFreeGiftAvailable(guild, Now())
                                                  : IsPaidGiftAvailable(guild, Now());
        return isAvailable ? nullptr : "新成员第二天才能领……";
    }
    int GuildId() const override { return guild.guild.id; }

    GuildDetail guild;
};

GuildGifts::GuildGifts(Object& object)
    : GiftCalendar(
          object, *GetIapProductByPackId(PackGuildMonthlyCard),
          {.title = "<rainb f=0.2>公会月卡</rainb>",
           .subtitleWithoutCard = "未解锁",
           .cardBenefitsImage = "",
           .benefits = {"立即获得 <sprite name=\"moon\">" + std::to_string(guildCardMoon) + " 月尘",
                        "立即获得 " + AttributeIcon(TextIcon::Contribution) +
                            std::to_string(guildCardContribution) + " 个人贡献",
                        "所有成员公会奖励 + 200", "接下来 30 天所有成员每天领月尘宝箱",
                        "闪耀公会名称"},
           .priceBefore = "1764",
           .value = "1800%\n超值",
           .cardGiftsTitle = "公会月卡礼物",
           .unlockInstructions = "开通公会月卡解锁",
           .moonChestWeekdayText = "每周五送月尘宝箱",
           .cardRequiredText = "开通公会月卡来解锁吧！",
           .alreadyBoughtText = "已开通"},
          GachaType::GUILD_DAILY, guildMoonGiftWeekday) {}

void GuildGifts::Start() {
    app.Get<Data>().account.Watch(*this, &MyAccount::myGuild,
                                  [this](const std::optional<GuildDetail>& myGuild) {
                                      guild = myGuild.value_or(GuildDetail{});
                                      Refresh();
                                  });
    GiftCalendar::Start();  // needs to know whether the guild has the card
    CloseOnGuildExit(*this);
}

}  // namespace

void OpenGuildGifts(App& app) { Open<GuildGifts>(app, "VCGuildMonthlyRewards").Show(); }
