#include "tests/evening/ScriptedEvening.h"

#include "game/data/EquipmentRows.h"

using nlohmann::json;

template <class T>
static json AsJson(const T& record) {
    return json::parse(records::ToJson(record));
}

static void SortJsonList(json& list) { std::sort(list.begin(), list.end()); }

static json GetShownState(const TestPhone& who) {
    const MyAccount& mine = who.AccountData();
    json shown{{"me", AsJson<StructMe>(mine)},
               {"season", AsJson(mine.season)},
               {"guild", AsJson(mine.myGuild.value_or(GuildDetail{}))},
               {"unread", who.im.unreadCount.Get()},
               {"isInTeam", who.invites.HasPaired()},
               {"isSearching", who.matchmaking->IsMatchmaking()}};
    for (const auto* conversationList :
         {&who.conversationList->GuildConversations(), &who.conversationList->Private()})
        for (const Conversation& talk : *conversationList)
            shown["talks"].push_back({talk.showName, talk.unreadCount, talk.isPinned});
    return shown;
}

json GetFinalState(ScriptedEvening& evening) {
    GameServer& server = evening.world.server;
    json end;
    for (const TestPhone* who : {&evening.ann, &evening.bob}) {
        json &phone = end[who->name] = GetShownState(*who),
             &kept = end["server"][who->name] = AsJson(*server.players.Find(who->GetUserId()));
        for (json* me : {&phone["me"], &kept["me"]})
            SortJsonList((*me)["item"]);  // a lost message can change their order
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
