#include "engine/records/Json.h"
#include "game/platform/SimulatedHostApp.h"
#include "game/store/OpenChest.h"
#include "game/store/PendingOrders.h"
#include "tests/SourceFolder.h"
#include "tests/account/Buyer.h"
#include "tests/web/CannedServer.h"

namespace {

// A player who is signed in to a server with prepared responses.
struct Buying : Buyer<HeadlessClient> {
    explicit Buying(const CannedServer& server) : Buyer(server.Address()) {
        app.log.enable = false;
        storage.SetString("userId", "7");
        data.me = std::make_shared<StructUser>();
        data.me->userId = 7;
    }
};

constexpr auto pending = "支付还在确认中，请稍等一会儿……";
const std::string order = CannedServer::Answer(
    R"({"code":200,"data":{"outTradeNo":"N1","prepayId":"p","timestamp":"1"}})");
const std::string fault = CannedServer::Answer(R"({"code":500,"message":"ServerFault"})");
const std::string unpaid = CannedServer::Answer(R"({"code":400,"message":"NoValidOrder"})");
const std::string paid = CannedServer::Answer(R"({"code":200,"data":{"moon":120}})");
const std::string account =
    CannedServer::Answer(R"({"code":200,"data":{"profile":{"user":7,"moon":120}}})");

}  // namespace

TEST_CASE("products can be bought through both payment services") {
    World world;
    Buyer<PhonePlayer> buyer(world, "buyer");
    for (const PaymentChannel channel : {PaymentChannel::Wechat, PaymentChannel::Alipay}) {
        buyer.Buy(*GetMoonDustIapProductByIndex(0), channel);
        buyer.Buy(*GetIapProductById(idSeasonCard), channel);
        buyer.Buy(*GetIapProductByPackId(PackOldPlayer), channel);
    }
    // Only the second pack was refused: it is sold once a day.
    CHECK(buyer.screen.toasts == std::vector<std::string>{"已经买过了……"});
    CHECK(buyer.reports == std::vector<std::string>{"60MoonDust", "SeasonPass", "15Pack",
                                                    "60MoonDust", "SeasonPass"});
    CHECK(DifferenceFromServer(buyer) == "");
}

TEST_CASE("a second tap does not order a pack again while the first order is pending") {
    World world;
    Buyer<PhonePlayer> buyer(world, "buyer");
    buyer.pay.Buy(*GetIapProductByPackId(PackOldPlayer), PaymentChannel::Alipay);
    int open = 0;
    for (; buyer.reports.empty(); buyer.Frame()) open += !buyer.screen.isVeiled;
    CHECK(open <= 1);
}

TEST_CASE("a failed or cancelled purchase adds nothing to the account") {
    World world;
    Buyer<PhonePlayer> buyer(world, "buyer");
    const int moon = buyer.data.me->moon;
    for (const int collected : {-2, -1}) {
        buyer.collected = collected;
        buyer.Buy(*GetMoonDustIapProductByIndex(5), PaymentChannel::Wechat);
        CHECK(buyer.screen.toasts.size() == (collected == -1 ? 1 : 0));
    }
    CHECK(buyer.data.me->moon == moon);
}

TEST_CASE("a paid order that is not confirmed yet is not charged again, and is credited once") {
    for (const std::string& before : {unpaid, fault}) {
        std::vector<std::string> answers(8, before);
        answers.insert(answers.begin(), order);
        answers.insert(answers.end(), {paid, account});
        CannedServer server(answers);
        Buying buyer(server);
        for (std::size_t tap = 1; tap <= 2; ++tap) {
            buyer.pay.Buy(*GetMoonDustIapProductByIndex(0), PaymentChannel::Wechat);
            while (buyer.screen.toasts.size() < tap) buyer.Frame();
            CHECK(buyer.screen.toasts.back() == pending);
        }
        for (int frame = 0; frame < 20 * 60; ++frame) buyer.Frame();
        CHECK(buyer.data.me->moon == 120);
        CHECK(buyer.reports.size() == 1);
        CHECK(LoadPendingOrdersOf(buyer.storage, "7").empty());
        const auto isOrder = [](const std::string& asked) {
            return asked.find("/api/pay/wechat HTTP") != std::string::npos;
        };
        CHECK(std::ranges::count_if(server.Asked(), isOrder) == 1);
    }
}

TEST_CASE("a player can continue after opening a payment app that does not respond") {
    CannedServer server({order, unpaid, unpaid, unpaid, paid, account});
    Buying buyer(server);
    buyer.canPay = false;
    const auto play = [&](double seconds) {
        for (int frame = 0; frame < 60 * seconds; ++frame) buyer.Frame();
    };
    buyer.pay.Buy(*GetMoonDustIapProductByIndex(0), PaymentChannel::Wechat);
    play(4);
    CHECK(buyer.screen.isVeiled);
    play(6);
    CHECK(!buyer.screen.isVeiled);
    CHECK(buyer.screen.toasts == std::vector<std::string>{"支付遇到了一些问题……"});
    CHECK(LoadPendingOrdersOf(buyer.storage, "7").size() == 1);
    buyer.platform.SetForeground(false);
    play(0.5);
    CHECK(buyer.data.me->moon == 0);
    buyer.platform.SetForeground(true);  // the player returns after paying
    play(2);
    CHECK(buyer.screen.toasts.size() == 1);
    CHECK(buyer.data.me->moon == 120);
    CHECK(buyer.reports.size() == 1);
    CHECK(LoadPendingOrdersOf(buyer.storage, "7").empty());
}

TEST_CASE("a payment during a connection loss is credited when the connection returns") {
    CannedServer server({order, CannedServer::hangUp, CannedServer::hangUp, paid, account});
    Buying buyer(server);
    buyer.api.timeout = 1;
    buyer.canPay = false;
    buyer.pay.Buy(*GetMoonDustIapProductByIndex(0), PaymentChannel::Wechat);
    for (int frame = 0; frame < 60 * 20; ++frame) buyer.Frame();
    CHECK(buyer.screen.toasts == std::vector<std::string>{pending});
    CHECK(buyer.data.me->moon == 120);
}

TEST_CASE("an order that is pending when its player signs out is kept for their next start") {
    CannedServer server({order, paid, account});
    Buying buyer(server);
    buyer.pay.Buy(*GetMoonDustIapProductByIndex(0), PaymentChannel::Wechat);
    while (LoadPendingOrdersOf(buyer.storage, "7").empty()) buyer.Frame();
    buyer.api.Logout();
    for (int frame = 0; frame < 60; ++frame) buyer.Frame();
    CHECK(!buyer.screen.isVeiled);
    CHECK(buyer.reports.empty());
    CHECK(LoadPendingOrdersOf(buyer.storage, "7").size() == 1);
}

TEST_CASE("a purchase that is confirmed during a battle is shown on the home screen later") {
    CannedServer server({order, paid, account});
    Buying buyer(server);
    buyer.app.Get<Scenes>().isLoading = true;
    int told = 0;
    buyer.pay.purchaseFound.Listen(buyer.pay, [&](auto&&) { ++told; });
    buyer.Buy(*GetIapProductById(idSeasonCard), PaymentChannel::Wechat);
    const auto arrives = [&](int player) {
        buyer.data.me = std::make_shared<StructUser>();
        buyer.data.me->userId = player;
        buyer.pay.ShowNewPurchases();
    };
    buyer.api.Logout();
    arrives(8);
    CHECK(told == 0);
    arrives(7);
    CHECK(told == 1);
    CHECK(buyer.reports.size() == 1);
}

TEST_CASE("a pending order is checked after a restart") {
    CannedServer before({order, CannedServer::hangUp}), after({fault, paid, account});
    Buying buyer(before);
    buyer.api.timeout = 1;
    buyer.pay.Buy(*GetMoonDustIapProductByIndex(0), PaymentChannel::Wechat);
    while (buyer.screen.toasts.empty()) buyer.Frame();

    Buying next(after);
    next.storage.SetString("openOrders", buyer.storage.GetString("openOrders"));
    next.pay.TrackPendingOrders();
    for (int frame = 0; frame < 60 * 5; ++frame) next.Frame();
    CHECK(LoadPendingOrdersOf(next.storage, "7").empty());
    CHECK(next.reports == std::vector<std::string>{"60MoonDust"});
    CHECK(next.data.me->moon == 120);
}

TEST_CASE("an order stays pending until the account with the purchase is loaded") {
    const std::string lost = CannedServer::hangUp;  // no response: the account cannot be loaded
    CannedServer server({order, paid, lost, lost, lost});
    Buying buyer(server);
    buyer.api.timeout = 1;
    buyer.pay.Buy(*GetMoonDustIapProductByIndex(0), PaymentChannel::Wechat);
    while (buyer.screen.toasts.empty()) buyer.Frame();
    CHECK(buyer.screen.toasts == std::vector<std::string>{pending});
    CHECK(buyer.reports.empty());
    CHECK(LoadPendingOrdersOf(buyer.storage, "7").size() == 1);
}

TEST_CASE("a product with a pending order is not sold again until the server responds") {
    CannedServer server({CannedServer::hangUp, CannedServer::hangUp, CannedServer::hangUp});
    Buying buyer(server);
    buyer.api.timeout = 1;
    buyer.storage.SetString("openOrders",  // format of earlier versions, without a time
                            R"([{"player":"7","number":"N1","product":1,"channel":0}])");
    buyer.pay.Buy(*GetMoonDustIapProductByIndex(0), PaymentChannel::Wechat);
    while (buyer.screen.toasts.empty()) buyer.Frame();
    CHECK(buyer.screen.toasts == std::vector<std::string>{pending});
}

TEST_CASE("a chest may contain an item twice, unknown items or nothing") {
    const std::string odd = CannedServer::Answer(
        R"({"code":200,"data":{"item":[{"itemId":1,"count":1,"type":1},)"
        R"({"itemId":1,"count":2,"type":1},{"itemId":9999,"count":1,"type":1}]}})");
    const std::string none = CannedServer::Answer(R"({"code":200,"data":{"item":[]}})");
    const std::string again =
        CannedServer::Answer(R"({"code":409,"data":{"item":[{"itemId":1,"count":2,"type":1}]}})");
    CannedServer server({odd, none, again, fault});
    Buying buyer(server);
    const auto drawn = buyer.Await(OpenChest(buyer.app, {GachaType::STARCHEST, 0}));
    REQUIRE(drawn);
    CHECK(drawn->fromItems[1].count == 1);
    CHECK(drawn->toItems[1].count == 3);
    CHECK(drawn->listDelta[2].quality == 0);
    CHECK(buyer.data.account.Get().item.size() == 2);
    CHECK(!buyer.Await(OpenChest(buyer.app, {GachaType::STARCHEST, 1})));
    CHECK(buyer.screen.toasts == std::vector<std::string>{"购买失败，网络连接坏了……"});

    // The account was not reloaded since, so the items of a repeated response are added to it.
    const auto repeated = buyer.Await(OpenChest(buyer.app, {GachaType::STARCHEST, 2}));
    REQUIRE(repeated);
    CHECK(repeated->fromItems[0].count == 3);
    CHECK(repeated->toItems[0].count == 5);
}

// --- mini games: the game runs inside another app, the container, which also collects payments

TEST_CASE("every product can be bought in a mini game") {
    using Kind = MiniContainer::Kind;
    World world;
    for (const Kind kind : {Kind::Wechat, Kind::Douyin}) {
        Buyer<PhonePlayer> buyer(world, kind == Kind::Wechat ? "wechat" : "douyin");
        buyer.app.Provide<Settings>(world.settings);
        buyer.app.Provide<MiniContainer, SimulatedContainer>(buyer.app, kind,
                                                             SimulatedPayment::Paid);
        REQUIRE(buyer.Await(buyer.season.LoadMySeasonalRank()));
        for (const IapProduct& product : IapList()) {
            if (product.packId == PackGuildMonthlyCard) continue;  // this player has no guild
            buyer.Buy(product, *buyer.pay.ContainerChannel());
        }
        CHECK(buyer.screen.toasts.empty());
        CHECK(buyer.reports.empty());  // the container reports purchases itself
        CHECK(DifferenceFromServer(buyer) == "");
        CHECK(buyer.data.account.Get().season.unlockedPaid == 1);
    }
}

TEST_CASE("a mini game whose payments cannot be confirmed shows an error each time") {
    World world;
    Buyer<PhonePlayer> buyer(world, "ann");
    buyer.data.isProduction = true;
    buyer.app.Provide<Settings>(world.settings);
    buyer.app.Provide<MiniContainer, SimulatedContainer>(buyer.app, MiniContainer::Kind::Wechat,
                                                         SimulatedPayment::Paid);
    for (int times = 0; times < 2; ++times)
        buyer.Buy(*GetMoonDustIapProductByIndex(0), PaymentChannel::MiniWechat);
    CHECK(buyer.screen.toasts == std::vector<std::string>(2, "支付遇到了一些问题……"));
}

TEST_CASE("a mini game's payment is credited even if the game server learns of it late") {
    const std::string opened = CannedServer::Answer(R"({"code":200,"data":{"sessionKey":"s"}})");
    const std::string content = CannedServer::Answer(R"({"code":200,"data":{"content":"120"}})");
    const struct {
        std::vector<std::string> answers, toasts;
    } cases[] = {
        {{opened, unpaid, unpaid, content, account}, {}},
        {{opened, unpaid, unpaid, unpaid, unpaid, unpaid, content, account}, {pending}},
    };
    for (const auto& [answers, toasts] : cases) {
        CannedServer server(answers);
        Buying buyer(server);
        buyer.app.Provide<Settings>(SourceFolder() / "content/Settings.txt", "");
        buyer.app.Provide<MiniContainer, SimulatedContainer>(buyer.app, MiniContainer::Kind::Wechat,
                                                             SimulatedPayment::Paid);
        buyer.pay.Buy(*GetMoonDustIapProductByIndex(0), PaymentChannel::MiniWechat);
        for (int frame = 0; frame < 8 * 60; ++frame) buyer.Frame();
        CHECK(!buyer.screen.isVeiled);
        CHECK(buyer.data.me->moon == 120);
        CHECK(buyer.screen.toasts == toasts);
        CHECK(LoadPendingOrdersOf(buyer.storage, "7").empty());
    }
}
