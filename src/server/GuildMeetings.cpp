#include "server/GuildMeetings.h"

#include "engine/records/Json.h"
#include "game/data/GameDay.h"
#include "server/Guilds.h"
#include "server/Season.h"

static constexpr int lowestScore = 1000;

static std::optional<GuildMeeting> Read(const std::optional<std::string>& record) {
    return record ? std::optional(records::FromJson<GuildMeeting>(*record)) : std::nullopt;
}

std::optional<GuildMeeting> FindMeeting(GameServer& server, std::int32_t guild, int back) {
    return Read(
        server.file.Find<std::string>("SELECT record FROM meeting WHERE ? IN (guildA, guildB) "
                                      "ORDER BY id DESC LIMIT 1 OFFSET ?",
                                      guild, back));
}

std::optional<GuildMeeting> MeetingToday(GameServer& server, std::int32_t guild) {
    const auto meeting = FindMeeting(server, guild);
    const bool isToday = meeting && meeting->day == TimeStampToStartOfDay(server.clock.Now());
    return isToday && meeting->b.guild > 0 ? meeting : std::nullopt;
}

void Keep(GameServer& server, const GuildMeeting& meeting) {
    server.file.Do("UPDATE meeting SET isOver = ?, record = ? WHERE id = ?", meeting.result > 0,
                   records::ToJson(meeting), meeting.id);
}

static void Add(GameServer& server, GuildMeeting meeting) {
    server.file.Do(
        "INSERT INTO meeting (day, guildA, guildB, isOver, record) "
        "VALUES (?, ?, ?, 0, '')",
        meeting.day, meeting.a.guild, meeting.b.guild);
    meeting.id = static_cast<std::int32_t>(server.file.LastId());
    Keep(server, meeting);
}

// Nobody falls below the score that all begin with.
static int ChangeScore(GameServer& server, std::int32_t guild, int change) {
    const int score = server.file.Find<int>("SELECT warScore FROM guild WHERE id = ?", guild)
                          .value_or(lowestScore);
    const int next = std::max(score + change, lowestScore);
    server.file.Do("UPDATE guild SET warScore = ? WHERE id = ?", next, guild);
    return next - score;
}

void End(GameServer& server, GuildMeeting& meeting) {
    constexpr int win = 50, loss = -30, reward = 50;
    const auto scores = [](const MeetingSide& side) {
        return std::pair(side.attackScore, side.defenseScore);
    };
    meeting.result = scores(meeting.a) > scores(meeting.b)   ? 1
                     : scores(meeting.a) < scores(meeting.b) ? 2
                                                             : 3;
    for (MeetingSide* side : {&meeting.a, &meeting.b}) {
        const bool hasWon = meeting.result == (side == &meeting.a ? 1 : 2);
        if (meeting.result != 3)
            side->scoreDelta = ChangeScore(server, side->guild, hasWon ? win : loss);
        Reward(server, side->guild, reward * (side->IsDone() + hasWon));
    }
    Keep(server, meeting);
}

static MeetingSide SideOf(const Guild& guild) {
    return {.guild = guild.id, .name = guild.name, .avatar = guild.avatar};
}

// Those nearest in the ranking meet. Guilds with too few members forfeit the day.
static void Pair(GameServer& server, std::int64_t day) {
    constexpr int forfeit = -50;
    std::optional<MeetingSide> waiting;
    for (const auto& [id] :
         server.file.Rows<std::int32_t>("SELECT id FROM guild ORDER BY warScore DESC, id")) {
        const Guild guild = *FindGuild(server.file, id);
        MeetingSide side = SideOf(guild);
        if (guild.members < warDefenders) {
            side.scoreDelta = ChangeScore(server, id, forfeit);
            Add(server, {.day = day, .a = side, .result = 2});
        } else if (waiting) {
            Add(server, {.day = day, .a = *waiting, .b = side});
            waiting.reset();
        } else {
            waiting = side;
        }
    }
}

static void BeginWarSeason(GameServer& server, std::int32_t season) {
    const auto last =
        server.file.Find<std::int32_t>("SELECT value FROM setting WHERE name = 'warSeason'");
    if (last == season) return;
    server.file.Do("UPDATE guild SET warScore = ?", lowestScore);
    server.file.Do("INSERT OR REPLACE INTO setting VALUES ('warSeason', ?)", season);
}

static void EndUntil(GameServer& server, std::int64_t day) {
    for (const auto& [record] : server.file.Rows<std::string>(
             "SELECT record FROM meeting WHERE NOT isOver AND day < ?", day)) {
        auto meeting = records::FromJson<GuildMeeting>(record);
        End(server, meeting);
    }
}

void BeginWarDay(GameServer& server) {
    const std::int64_t now = server.clock.Now(), today = TimeStampToStartOfDay(now);
    EndUntil(server, today);
    if (!server.file.Find<int>("SELECT 1 FROM meeting WHERE day = ?", today)) {
        BeginWarSeason(server, SeasonAt(now).id);
        Pair(server, today);
    }
    if (IsRestTime(now)) EndUntil(server, today + 1);
}
