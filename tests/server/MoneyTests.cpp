// Checks that players get what they have paid for, and nothing else.
#include <sys/resource.h>

#include <csignal>

#include "game/account/requests/ChatRequests.h"
#include "game/account/requests/GuildRequests.h"
#include "game/account/requests/PaymentRequests.h"
#include "game/account/requests/SocialRequests.h"
#include "game/store/Products.h"
#include "server/Photos.h"
#include "tests/server/Pictures.h"
#include "tests/server/World.h"

namespace {

// While this object exists, no file of this process can grow beyond this size, as if the disk were
// full.
class FullDisk {
public:
    explicit FullDisk(rlim_t bytes) {
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &usual);
        const rlimit limit{bytes, usual.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &usual); }

private:
    rlimit usual{};
};

// Returns the player's account as a new server would load it from the same files.
StructMe Kept(World& world, TestPlayer& player) {
    const TestFolder folder;
    for (const char* name : {"game.db", "game.db-wal"})
        std::filesystem::copy(world.folder.path / "data" / name, folder.path / name);
    GameServer later({.folder = folder.path, .port = 0}, ShippedTables(), world.settings);
    return later.players.Find(player.id)->me;
}

}  // namespace

TEST_CASE("a purchase that was refused because the disk is full has no effect later") {
    World world;
    world.server.log.enable = false;
    TestPlayer ann(world, "ann");
    const std::string avatar = std::to_string(ann.id) + "_1";
    ann.Edit([&](PlayerRecord& record) {
        record.me.profile.moon = 200;
        REQUIRE(SavePhoto(world.server.database, ann.id, avatar, Jpeg(32, 32)));
    });
    {
        const FullDisk disk(0);
        CHECK(ann.Refusal(GuildCreateRequest{"梦", {}, avatar}) == "ServerFault");
        CHECK(ann.Refusal(GuildExitRequest{1}) == "UserNotInThisGuild");
    }
    CHECK(ann.Me().profile.moon == 200);

    std::mt19937 chance(1);
    const auto log = world.folder.path / "data" / "game.db-wal";
    int moon = 200, granted = 0, refused = 0;
    for (int i = 0; i < 300; ++i, world.server.MoveClock(3)) {
        const AlipayData order = ann.Get(AlipayPrepayRequest{static_cast<std::int32_t>(i % 6)});
        world.Paid(order.outTradeNo);
        // The phone retries when the disk has space again.
        for (const bool isFull : {true, false}) {
            std::optional<FullDisk> disk;
            if (isFull) disk.emplace(std::filesystem::file_size(log) * (chance() % 120) / 100);
            const auto answer = ann.Ask(AlipayCheckPayRequest{order.outTradeNo});
            disk.reset();
            if (answer.code == 200 && isFull) ++granted;
            if (answer.code != 200) ++refused;
            if (answer.code == 200 && !isFull) moon += answer.data->moon;
            const int now = ann.Me().profile.moon;
            if (!isFull) REQUIRE(now == moon);
            if (i % 50 == 0) REQUIRE(Kept(world, ann).profile.moon == now);
        }
    }
    CHECK(granted > 20);
    CHECK(refused > 20);
}

TEST_CASE("a second server cannot use the same data folder") {
    World world;
    const GameServer::Options same{.folder = world.folder.path / "data", .port = 0};
    CHECK_THROWS_WITH_AS(GameServer(same, ShippedTables(), world.settings),
                         doctest::Contains("belongs to another server"), std::runtime_error);
}

TEST_CASE("an order is delivered once, and every repeated request gets the same response") {
    World world;
    TestPlayer ann(world, "ann"), bob(world, "bob");
    std::vector<std::string> packs;
    for (int i = 0; i < 3; ++i)
        packs.push_back(world.Paid(ann.Get(WechatPackPrepayRequest{PackNewPlayer}).outTradeNo));
    for (int i = 0; i < 2; ++i) {
        CHECK(ann.Get(WechatPackCheckPayRequest{packs[0]}).content == "5");
        CHECK(ann.Refusal(WechatPackCheckPayRequest{packs[1]}) == "HasBought");
        CHECK(bob.Refusal(WechatPackCheckPayRequest{packs[2]}) == "NoValidOrder");
    }
    CHECK(ann.Me().dream.moonChest0 == newPlayerPackTickets);

    // Each kind of order has its own endpoint. The others refuse it, because the client would
    // misread their responses.
    const std::string card = world.Paid(ann.Get(WechatCardPrepayRequest{}).outTradeNo);
    CHECK(ann.Refusal(WechatCheckPayRequest{card}) == "NoValidOrder");
    CHECK(ann.Refusal(WechatPackCheckPayRequest{card}) == "NoValidOrder");
    const std::string until = ann.Get(WechatCardCheckPayRequest{card}).content;
    CHECK(ann.Get(WechatCardCheckPayRequest{card}).content == until);
    CHECK(std::to_string(ann.Me().dream.card) == until);
    CHECK(ann.Me().profile.moon == seasonCardMoon);

    // Mini games choose the numbers of their orders, so two players can use the same number.
    MiniPrePayRequest order{.outTradeNo = "1", .type = 1};
    const auto bobs = bob.Get(order), anns = ann.Get(order);
    for (const TestPlayer* player : {&ann, &bob}) world.Paid(MiniOrderNumber(player->id, "1"));
    CHECK(ann.Refusal(CheckPaymentMiniRequest{bobs.sessionKey, "1"}) == "NoValidOrder");
    const std::string moon = ann.Get(CheckPaymentMiniRequest{anns.sessionKey, "1"}).content;
    CHECK(ann.Get(CheckPaymentMiniRequest{anns.sessionKey, "1"}).content == moon);
    CHECK(bob.Get(CheckPaymentMiniRequest{bobs.sessionKey, "1"}).content == moon);
    CHECK(bob.Me().profile.moon == std::stoi(moon));

    ann.Edit([](PlayerRecord& rich) { rich.me.profile.moon = 2'147'483'000; });
    ann.Get(WechatCheckPayRequest{world.Paid(ann.Get(WechatPrepayRequest{5}).outTradeNo)});
    CHECK(ann.Me().profile.moon == 2'147'483'647);
}

TEST_CASE("an order is granted only after the payment app's report, despite many unpaid orders") {
    World world;
    TestPlayer ann(world, "ann");
    const std::string order = ann.Get(AlipayPrepayRequest{0}).outTradeNo;
    const std::string ofAnother = PlatformToken("paid", "another", "sesame");
    for (const std::string& proof : {std::string(), ofAnother})
        CHECK(ann.Refusal(OrderPaidRequest{order, proof}) == "NoValidOrder");
    CHECK(ann.Refusal(AlipayCheckPayRequest{order}) == "NoValidOrder");
    for (int i = 0; i < 2; ++i) world.Paid(order);
    for (int i = 0; i < 200; ++i, world.server.MoveClock(3)) ann.Get(AlipayPrepayRequest{0});
    CHECK(ann.Get(AlipayCheckPayRequest{order}).moon == 120);
    world.Paid(order);
    CHECK(ann.Get(AlipayCheckPayRequest{order}).moon == 120);
    CHECK(ann.Me().profile.moon == 120);
}

TEST_CASE("a paid order is delivered once when the app starts, on any phone") {
    World world;
    TestPlayer ann(world, "ann");
    const std::string unpaid = ann.Get(WechatPrepayRequest{5}).outTradeNo,
                      unknown = world.Paid(ann.Get(WechatPrepayRequest{4}).outTradeNo),
                      moon = world.Paid(ann.Get(WechatPrepayRequest{0}).outTradeNo),
                      pack = ann.Get(AlipayPackPrepayRequest{PackNewPlayer}).outTradeNo,
                      second = ann.Get(AlipayPackPrepayRequest{PackNewPlayer}).outTradeNo;
    for (const std::string& order : {pack, second}) world.Paid(order);
    // Orders from before the payment app sent reports have no day. It is unknown whether they were
    // paid.
    world.server.database.Execute("UPDATE payOrder SET day = NULL WHERE number = ?", unknown);
    for (int start = 0; start < 2; ++start) {
        TestPlayer(world, "ann", KeepName{}).Get(LoginChatRequest{});
        CHECK(ann.Me().profile.moon == 120);
        CHECK(ann.Me().dream.moonChest0 == newPlayerPackTickets);
        // The phone that has placed the orders asks for them later.
        CHECK(ann.Get(WechatCheckPayRequest{moon}).moon == 120);
        CHECK(ann.Get(AlipayPackCheckPayRequest{pack}).content == "5");
        CHECK(ann.Refusal(AlipayPackCheckPayRequest{second}) == "HasBought");
        CHECK(ann.Refusal(WechatCheckPayRequest{unpaid}) == "NoValidOrder");
    }
}

TEST_CASE("a player whose record is damaged does not break lists of other players") {
    World world;
    TestPlayer ann(world, "ann"), bob(world, "bob"), eve(world, "eve");
    world.server.log.enable = false;
    for (TestPlayer* player : {&bob, &eve}) {
        ann.Get(LikeRequest{player->id});
        player->Get(LikeRequest{ann.id});
    }
    world.server.database.Execute("UPDATE player SET record = '{\"me\":7}' WHERE id = ?", eve.id);
    world.server.database.Commit();
    world.server.players.FindForUpdate(eve.id);
    world.server.Rollback();  // so that the server loads the record again

    CHECK(ann.Get(RankRequest{}).pantheon.size() == 2);
    CHECK(ann.Get(RankEquipRequest{}).totalUsers == 2);
    CHECK(ann.Get(SearchUserRequest{"eve"}).users.empty());
    CHECK(ann.Get(SearchUserRequest{"bob"}).users.size() == 1);
    CHECK(ann.Get(FriendsRequest{}).users.size() == 2);
    CHECK(ann.Refusal(InfoRequest{eve.id}) == "NoUserExisted");
    CHECK(eve.Refusal(InfoMeRequest{}) == "BrokenAccount");
}
