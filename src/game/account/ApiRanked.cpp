#include "engine/core/Settings.h"
#include "engine/records/Json.h"
#include "game/account/Api.h"
#include "game/account/requests/BattleSign.h"
#include "game/account/requests/RankedRequests.h"
#include "game/data/AppVersion.h"

Task<Outcome<SeasonalRank>> Api::LoadMySeasonalRank() { return Ask<LoadMySeasonalRankRequest>(); }

Task<Outcome<SeasonalRankAll>> Api::LoadAllSeasonalRank(int offset) {
    return Ask<LoadAllSeasonalRankRequest>(offset);
}

Task<Outcome<SeasonalRankEnemyRsp>> Api::LoadSeasonalRanksMatched() {
    return Ask<LoadSeasonalRanksMatchedRequest>();
}

Task<Outcome<SeasonalRankBossRsp>> Api::StartSeasonalRankMatch(int enemyId, int revengeRecordId) {
    return Ask<StartSeasonalRankMatchRequest>(enemyId, revengeRecordId > 0, revengeRecordId,
                                              GetVersion());
}

Task<int> Api::GetSeasonalRankTaskReward() {
    const Outcome<BasicClass> reward = co_await Ask<GetSeasonalRankTaskRewardRequest>();
    co_return int(reward.data.Number().value_or(-1));
}

Task<Outcome<BasicClass>> Api::GetSeasonalRankMoonReward(int battle, int type) {
    return Ask<GetSeasonalRankMoonRewardRequest>(battle, type);
}

Task<Outcome<BasicClass>> Api::SeasonalRankRewardReceive(int itemId, ItemType itemType,
                                                         int battle) {
    return Ask<SeasonalRankRewardReceiveRequest>(itemId, std::int32_t(itemType), battle);
}

std::string Api::Sign(std::string_view token, std::string_view state,
                      std::initializer_list<std::int32_t> scores) const {
    const Settings& settings = app.Get<Settings>();
    const std::string salt = settings.Has("BattleSalt") ? settings.Text("BattleSalt") : "";
    return BattleSign(token, state, salt, data.me->userId, scores);
}

Task<Outcome<>> Api::GuildPkBattleResultAsync(int attackScore, int defenseScore, std::string token,
                                              std::string attribute, std::string treasure,
                                              std::string time, std::string boss, std::string buff,
                                              std::string defenseScoreDetail) {
    const std::string state = records::ToJson(ResultStateReq{attribute, treasure, time, boss});
    const std::string sign = Sign(token, state, {attackScore, defenseScore});
    return Ask<GuildPkBattleResultRequest>(attackScore, defenseScore, token, state, sign, buff,
                                           defenseScoreDetail);
}

Task<Outcome<SeasonalRankResultRsp>> Api::ResultSeasonalRankBattle(
    int enemy, bool hasWon, std::string token, std::string attribute, std::string treasure,
    std::string time, std::string boss) {
    const std::string state = records::ToJson(ResultStateReq{attribute, treasure, time, boss});
    const std::string sign = Sign(token, state, {hasWon});
    return Ask<ResultSeasonalRankBattleRequest>(enemy, std::int32_t(hasWon), token, state, sign);
}
