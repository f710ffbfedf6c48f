#include "game/ranks/StartDuel.h"

#include <random>

#include "engine/core/WorldTime.h"
#include "game/account/Account.h"
#include "game/account/Answered.h"
#include "game/account/PlayerScreen.h"
#include "game/account/requests/RankedRequests.h"
#include "game/battle/run/MatchData.h"
#include "game/data/AppVersion.h"
#include "game/data/UserData.h"
#include "game/match/Launch.h"
#include "game/ranks/Duels.h"
#include "game/ranks/SeasonalRankService.h"

static const char* WordsFor(const std::string& refusal) {
    static constexpr std::pair<const char*, const char*> words[] = {
        {"BattleTimesLimit", noDuelsLeft},
        {"NoEnoughStar", "<sprite name=\"star\">星尘不够……"},
        {"NotInSeason", "这个赛季结束啦！"},
        {"HasRevenged", "已经反击过啦！"},
        {"NoValidTime", "休赛中（0:00-6:00），早点休息噢！"},
        {"NoValidVersion", "游戏版本太低啦，快去升级！"},
    };
    for (const auto& [key, text] : words)
        if (refusal == key) return text;
    return "挑战遇到了一些问题……";
}

template <class T>
static void TellWhyNot(App& app, const Outcome<T>& answer) {
    app.Get<PlayerScreen>().Alert(answer.ending == Ending::NoAnswer ? "网络连接坏了……"
                                                                    : WordsFor(answer.message));
}

// Each of its stories is another map.
static int DrawStory() {
    static constexpr int first = 2, last = 6;
    std::random_device chance;
    return std::uniform_int_distribution(first, last)(chance);
}

static Task<> Start(App& app, int enemy, int record) {
    std::optional<PlayerWaits> veil(app);
    auto& season = app.Get<SeasonalRankService>();
    Task<SeasonalRankService::Answer> sending = season.SendKeptReport();
    // The server would count a duel that it has not heard of as lost.
    if (const SeasonalRankService::Answer sent = co_await sending; !IsAnswered(sent)) {
        veil.reset();
        co_return TellWhyNot(app, sent);
    }
    Task<Outcome<SeasonalRankBossRsp>> asked =
        app.Get<Api>().Ask<StartSeasonalRankMatchRequest>(enemy, record > 0, record, GetVersion());
    const Outcome<SeasonalRankBossRsp> duel = co_await asked;
    Data& data = app.Get<Data>();
    if (!data.me) co_return;
    if (!duel || !duel.data.boss) {
        veil.reset();
        co_return TellWhyNot(app, duel);
    }
    season.SeasonalRankBattleToken = duel.data.token;
    app.Get<Account>().RenewSoon();  // it had its price
    const auto boss =
        UserDataNormalize(app.Get<Tables>(), *duel.data.boss, 1, app.Get<WorldTime>().Now());
    GoStory(data, app.Get<MatchData>(), {DrawStory(), enemy, record, {boss}});
    if (co_await Launch(app)) co_return;
    data.mode = ModeType::REMOTECLIENT;
    ToastPlayer(app, "匹配失败了……");
}

void StartDuel(App& app, int enemyUserId, int revengeRecordId) {
    app.loop.Run(app, Start(app, enemyUserId, revengeRecordId));
}
