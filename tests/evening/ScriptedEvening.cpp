#include "tests/evening/ScriptedEvening.h"

using nlohmann::json;

template <class T>
static json AsJson(const T& record) {
    return json::parse(records::ToJson(record));
}

static void Sort(json& list) { std::sort(list.begin(), list.end()); }

static json ShownBy(const TestPhone& who) {
    const MyAccount& mine = who.AccountData();
    json shown{{"me", AsJson<StructMe>(mine)},
               {"season", AsJson(mine.season)},
               {"guild", AsJson(mine.myGuild.value_or(GuildDetail{}))},
               {"unread", who.im.unreadCount.Get()},
               {"isInTeam", who.invites.HasPaired()},
               {"isSearching", who.service->IsMatchmaking()}};
    for (const auto* talks : {&who.talks->GuildConversations(), &who.talks->Private()})
        for (const Conversation& talk : *talks)
            shown["talks"].push_back({talk.showName, talk.unreadCount, talk.isPinned});
    return shown;
}

json GetFinalState(ScriptedEvening& evening) {
    GameServer& server = evening.world.server;
    json end;
    for (const TestPhone* who : {&evening.ann, &evening.bob}) {
        json &phone = end[who->name] = ShownBy(*who),
             &kept = end["server"][who->name] = AsJson(*server.players.Find(who->Id()));
        for (json* me : {&phone["me"], &kept["me"]}) Sort((*me)["item"]);  // the order is random
        kept["duel"].erase("token");
    }
    for (const char* table : {"likes", "report", "guild", "guildApply", "invite", "run", "fight",
                              "openFight", "message", "reader"})
        end["server"][table] =
            *server.database.QueryValue<int>(std::string("SELECT count(*) FROM ") + table);
    end = end.flatten();
    for (json& value : end)
        if (value.is_number() && value > 1'000'000'000) value = "a time";
    return end;
}
