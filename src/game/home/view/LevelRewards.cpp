#include "game/account/Account.h"
#include "game/data/Data.h"
#include "game/data/MyAccount.h"
#include "game/data/Progress.h"
#include "game/data/Tables.h"
#include "game/equipment/view/EquipmentCodex.h"
#include "game/home/view/OpenHomeScreens.h"
#include "game/store/StoreChanges.h"
#include "game/store/view/RewardTrack.h"

namespace {

class LevelRewards : public RewardTrack {
public:
    explicit LevelRewards(Object& object);
    void Start() override;

private:
    int GetRewardTrackProgress() const override { return GetMyLevel(app); }
    bool IsPaidRewardTrackBought() const override { return GetClaimedRewards().unlockedPaid != 0; }
    bool IsClaimed(const Row& row, bool isPaid) const override;
    int GetFirstVisibleRow() const override {
        return GetRewardTrackProgress() < 4 ? 0 : GetRewardTrackProgress() - 2;
    }
    Task<Response<BasicClass>> ClaimMoonDust(int level, bool isPaid) override {
        return app.Get<Account>().Execute<GetLevelMoonRewardRequest>(level, isPaid);
    }
    void OpenLegendItemChoice(int level) override {
        ShowEquipmentCodex(app, CodexPurpose::LEVELREWARD, level);
    }
    const StructLevelReward& GetClaimedRewards() const {
        return app.Get<Data>().account.Get().levelReward;
    }
};

LevelRewards::LevelRewards(Object& object)
    : RewardTrack(
          object, *GetIapProductByPackId(PackLevelReward),
          {.picture = "commercializeLevel",
           .title = "进阶升级奖励",
           .priceBefore = "910",
           .value = "928%\n超值",
           .benefits = {"升级再领一份月尘，直到 30 级", "升到 5、15、25 级，每次自选一件传说装备"},
           .numberColumnTitle = "等级",
           .paidColumnTitle = "进阶升级奖励",
           .notBoughtText = "开通进阶升级奖励来解锁吧！",
           .notReachedText = "升级来解锁吧！"},
          CreateRows(object.app.Get<Tables>().GetLevelRewards(), &LevelRewardMeta::level)) {
    titleContent = "升级奖励";
}

void LevelRewards::Start() {
    RewardTrack::Start();
    app.Get<Data>().account.Watch(*this, &StructMe::levelReward,
                                  [this](const auto&) { Refresh(); });
}

bool LevelRewards::IsClaimed(const Row& row, bool isPaid) const {
    const StructLevelReward& claimed = GetClaimedRewards();
    if (!isPaid) return claimed.free >= row.number;
    if (!row.isLegend) return claimed.paid >= row.number;
    return (row.number == 5 && claimed.legend5) || (row.number == 15 && claimed.legend15) ||
           (row.number == 25 && claimed.legend25);
}

}  // namespace

void OpenLevelRewards(App& app) { Open<LevelRewards>(app, "VCLevelRewards").Show(); }
