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
class SeasonalRankService : public WeakRefTarget {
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
    // it makes good for that.
    struct Duel {
        int enemy, revengeRecordId;
        bool operator==(const Duel&) const = default;
    };
    // It counts, and has its price, once the game server has agreed. From then on, however late the
    // phone hears so, it is the paid one until it is fought: it is given again for nothing, and no
    // other begins.
    Task<Response<SeasonalRankBossRsp>> StartSeasonalRankMatch(int enemy, int revengeRecordId);
    std::optional<Duel> PaidDuel() const;
    void ClearPaidDuel();                 // the player is on their way
    std::string SeasonalRankBattleToken;  // of the latest duel
    int DuelsToday() const;               // that have counted
    Task<Response<SeasonalRankEnemyRsp>> FindOpponents();

    // How a duel has ended stays on this phone until the game server has answered to it, be it
    // after a restart. Whatever needs the player's standing sends it first.
    void SavePendingResult(bool hasWon, ResultStateReq state);
    using Answer = Response<SeasonalRankResultRsp>;
    Task<Answer> SendPendingResult();  // or the answer to the last one

private:
    Task<Answer> SendPending();
    Task<Answer> Send(const std::string& text);
    Task<Response<SeasonalRankBossRsp>> Start(Duel wanted);

    App& app;
    Answer lastResponse{.status = RequestStatus::Refused};
    struct Paid {
        Duel duel;
        SeasonalRankBossRsp answer;
        std::int64_t until;
    };
    std::optional<Paid> paid;
};
