#include "server/GuildWar.h"

#include <charconv>
#include <numeric>

#include "game/account/requests/BattleSign.h"
#include "game/account/requests/RankedRequests.h"
#include "game/battle/run/stories/GuildWarInfo.h"
#include "game/data/GameDay.h"
#include "server/Areas.h"
#include "server/Fights.h"
#include "server/GuildMeetings.h"
#include "server/Guilds.h"
#include "server/Season.h"
#include "server/Tokens.h"
#include "server/Users.h"

static constexpr Refusal noGuild{"HasNotJoinedGuild"};

int WarRankOf(GameServer& server, std::int32_t guild) {
    BeginWarDay(server);
    return 1 + *server.file.Find<int>(
                   "SELECT count(*) FROM guild AS other, guild AS own WHERE own.id = ? AND "
                   "(other.warScore > own.warScore OR "
                   "(other.warScore = own.warScore AND other.id < own.id))",
                   guild);
}

static std::vector<Guild4Pk> RowsAfter(GameServer& server, int place) {
    std::vector<Guild4Pk> rows;
    for (const auto& [id, score] : server.file.Rows<std::int32_t, std::int32_t>(
             "SELECT id, warScore FROM guild ORDER BY warScore DESC, id LIMIT ? OFFSET ?", pageRows,
             place)) {
        const Guild guild = *FindGuild(server.file, id);
        rows.push_back({id, score, ++place, guild.avatar, guild.name,
                        server.clock.Now() < guild.monthlyCardExpiredAt});
    }
    return rows;
}

static GuildPkStatus StatusOf(const GuildMeeting& meeting) {
    const auto& [id, day, a, b, result] = meeting;
    return {id,
            a.guild,
            b.guild,
            a.name,
            b.name,
            a.avatar,
            b.avatar,
            a.attackScore,
            b.attackScore,
            a.defenseScore,
            b.defenseScore,
            static_cast<std::int32_t>(a.attackers.size()),
            static_cast<std::int32_t>(b.attackers.size()),
            day,
            result};
}

// A guild's group are those ranked around it.
static Reply<GuildPkSeason> SeasonInfo(GameServer& server, PlayerRecord& me,
                                       const GuildPkSeasonInfoGetRequest&) {
    const auto guild = GuildOf(server, me);
    if (!guild) return noGuild;
    const int place = WarRankOf(server, guild->id);
    const auto meeting = MeetingToday(server, guild->id);
    if (!meeting && guild->members < warDefenders) return Refusal{"NoEnoughMembers"};
    const Season season = SeasonAt(server.clock.Now());
    GuildPkSeason info{.rankInfos = RowsAfter(server, (place - 1) / guildsInGroup * guildsInGroup),
                       .seasonTime = GuildPkSeasonTime{season.start, season.end, season.number},
                       .myRankInfo = RowsAfter(server, place - 1).front(),
                       .hasAttacked = me.day.hasAttackedGuild};
    if (meeting) info.status = StatusOf(*meeting);
    me.warReadAt = server.clock.Now();
    return info;
}

static Reply<Guilds4PkResponse> Ranking(GameServer& server, const PlayerRecord&,
                                        const Guilds4PkListGetRequest& ask) {
    return Guilds4PkResponse{RowsAfter(server, std::max(ask.offset, 0))};
}

// Those who stand today, though some may have left since; without an opponent, those of tomorrow.
static Reply<GuildPkDefenceResponse> Defence(GameServer& server, const PlayerRecord& me,
                                             const GuildPkDefenceGetRequest&) {
    if (me.guild.guildId < 1) return noGuild;
    const std::vector<std::int32_t> members = MembersOf(server, me.guild.guildId);
    BeginWarDay(server);
    auto meeting = MeetingToday(server, me.guild.guildId);
    if (!meeting && std::ssize(members) < warDefenders) return Refusal{"NoEnoughMembers"};
    const std::vector<std::int32_t> line =
        meeting ? meeting->Of(me.guild.guildId).defenders : DefendersOf(server, me.guild.guildId);
    GuildPkDefenceResponse answer;
    for (const std::int32_t id : members) {
        GuildMember member = DescribeMember(server, *server.players.Find(id), me.Id());
        member.selected = std::ranges::count(line, id) > 0;
        answer.members.push_back(member);
    }
    return answer;
}

// From the first attack on, a new choice holds from the next day.
static Reply<> SetDefence(GameServer& server, const PlayerRecord& me,
                          const GuildPkDefenceSetRequest& ask) {
    const auto guild = GuildOf(server, me);
    if (!guild || guild->user != me.Id()) return Refusal{"NotGuildLeader"};
    const std::vector<std::int32_t> members = MembersOf(server, guild->id);
    std::set<std::int32_t> chosen;
    for (const std::int32_t id : ask.members)
        if (std::ranges::count(members, id) > 0) chosen.insert(id);
    if (std::ssize(ask.members) != warDefenders || std::ssize(chosen) != warDefenders)
        return Refusal{"NoValidMembers"};
    server.file.Do("UPDATE guild SET defenders = ? WHERE id = ?", records::ToJson(ask.members),
                   guild->id);
    BeginWarDay(server);
    if (auto meeting = MeetingToday(server, guild->id);
        meeting && meeting->result == 0 && meeting->Against(guild->id).attackers.empty()) {
        std::vector<std::int32_t>& line = meeting->Of(guild->id).defenders;
        line = ask.members;
        std::ranges::shuffle(line, server.chance);
        Keep(server, *meeting);
    }
    return Done{};
}

static Reply<TreasureListData> Treasures(GameServer&, const PlayerRecord& me,
                                         const GetGuildWarTreasureRequest&) {
    return TreasureListData{me.guildWarTreasures};
}

static Reply<> SetTreasures(GameServer& server, PlayerRecord& me,
                            const UpdateGuildWarTreasureRequest& ask) {
    const auto treasures = TreasuresForBoss(server.tables, ask.treasure);
    if (!treasures) return Refusal{"NoValidTreasures"};
    me.guildWarTreasures = *treasures;
    return Done{};
}

// Why the player cannot attack now, or nothing.
static std::string_view Obstacle(GameServer& server, const PlayerRecord& me,
                                 std::optional<GuildMeeting>& meeting) {
    constexpr int secondsOfAttack = 180;
    const std::int64_t now = server.clock.Now();
    if (IsRestTime(now)) return "NoValidTime";
    if (now < TimeStampToEndOfDay(me.guild.joinAt)) return "CannotBattleOnDayOne";
    if (!meeting) return "NoMatchedOpponentGuild";
    if (meeting->result > 0) return "AlreadyHasResult";
    if (!FindGuild(server.file, meeting->Against(me.guild.guildId).guild))
        return "OpponentGuildHasBeenDisbanded";
    const MeetingSide& side = meeting->Of(me.guild.guildId);
    if (me.day.hasAttackedGuild) return "HasAttackedToday";
    if (std::ssize(side.attackers) >= warAttacks) return "NoEnoughAttackCount";
    if (!HasStanding(server, *meeting, me.guild.guildId)) return "AllUsersDeleted";
    if (now < side.attackSince + secondsOfAttack &&
        IsFighting(server, side.attackers.back(), SoloFight::GuildAttack))
        return "GuildMemberIsAttacking";
    return "";
}

static GuildPkBoss BossOf(GameServer& server, std::int32_t id) {
    const PlayerRecord* player = FindDefender(server, id);
    if (!player) return {};
    const StructUserRaw user = Describe(server, *player, ItemSchemeType::GuildWar);
    const auto& chosen = player->guildWarTreasures;
    return {user.profile, user.item, chosen.empty() ? player->me.pvpEnhanceTreasures : chosen};
}

static GuildPkBattle BattleOf(GameServer& server, const PlayerRecord& me, GuildMeeting& meeting) {
    GuildPkBattle battle{.token = me.attack.token,
                         .attackScore = me.attack.attackScore,
                         .buff = meeting.Of(me.guild.guildId).buff};
    for (const std::int32_t id : meeting.Against(me.guild.guildId).defenders)
        battle.boss.push_back(BossOf(server, id));
    return battle;
}

// The phone may never have got the answer, and asks again.
static bool HasJustBegun(GameServer& server, const PlayerRecord& me,
                         const std::optional<GuildMeeting>& meeting) {
    constexpr int seconds = 20;
    return meeting && me.attack.meeting == meeting->id && !me.attack.hasResult &&
           server.clock.Now() < me.attack.startedAt + seconds;
}

// The places of deleted accounts count as beaten for whoever gets there.
static void PassEmptyPlaces(GameServer& server, GuildMeeting& meeting, MeetingSide& side) {
    const std::vector<std::int32_t>& line = meeting.Against(side.guild).defenders;
    for (int place = side.attackScore / defenderPoints;
         place < std::ssize(line) && !FindDefender(server, line[place]); ++place) {
        side.attackScore = (place + 1) * defenderPoints;
        side.buff.clear();
    }
}

static Reply<GuildPkBattle> StartAttack(GameServer& server, PlayerRecord& me,
                                        const GuildPkBattleStartRequest& ask) {
    if (me.guild.guildId < 1) return noGuild;
    if (server.IsTooOld(ask.version)) return Refusal{"NoValidVersion"};
    BeginWarDay(server);
    auto meeting = MeetingToday(server, me.guild.guildId);
    if (HasJustBegun(server, me, meeting)) return BattleOf(server, me, *meeting);
    const std::string_view obstacle = Obstacle(server, me, meeting);
    if (!obstacle.empty()) return Refusal{obstacle};

    MeetingSide& side = meeting->Of(me.guild.guildId);
    PassEmptyPlaces(server, *meeting, side);
    side.attackers.push_back(me.Id());
    side.attackSince = server.clock.Now();
    Keep(server, *meeting);
    me.day.hasAttackedGuild = true;
    me.attack = {.token = RandomText(),
                 .meeting = meeting->id,
                 .attackScore = side.attackScore,
                 .startedAt = server.clock.Now()};
    BeginFight(server, me.Id(), SoloFight::GuildAttack);
    return BattleOf(server, me, *meeting);
}

static int PointsOf(int score, int defender) {
    return std::clamp(score - defender * defenderPoints, 0, defenderPoints);
}

// What the attacker has lost to each defender, joined by "+". Some may have been won back in
// between.
static std::optional<std::vector<int>> ReadDetails(std::string_view text) {
    std::vector<int> parts;
    const char *at = text.data(), *end = at + text.size();
    while (std::ssize(parts) < warDefenders) {
        int part = 0;
        const auto read = std::from_chars(at, end, part);
        if (read.ec != std::errc() || std::abs(part) > defenderPoints) return {};
        parts.push_back(part);
        if (read.ptr == end) return parts;
        if (*read.ptr != '+') return {};
        at = read.ptr + 1;
    }
    return {};
}

// One entry for each defender that was met.
static void KeepReport(GameServer& server, const PlayerRecord& me, const GuildMeeting& meeting,
                       const MeetingSide& other, int before, int after,
                       const std::vector<int>& details) {
    const std::size_t first = before / defenderPoints;
    for (std::size_t i = first; i < first + details.size() && i < other.defenders.size(); ++i) {
        const PlayerRecord* defender = FindDefender(server, other.defenders[i]);
        if (!defender) continue;
        const int place = static_cast<int>(i);
        const GuildPkReportItem item{
            .attackUserId = me.Id(),
            .defenseUserId = defender->Id(),
            .attackName = me.me.profile.name,
            .defenseName = defender->me.profile.name,
            .attackScore = PointsOf(after, place) - PointsOf(before, place),
            .defenseScore = details[i - first],
            .attackAvatar = me.me.profile.image1,
            .defenseAvatar = defender->me.profile.image1,
            .isSuccess = PointsOf(after, place) == defenderPoints,
            .attackGuild = me.guild.guildId,
            .time = server.clock.Now()};
        server.file.Do(
            "INSERT INTO guildAttack (meeting, against, time, record) VALUES (?, ?, ?, ?)",
            meeting.id, other.guild, item.time, records::ToJson(item));
    }
}

struct AttackResult {
    int attackScore, defenseScore;
    std::string buff;
    std::vector<int> details;
};

static void EndAttack(GameServer& server, PlayerRecord& me, GuildMeeting& meeting,
                      const AttackResult& result) {
    MeetingSide& side = meeting.Of(me.guild.guildId);
    MeetingSide& other = meeting.Against(me.guild.guildId);
    // Another member may have begun meanwhile, when this attack seemed to be given up.
    const int before = me.attack.attackScore, after = before + result.attackScore;
    if (after >= side.attackScore) {
        side.attackScore = after;
        side.buff = result.buff;
    }
    PassEmptyPlaces(server, meeting, side);
    other.defenseScore += result.defenseScore;
    me.attack.hasResult = true;
    EndFight(server, me.Id(), SoloFight::GuildAttack);
    KeepReport(server, me, meeting, other, before, after, result.details);
    EndIfOver(server, meeting);
}

// The defender who stands first has kept the attacker out.
void LoseAttack(GameServer& server, PlayerRecord& player) {
    auto meeting = MeetingOf(server, player);
    const bool isOpen = !player.attack.token.empty() && !player.attack.hasResult && meeting &&
                        meeting->result == 0 && player.guild.guildId > 0;
    if (!isOpen) return;
    player.attack.isForfeit = true;
    const std::string buff = meeting->Of(player.guild.guildId).buff;
    EndAttack(server, player, *meeting, {0, defenderPoints, buff, {defenderPoints}});
}

static void TakeBackForfeit(GameServer& server, PlayerRecord& me, GuildMeeting& meeting) {
    me.attack.isForfeit = false;
    Reopen(server, meeting);
    meeting.Against(me.guild.guildId).defenseScore -= defenderPoints;
    server.file.Do(
        "DELETE FROM guildAttack WHERE meeting = ? AND json_extract(record, '$.attackUserId') = ?",
        meeting.id, me.Id());
}

// A day that ended without a report is counted anew with it, as long as the next one lasts.
static bool IsClosed(GameServer& server, const PlayerRecord& me, const GuildMeeting& meeting) {
    const std::int64_t last = TimeStampToEndOfDay(TimeStampToEndOfDay(meeting.day));
    return meeting.result > 0 && (!me.attack.isForfeit || server.clock.Now() >= last);
}

// Why the result cannot count any more, or nothing.
static std::string_view WhyTooLate(GameServer& server, const PlayerRecord& me,
                                   const std::optional<GuildMeeting>& meeting) {
    if (me.guild.guildId < 1) return noGuild.key;
    if (SeasonAt(me.attack.startedAt).id != SeasonAt(server.clock.Now()).id) return "NotInSeason";
    const bool isReported = me.attack.hasResult && !me.attack.isForfeit;
    return isReported || !meeting || IsClosed(server, me, *meeting) ? "AlreadyHasResult" : "";
}

// Each defender costs time, by how much of them the attack has beaten.
static bool IsTooFast(GameServer& server, const PlayerRecord& me,
                      const std::vector<std::int32_t>& defenders, int points) {
    const int before = me.attack.attackScore, after = before + points;
    double least = 0;
    for (int place = 0; place < std::ssize(defenders); ++place) {
        const int won = PointsOf(after, place) - PointsOf(before, place);
        const PlayerRecord* defender = won > 0 ? FindDefender(server, defenders[place]) : nullptr;
        if (defender)
            least += LeastSecondsToBeat(server, *defender, ItemSchemeType::GuildWar, me) * won /
                     defenderPoints;
    }
    return static_cast<double>(server.clock.Now() - me.attack.startedAt) < least;
}

// What a defender carries on is a burden and no sentence.
static std::string WithoutExcess(std::string_view text) {
    constexpr int most = 99;
    std::map<int, int> counts;
    for (const auto& [id, count] : ReadBuffs(text)) counts[id] = std::min(count, most);
    return WriteBuffs({counts.begin(), counts.end()});
}

static Reply<> ReportAttack(GameServer& server, PlayerRecord& me,
                            const GuildPkBattleResultRequest& ask) {
    if (me.attack.token.empty() || ask.token != me.attack.token) return Refusal{"NoValidToken"};
    if (ask.sign != BattleSign(ask.token, ask.state, server.settings.Text("BattleSalt"), me.Id(),
                               {ask.attackScore, ask.defenseScore}))
        return Refusal{"NoValidSign"};
    BeginWarDay(server);
    auto meeting = MeetingOf(server, me);
    const std::string_view late = WhyTooLate(server, me, meeting);
    if (!late.empty()) return Refusal{late};

    const auto places = static_cast<int>(meeting->Against(me.guild.guildId).defenders.size());
    const int open = places * defenderPoints - me.attack.attackScore;
    const auto details = ReadDetails(ask.defenseScoreDetail);
    const bool isPossible =
        ask.attackScore >= 0 && ask.attackScore <= open && ask.defenseScore >= 0 &&
        ask.defenseScore <= defenderPoints && details &&
        std::accumulate(details->begin(), details->end(), 0) == ask.defenseScore;
    if (!isPossible) return Refusal{"NoValidScore"};
    if (IsTooFast(server, me, meeting->Against(me.guild.guildId).defenders, ask.attackScore))
        return Refusal{"NoValidTime"};
    if (me.attack.isForfeit) TakeBackForfeit(server, me, *meeting);
    EndAttack(server, me, *meeting,
              {ask.attackScore, ask.defenseScore, WithoutExcess(ask.buff), *details});
    return Done{};
}

static Reply<GuildPkReport> Report(GameServer& server, const PlayerRecord& me,
                                   const GuildPkReportGetRequest& ask) {
    constexpr int oldest = 2;
    if (me.guild.guildId < 1) return noGuild;
    if (ask.offset < 0 || ask.offset > oldest) return Refusal{"NoValidLog"};
    BeginWarDay(server);
    const auto meeting = FindMeeting(server, me.guild.guildId, ask.offset);
    if (!meeting) return Refusal{"NoValidLog"};
    const auto& [id, day, a, b, result] = *meeting;
    GuildPkReport report{
        GuildPkReportDaily{id, a.guild, b.guild, a.name, b.name, a.avatar, b.avatar, a.attackScore,
                           b.attackScore, a.defenseScore, b.defenseScore, day, result, a.scoreDelta,
                           b.scoreDelta},
        {}};
    for (const auto& [record] : server.file.Rows<std::string>(
             "SELECT record FROM guildAttack WHERE meeting = ? ORDER BY id DESC", id))
        report.logs.push_back(records::FromJson<GuildPkReportItem>(record));
    return report;
}

static Reply<GuildPkUnreadResponse> Unread(GameServer& server, const PlayerRecord& me,
                                           const GuildPkUnreadRequest&) {
    if (me.guild.guildId < 1) return GuildPkUnreadResponse{0};
    return GuildPkUnreadResponse{
        *server.file.Find<int>("SELECT count(*) FROM guildAttack WHERE against = ? AND time > ?",
                               me.guild.guildId, std::max(me.warReadAt, me.guild.joinAt))};
}

static constexpr Endpoint endpoints[] = {
    on<SeasonInfo>,   on<Ranking>,     on<Defence>,      on<SetDefence>, on<Treasures>,
    on<SetTreasures>, on<StartAttack>, on<ReportAttack>, on<Report>,     on<Unread>,
};

std::span<const Endpoint> GuildWarEndpoints() { return endpoints; }
