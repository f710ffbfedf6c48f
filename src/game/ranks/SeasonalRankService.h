#pragma once
#include "engine/core/App.h"
#include "game/account/Api.h"
#include "game/data/SeasonalRank.h"

// How a duel has ended.
struct DuelReport {
    std::int32_t enemy = 0;
    bool hasWon = false;
    std::string token;
    ResultStateReq state;
    RECORD(DuelReport, enemy, hasWon, token, state)
};

// The ranked season and the player's duels in it. How they stand there is `season` of the account.
// A service of the app.
class SeasonalRankService : public Tracked {
public:
    explicit SeasonalRankService(App& app);

    Task<bool> LoadMySeasonalRank();
    Task<bool> RefreshMySeasonalRank();  // unless nobody has looked at it yet
    void SetMySeasonalRankInfo(const SeasonalRank& rank);

    Property<SeasonalRankTime> season;
    // The players ranked around this one, as far as they came with that.
    Property<std::vector<SeasonalRankInfo>> group;

    // The last day counts; 0 before the season and after it.
    int SeasonLeftDays(std::int64_t now) const;

    // A duel against that player's recorded boss. With the record of a fight that was lost to them
    // it makes good for that. It has its price, whether or not it is played.
    Task<Outcome<SeasonalRankBossRsp>> StartSeasonalRankMatch(int enemy, int revengeRecordId);
    std::string SeasonalRankBattleToken;  // of the latest duel

    // One that has counted, though its answer never came. The game server gives it again for
    // nothing, until the player looks for other opponents.
    struct Duel {
        int enemy, revengeRecordId;
        bool operator==(const Duel&) const = default;
    };
    std::optional<Duel> PaidDuel() const;
    int DuelsToday() const;  // that have counted
    Task<Outcome<SeasonalRankEnemyRsp>> FindOpponents();

    // How a duel has ended stays on this phone until the game server has answered to it, be it
    // after a restart. Whatever needs the player's standing sends it first.
    void KeepReport(bool hasWon, ResultStateReq state);
    using Answer = Outcome<SeasonalRankResultRsp>;
    Task<Answer> SendKeptReport();  // or the answer to the last one

private:
    Task<Answer> Send(const std::string& text);
    Task<Outcome<SeasonalRankBossRsp>> Start(int enemy, int revengeRecordId);

    App& app;
    Answer answered{.ending = Ending::Refused};
    struct Asked {
        Duel duel;
        int number;  // among the day's, once it has counted
    };
    std::optional<Asked> unheard;  // whether it has counted shows in the account
};
