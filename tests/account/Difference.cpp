#include "game/account/requests/GuildMemberRequests.h"
#include "game/account/requests/InfoRequests.h"
#include "game/account/requests/RankedRequests.h"
#include "game/data/Data.h"
#include "game/data/GuildRules.h"
#include "game/data/MyAccount.h"
#include "tests/account/PhonePlayer.h"

static void AppendDifferences(const records::Type& type, const void* phone, const void* server,
                              const std::string& path, std::string& differences) {
    if (type.kind == records::TypeKind::Record) {
        for (const records::Field& field : type.fields())
            AppendDifferences(*field.type, field.GetAddressInRecord(phone),
                              field.GetAddressInRecord(server),
                              path + "." + std::string(field.name), differences);
        return;
    }
    if (type.container && type.container->size(phone) == type.container->size(server)) {
        for (std::size_t i = 0; i < type.container->size(phone); ++i)
            AppendDifferences(*type.element, type.container->at(phone, i),
                              type.container->at(server, i), path + "[" + std::to_string(i) + "]",
                              differences);
        return;
    }
    std::string phoneJson, serverJson;
    records::WriteJson(type, phone, phoneJson);
    records::WriteJson(type, server, serverJson);
    if (phoneJson != serverJson)
        differences += "\n" + path + ": phone " + phoneJson + ", server " + serverJson;
}

std::string DifferenceFromServer(const HeadlessClient& phone, World& world) {
    const auto queryServer = [&]<class Request>(const Request& request) {
        const std::string token = phone.storage.GetString("token");
        const std::string form = records::ToForm(request);
        const SerializedReply reply =
            world.server.HandleRequest({"POST", Request::path, "", token, form});
        const auto response = records::FromJson<ResponseClass<typename Request::Data>>(reply.json);
        REQUIRE(response.data);
        return *response.data;
    };
    std::string differences;
    const auto compare = [&]<class T>(const T& phone, const T& server, const char* name) {
        AppendDifferences(records::typeOf<T>, &phone, &server, name, differences);
    };
    const StructMe me = queryServer(InfoMeRequest{});
    const MyAccount& phoneAccount = phone.data.account.Get();
    compare(static_cast<const StructMe&>(phoneAccount), me, "me");
    // The phone only knows the season's data after a screen has loaded it.
    if (phone.season.season.Get().end != 0) {
        auto season = queryServer(LoadMySeasonalRankRequest{}).status;
        // Do not compare the rank, because duels of other players change it, too.
        season.myRank = phoneAccount.season.myRank;
        compare(phoneAccount.season, season, "season");
    }
    if (phoneAccount.myGuild) {
        GuildDetail phoneGuild = *phoneAccount.myGuild, serverGuild;
        if (me.guild) serverGuild = queryServer(GuildDetailGetRequest{me.guild->id});
        serverGuild.guild.applyStatus = {};
        // Ignore steps towards the next guild reward, because the server does not notify the phone
        // of each of them.
        for (GuildDetail* detail : {&phoneGuild, &serverGuild})
            detail->stats.rewardProgress /= fullGuildProgress;
        compare(phoneGuild.guild, serverGuild.guild, "guild");
        compare(phoneGuild.stats, serverGuild.stats, "stats");
    }
    return differences;
}
