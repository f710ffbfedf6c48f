#pragma once
// A game server and its players, without a network between them.
#include <doctest/doctest.h>

#include <ctime>

#include "engine/core/ResourceFolder.h"
#include "game/account/requests/AccountRequests.h"
#include "game/account/requests/MatchRequests.h"
#include "game/account/requests/PaymentRequests.h"
#include "game/account/requests/SignInRequests.h"
#include "server/Endpoint.h"
#include "tests/TestFolder.h"

inline const Tables& ShippedTables() {
    static const Tables tables(ResourceFolder(), true);
    return tables;
}

struct World {
    explicit World(const std::string& oldestVersion = "") : oldestVersion(oldestVersion) {
        std::tm noon{.tm_hour = 12, .tm_mday = 10, .tm_mon = 5, .tm_year = 126, .tm_isdst = -1};
        server.MoveClock(std::mktime(&noon) - server.clock.Now());
        server.random = RandomSource(1);
    }

    const std::string oldestVersion;  // of the app, that may play
    TestFolder folder;
    const Settings settings{
        folder.Write("Settings.txt",
                     "SignInKey = sesame\nStorageKeyId = id\nStorageKey = key\n"
                     "BattleSalt = abcdef\nContact = 信箱 <a@b>\nGroupLink =\nConfigIdSingle = "
                     "one\nConfigIdTeam = two\nBattleHostKey = hosts\nBattleSeed =\n"
                     "DownloadLink =\nGroupNumber =\nDouyinGroup =\n"
                     "OldestVersion = " +
                         oldestVersion + "\n"),
        {}};

    // A battle server on another machine, as far as the game server sees it.
    void OfferHost() {
        const auto take = [this](const BattleSetup* order) {
            if (order) orders.push_back(*order);
        };
        server.battles.RegisterHost("127.0.0.9", 0, take, [this] { return isHostAlive; });
    }
    std::vector<BattleSetup> orders;  // that it was given
    bool isHostAlive = true;

    // What the payment app says once somebody has paid this order; gives its number back.
    std::string Paid(const std::string& order) {
        const std::string proof = PlatformToken("paid", order, settings.Text("SignInKey")),
                          form = records::ToForm(OrderPaidRequest{order, proof});
        CHECK(!server.HandleRequest({"POST", OrderPaidRequest::path, "", "", form}).isRefusal);
        return order;
    }

    GameServer server{{.folder = folder.path / "data", .port = 0}, ShippedTables(), settings};
    // Its time only moves by MoveClock, until a phone brings the first request over the network.
    std::optional<ServerClock::FreezeTime> standstill{server.clock};
};

constexpr int hour = 3600, day = 24 * hour;

struct KeepName {};

// Signs in when made.
struct TestPlayer {
    TestPlayer(World& world, const std::string& name) : TestPlayer(world, name, KeepName{}) {
        Edit([&](PlayerRecord& record) {
            record.me.profile.name = name;
            record.me.profile.welcome = 4;
        });
    }
    TestPlayer(World& world, const std::string& name, KeepName) : world(world) {
        const auto answer = Ask(
            LoginRequest{name, PlatformToken("qq", name, world.settings.Text("SignInKey")), "qq"});
        REQUIRE(answer.data);
        token = answer.data->token;
        id = std::stoi(answer.data->userId);
    }

    template <class Request>
    ResponseClass<typename Request::Data> Ask(const Request& request) {
        const std::string form = records::ToForm(request);
        const SerializedReply reply =
            world.server.HandleRequest({"POST", Request::path, "", token, std::string_view(form)});
        return records::FromJson<ResponseClass<typename Request::Data>>(reply.text);
    }

    // The data of a request that must succeed.
    template <class Request>
    typename Request::Data Get(const Request& request) {
        const auto answer = Ask(request);
        REQUIRE_MESSAGE(answer.code == 200, answer.message);
        return answer.data.value_or(typename Request::Data{});
    }

    // The key of the refusal, or "" when there is none.
    template <class Request>
    std::string Refusal(const Request& request) {
        const auto answer = Ask(request);
        return answer.code == 200 ? "" : answer.message;
    }

    // For anyone to play with. Gives the ticket, of which the player knows by then.
    std::string Search() {
        const MatchTicket ticket = Get(CreateTicketRequest{.players = {{.userId = id}}});
        return Get(GetTicketRequest{ticket.id}).id;
    }

    // As an open app does, which has heard all that was told so far.
    void Listen(std::function<bool()> isThere = [] { return true; }) {
        constexpr auto all = std::numeric_limits<std::int64_t>::max();
        const AwaitNoticesRequest ask{.lastHeard = all, .chatChange = all};
        world.server.notices.Poll(
            id, ask, [](std::string_view) {}, std::move(isThere));
    }

    // All that they were told since the first time, each notice as its key and data.
    std::vector<std::string> Hear() {
        const auto heard = std::make_shared<std::vector<std::string>>();
        world.server.notices.Poll(id, {}, [heard](std::string_view text) {
            const auto told = records::FromJson<ResponseClass<Notices>>(text);
            for (const Notice& notice : told.data->notices)
                heard->push_back(notice.key + notice.data);
        });
        return *heard;
    }

    StructMe Me() { return Get(InfoMeRequest{}); }

    template <class Change>
    void Edit(Change change) {
        change(*world.server.players.FindForUpdate(id));
        world.server.Commit();
    }

    World& world;
    std::string token;
    std::int32_t id = 0;
};
