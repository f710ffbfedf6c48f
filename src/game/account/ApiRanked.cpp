/*
 * Reports the results of guild and seasonal battles to the server with a signature. Both report
 * methods write the battle as JSON, have SignSoloBattleResult sign that text together with the
 * token, the user id and the scores, and then send text and signature in one request.
 */
#include "engine/core/Settings.h"
#include "engine/records/Json.h"
#include "game/account/Api.h"
#include "game/account/requests/BattleSign.h"
#include "game/account/requests/GuildWarRequests.h"
#include "game/account/requests/RankedRequests.h"
#include "game/data/Data.h"

std::string Api::SignSoloBattleResult(std::string_view token, std::string_view state,
                                      std::initializer_list<std::int32_t> scores) const {
    const Settings& settings = app.Get<Settings>();
    const std::string salt = settings.Has("BattleSalt") ? settings.GetText("BattleSalt") : "";
    // The user id is that of whoever is signed in at this moment, not one from the battle, so sign
    // before the account can change.
    return SignBattleResult(token, state, salt, data.MyUserId(), scores);
}

Task<Response<>> Api::GuildPkBattleResultAsync(int attackScore, int defenseScore, std::string token,
                                               const ResultStateReq& battle, std::string buff,
                                               std::string defenseScoreDetail) {
    // Converted once, because the text that is sent has to be exactly the text that was signed.
    const std::string state = records::ToJson(battle);
    const std::string signature = SignSoloBattleResult(token, state, {attackScore, defenseScore});
    return Call<GuildPkBattleResultRequest>(attackScore, defenseScore, token, state, signature,
                                            buff, defenseScoreDetail);
}

Task<Response<SeasonalRankResultRsp>> Api::ResultSeasonalRankBattle(int enemy, bool hasWon,
                                                                    std::string token,
                                                                    const ResultStateReq& battle) {
    const std::string state = records::ToJson(battle);
    // The flag becomes a number, 1 for a win and 0 for a loss, and the request below sends that
    // same number. Change both together.
    const std::string signature = SignSoloBattleResult(token, state, {hasWon});
    return Call<ResultSeasonalRankBattleRequest>(enemy, std::int32_t(hasWon), token, state,
                                                 signature);
}
