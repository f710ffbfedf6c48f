/*
 * Supplies the reward track of the ranked season: its rows, texts, purchase and claims.
 * RewardTrack does the general work and asks the overrides here for whatever depends on the
 * season. They keep no state of their own but read the account's season record and the clock at
 * each call. A Refresh after either the account or the season has changed is therefore enough to
 * bring the screen up to date.
 */
#include "engine/core/WallClock.h"
#include "game/account/Account.h"
#include "game/data/Data.h"
#include "game/data/MyAccount.h"
#include "game/data/Tables.h"
#include "game/equipment/view/EquipmentCodex.h"
#include "game/ranks/SeasonalRankService.h"
#include "game/ranks/view/OpenRankScreens.h"
#include "game/store/StoreChanges.h"
#include "game/store/view/RewardTrack.h"
#include "game/ui/view/Alert.h"

namespace {

class SeasonRewards : public RewardTrack {
public:
    explicit SeasonRewards(Object& object);
    void Start() override;

private:
    int GetRewardTrackProgress() const override { return GetSeasonStatus().battleTotal; }
    bool IsPaidRewardTrackBought() const override { return GetSeasonStatus().unlockedPaid != 0; }
    bool IsClaimed(const Row& row, bool isPaid) const override;
    std::string GetStatusText() const override;
    // Players can only buy the season pass after their first ranked duel of the season: without
    // duels it would bring no rewards.
    bool CanBuyPaidRewardTrack() const override {
        return !IsPaidRewardTrackBought() && GetDaysLeft() > 0 && GetRewardTrackProgress() > 0;
    }
    int GetFirstVisibleRow() const override {
        // Keeps some earlier rows in view above the current progress. The division drops the
        // remainder: 25 duels give row 2, and 37 give row 4. Small numbers are handled apart,
        // since 10 duels would give -1.
        return GetRewardTrackProgress() < 25 ? 0 : GetRewardTrackProgress() / 5 - 3;
    }
    Task<Response<BasicClass>> ClaimMoonDust(int battle, bool isPaid) override {
        return app.Get<Account>().Execute<GetSeasonalRankMoonRewardRequest>(battle, isPaid);
    }
    void OpenLegendItemChoice(int battle) override {
        ShowEquipmentCodex(app, CodexPurpose::SEASONALRANKREWARD, 0, battle);
    }

    const SeasonalRankStatus& GetSeasonStatus() const {
        return app.Get<Data>().account.Get().season;
    }
    int GetDaysLeft() const { return rankService.GetSeasonDaysLeft(app.Get<WallClock>().Now()); }

    SeasonalRankService& rankService;
};

// Uses `object.app` for the tables, because the inherited `app` is not set until the base class
// has been constructed. The number of each row is its count of duels, taken from `battle`, which
// is what IsClaimed compares.
SeasonRewards::SeasonRewards(Object& object)
    : RewardTrack(object, *GetIapProductByPackId(PackSeasonRankReward),
                  {.picture = "homeRank",
                   .title = "",  // set later, because it contains the season's number
                   .priceBefore = "280",
                   .value = "411%\n超值",
                   .benefits = {"打排位赛再领一份月尘，直到 120 局", "第 5 局自选一件传说装备"},
                   .numberColumnTitle = "对局数",
                   .paidColumnTitle = "通行证奖励",
                   .notBoughtText = "开通通行证来解锁吧！",
                   .notReachedText = "完成排位赛对局来解锁吧！"},
                  CreateRows(object.app.Get<Tables>().GetSeasonalRankRewards(),
                             &SeasonalRankRewardMeta::battle)),
      rankService(app.Get<SeasonalRankService>()) {
    titleContent = "对局奖励";
    showMore = true;
    moreContent = "info56";
    onMore.Listen(*this, [this] {
        ShowAlert(app, "完成排位赛对局来解锁奖励\n奖励将在赛季结束后过期\n记得及时领取！");
    });
}

void SeasonRewards::Start() {
    RewardTrack::Start();
    // Covers new duels, claims and the purchase of the pass, all of which change the account's
    // season record.
    app.Get<Data>().account.Watch(*this, &MyAccount::season, [this](const auto&) { Refresh(); });
    // The account may stay the same when a new season begins, so the season is watched as well. It
    // also supplies the number for the title, which the constructor left empty.
    rankService.season.Watch(*this, [this](const SeasonalRankTime& now) {
        if (title)
            title->text = "<rainb f=0.2>S" + std::to_string(now.season) + " 赛季通行证</rainb>";
        Refresh();
    });
}

bool SeasonRewards::IsClaimed(const Row& row, bool isPaid) const {
    // The record stores the highest number claimed, not a list: if `free` is 15, the rows up to 15
    // count as claimed and row 20 does not.
    if (!isPaid) return GetSeasonStatus().free >= row.number;
    // The legendary item has a flag of its own, because it is claimed separately from the moon
    // dust that `paid` counts. This applies to the paid column only; the free column was handled
    // above.
    return row.isLegend ? GetSeasonStatus().legend5 != 0 : GetSeasonStatus().paid >= row.number;
}

std::string SeasonRewards::GetStatusText() const {
    const int days = GetDaysLeft();
    if (IsPaidRewardTrackBought())
        return days > 0 ? std::to_string(days) + " 天后到期" : "即将到期";
    // Matches CanBuyPaidRewardTrack, which refuses the pass before the first duel. The test for
    // `days` lets players without duels still read that the sale is over once the season has
    // ended.
    if (days > 0 && GetRewardTrackProgress() == 0) return "打过排位赛就能开通";
    // Counts the days before the last one: with 3 days left the text says 2, with 1 it names the
    // last day, and with 0 the sale has ended.
    if (days > 1) return std::to_string(days - 1) + " 天后停售";
    return days == 1 ? "赛季最后一天" : "已停售";
}

}  // namespace

void OpenSeasonRewards(App& app) { Open<SeasonRewards>(app, "VCSeasonalRankRewards").Show(); }
