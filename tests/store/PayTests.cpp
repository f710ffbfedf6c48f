#include "engine/records/Json.h"
#include "game/data/Data.h"
#include "game/data/MyAccount.h"
#include "game/data/StructUser.h"
#include "game/platform/SimulatedHostApp.h"
#include "game/store/OpenChest.h"
#include "game/store/PendingOrders.h"
#include "tests/SourceFolder.h"
#include "tests/account/Buyer.h"
#include "tests/web/CannedServer.h"

namespace {

struct SignedInBuyer : Buyer<HeadlessClient> {
    explicit SignedInBuyer(const CannedServer& server) : Buyer(server.Address()) {
        app.log.enable = false;
        storage.SetString("userId", "7");
        data.me = std::make_shared<StructUser>();
        data.me->userId = 7;
    }
};

constexpr auto pending = "支付还在确认中，请稍等一会儿……";
const std::string order = CannedServer::MakeResponse(
    R"({"code":200,"data":{"outTradeNo":"N1","prepayId":"p","timestamp":"1"}})");
const std::string serverError =
    CannedServer::MakeResponse(R"({"code":500,"message":"ServerFault"})");
const std::string unpaid = CannedServer::MakeResponse(R"({"code":400,"message":"NoValidOrder"})");
const std::string paid = CannedServer::MakeResponse(R"({"code":200,"data":{"moon":120}})");
const std::string account =
    CannedServer::MakeResponse(R"({"code":200,"data":{"profile":{"user":7,"moon":120}}})");

}  // namespace

TEST_CASE("products can be bought through both payment services") {
    World world;
    Buyer<PhonePlayer> buyer(world, "buyer");
    for (const PaymentChannel channel : {PaymentChannel::Wechat, PaymentChannel::Alipay}) {
        buyer.Buy(*GetMoonDustIapProductByIndex(0), channel);
        buyer.Buy(*GetIapProductById(idSeasonCard), channel);
        buyer.Buy(*GetIapProductByPackId(PackOldPlayer), channel);
    }
    // The player has ordered each of the three products twice. Only the second order of the pack
    // was refused, because it is sold once a day.
    CHECK(buyer.shownMessages.toasts == std::vector<std::string>{"已经买过了……"});
    CHECK(buyer.reportedPurchases == std::vector<std::string>{"60MoonDust", "SeasonPass", "15Pack",
                                                              "60MoonDust", "SeasonPass"});
    CHECK(DifferenceFromServer(buyer) == "");
}

TEST_CASE("a second tap does not order a pack again while the first order is pending") {
    World world;
    Buyer<PhonePlayer> buyer(world, "buyer");
    buyer.payService.Buy(*GetIapProductByPackId(PackOldPlayer), PaymentChannel::Alipay);
    int framesWithoutLoading = 0;
    for (; buyer.reportedPurchases.empty(); buyer.Frame())
        framesWithoutLoading += !buyer.shownMessages.isLoading;
    CHECK(framesWithoutLoading <= 1);
}

TEST_CASE("a failed or cancelled purchase adds nothing to the account") {
    World world;
    Buyer<PhonePlayer> buyer(world, "buyer");
    const int moon = buyer.data.me->moon;
    for (const int collected : {-2, -1}) {
        buyer.paymentResult = collected;
        buyer.Buy(*GetMoonDustIapProductByIndex(5), PaymentChannel::Wechat);
        CHECK(buyer.shownMessages.toasts.size() == (collected == -1 ? 1 : 0));
    }
    CHECK(buyer.data.me->moon == moon);
}

TEST_CASE("a paid order that is not confirmed yet is not charged again, and is credited once") {
    for (const std::string& firstResponse : {unpaid, serverError}) {
        std::vector<std::string> serverResponses(8, firstResponse);
        serverResponses.insert(serverResponses.begin(), order);
        serverResponses.insert(serverResponses.end(), {paid, account});
        CannedServer server(serverResponses);
        SignedInBuyer buyer(server);
        for (std::size_t tap = 1; tap <= 2; ++tap) {
            buyer.payService.Buy(*GetMoonDustIapProductByIndex(0), PaymentChannel::Wechat);
            while (buyer.shownMessages.toasts.size() < tap) buyer.Frame();
            CHECK(buyer.shownMessages.toasts.back() == pending);
        }
        for (int frame = 0; frame < 20 * 60; ++frame) buyer.Frame();
        CHECK(buyer.data.me->moon == 120);
        CHECK(buyer.reportedPurchases.size() == 1);
        CHECK(LoadPendingOrdersOf(buyer.storage, "7").empty());
        const auto isOrder = [](const std::string& request) {
            return request.find("/api/pay/wechat HTTP") != std::string::npos;
        };
        CHECK(std::ranges::count_if(server.ReceivedRequests(), isOrder) == 1);
    }
}

TEST_CASE("a player can continue after opening a payment app that does not respond") {
    CannedServer server({order, unpaid, unpaid, unpaid, paid, account});
    SignedInBuyer buyer(server);
    buyer.hasPaymentApp = false;
    const auto runFor = [&](double seconds) {
        for (int frame = 0; frame < 60 * seconds; ++frame) buyer.Frame();
    };
    buyer.payService.Buy(*GetMoonDustIapProductByIndex(0), PaymentChannel::Wechat);
    runFor(4);
    CHECK(buyer.shownMessages.isLoading);
    runFor(6);
    CHECK(!buyer.shownMessages.isLoading);
    CHECK(buyer.shownMessages.toasts == std::vector<std::string>{"支付遇到了一些问题……"});
    CHECK(LoadPendingOrdersOf(buyer.storage, "7").size() == 1);
    buyer.platform.SetForeground(false);
    runFor(0.5);
    CHECK(buyer.data.me->moon == 0);
    buyer.platform.SetForeground(true);  // the player returns after paying
    runFor(2);
    CHECK(buyer.shownMessages.toasts.size() == 1);
    CHECK(buyer.data.me->moon == 120);
    CHECK(buyer.reportedPurchases.size() == 1);
    CHECK(LoadPendingOrdersOf(buyer.storage, "7").empty());
}

TEST_CASE("a payment during a connection loss is credited when the connection returns") {
    CannedServer server({order, CannedServer::closeWithoutResponse,
                         CannedServer::closeWithoutResponse, paid, account});
    SignedInBuyer buyer(server);
    buyer.api.timeout = 1;
    buyer.hasPaymentApp = false;
    buyer.payService.Buy(*GetMoonDustIapProductByIndex(0), PaymentChannel::Wechat);
    for (int frame = 0; frame < 60 * 20; ++frame) buyer.Frame();
    CHECK(buyer.shownMessages.toasts == std::vector<std::string>{pending});
    CHECK(buyer.data.me->moon == 120);
}

TEST_CASE(
    "an order that is still pending at the sign-out stays stored for the player who placed it") {
    CannedServer server({order, paid, account});
    SignedInBuyer buyer(server);
    buyer.payService.Buy(*GetMoonDustIapProductByIndex(0), PaymentChannel::Wechat);
    while (LoadPendingOrdersOf(buyer.storage, "7").empty()) buyer.Frame();
    buyer.api.Logout();
    for (int frame = 0; frame < 60; ++frame) buyer.Frame();
    CHECK(!buyer.shownMessages.isLoading);
    CHECK(buyer.reportedPurchases.empty());
    CHECK(LoadPendingOrdersOf(buyer.storage, "7").size() == 1);
}

TEST_CASE("a purchase that is confirmed during a battle is shown on the home screen later") {
    CannedServer server({order, paid, account});
    SignedInBuyer buyer(server);
    buyer.app.Get<Scenes>().isLoading = true;
    int shownCount = 0;
    buyer.payService.purchaseFound.Listen(buyer.payService, [&](auto&&) { ++shownCount; });
    buyer.Buy(*GetIapProductById(idSeasonCard), PaymentChannel::Wechat);
    const auto signIn = [&](int player) {
        buyer.data.me = std::make_shared<StructUser>();
        buyer.data.me->userId = player;
        buyer.payService.ShowNewPurchases();
    };
    buyer.api.Logout();
    signIn(8);
    CHECK(shownCount == 0);
    signIn(7);
    CHECK(shownCount == 1);
    CHECK(buyer.reportedPurchases.size() == 1);
}

TEST_CASE("after a restart, the client checks whether a pending order has been paid") {
    CannedServer firstServer({order, CannedServer::closeWithoutResponse}),
        secondServer({serverError, paid, account});
    SignedInBuyer buyer(firstServer);
    buyer.api.timeout = 1;
    buyer.payService.Buy(*GetMoonDustIapProductByIndex(0), PaymentChannel::Wechat);
    while (buyer.shownMessages.toasts.empty()) buyer.Frame();

    SignedInBuyer restarted(secondServer);
    restarted.storage.SetString("openOrders", buyer.storage.GetString("openOrders"));
    restarted.payService.TrackPendingOrders();
    for (int frame = 0; frame < 60 * 5; ++frame) restarted.Frame();
    CHECK(LoadPendingOrdersOf(restarted.storage, "7").empty());
    CHECK(restarted.reportedPurchases == std::vector<std::string>{"60MoonDust"});
    CHECK(restarted.data.me->moon == 120);
}

TEST_CASE(
    "a paid order stays pending until the phone has loaded the bought product from the game "
    "server") {
    // No response: the account cannot be loaded.
    const std::string noResponse = CannedServer::closeWithoutResponse;
    CannedServer server({order, paid, noResponse, noResponse, noResponse});
    SignedInBuyer buyer(server);
    buyer.api.timeout = 1;
    buyer.payService.Buy(*GetMoonDustIapProductByIndex(0), PaymentChannel::Wechat);
    while (buyer.shownMessages.toasts.empty()) buyer.Frame();
    CHECK(buyer.shownMessages.toasts == std::vector<std::string>{pending});
    CHECK(buyer.reportedPurchases.empty());
    CHECK(LoadPendingOrdersOf(buyer.storage, "7").size() == 1);
}

TEST_CASE("a product with a pending order is not sold again until the server responds") {
    CannedServer server({CannedServer::closeWithoutResponse, CannedServer::closeWithoutResponse,
                         CannedServer::closeWithoutResponse});
    SignedInBuyer buyer(server);
    buyer.api.timeout = 1;
    buyer.storage.SetString("openOrders",  // format of earlier versions, without a time
                            R"([{"player":"7","number":"N1","product":1,"channel":0}])");
    buyer.payService.Buy(*GetMoonDustIapProductByIndex(0), PaymentChannel::Wechat);
    while (buyer.shownMessages.toasts.empty()) buyer.Frame();
    CHECK(buyer.shownMessages.toasts == std::vector<std::string>{pending});
}

TEST_CASE("the client can show a chest that contains an item twice, an unknown item or nothing") {
    const std::string oddItems = CannedServer::MakeResponse(
        R"({"code":200,"data":{"item":[{"itemId":1,"count":1,"type":1},)"
        R"({"itemId":1,"count":2,"type":1},{"itemId":9999,"count":1,"type":1}]}})");
    const std::string noItems = CannedServer::MakeResponse(R"({"code":200,"data":{"item":[]}})");
    const std::string repeatedResponse = CannedServer::MakeResponse(
        R"({"code":409,"data":{"item":[{"itemId":1,"count":2,"type":1}]}})");
    CannedServer server({oddItems, noItems, repeatedResponse, serverError});
    SignedInBuyer buyer(server);
    const auto chest = buyer.Await(OpenChest(buyer.app, {GachaType::STARCHEST, 0}));
    REQUIRE(chest);
    CHECK(chest->fromItems[1].count == 1);
    CHECK(chest->toItems[1].count == 3);
    CHECK(chest->listDelta[2].quality == 0);
    CHECK(buyer.data.account.Get().item.size() == 2);
    CHECK(!buyer.Await(OpenChest(buyer.app, {GachaType::STARCHEST, 1})));
    CHECK(buyer.shownMessages.toasts == std::vector<std::string>{"购买失败，网络连接坏了……"});

    // The client has missed the first response and sent the request again, so the server repeats
    // the response. The account has not been reloaded meanwhile, so the client still has to add the
    // items.
    const auto repeatedChest = buyer.Await(OpenChest(buyer.app, {GachaType::STARCHEST, 2}));
    REQUIRE(repeatedChest);
    CHECK(repeatedChest->fromItems[0].count == 3);
    CHECK(repeatedChest->toItems[0].count == 5);
}

// --- mini games: the game runs inside another app, the container, which also collects payments

TEST_CASE("every product can be bought when the game runs as a mini game inside another app") {
    using Kind = MiniContainer::Kind;
    World world;
    for (const Kind kind : {Kind::Wechat, Kind::Douyin}) {
        Buyer<PhonePlayer> buyer(world, kind == Kind::Wechat ? "wechat" : "douyin");
        buyer.app.Provide<Settings>(world.settings);
        buyer.app.Provide<MiniContainer, SimulatedContainerApp>(buyer.app, kind,
                                                                SimulatedPayment::Paid);
        REQUIRE(buyer.Await(buyer.season.LoadMySeasonalRank()));
        for (const IapProduct& product : IapList()) {
            if (product.packId == PackGuildMonthlyCard) continue;  // this player has no guild
            buyer.Buy(product, *buyer.payService.GetMiniGamePaymentChannel());
        }
        CHECK(buyer.shownMessages.toasts.empty());
        CHECK(buyer.reportedPurchases.empty());  // the app around the game reports them
        CHECK(DifferenceFromServer(buyer) == "");
        CHECK(buyer.data.account.Get().season.unlockedPaid == 1);
    }
}

TEST_CASE(
    "when the game runs inside another app, release builds refuse simulated payments with an "
    "error") {
    World world;
    Buyer<PhonePlayer> buyer(world, "ann");
    buyer.data.isProduction = true;
    buyer.app.Provide<Settings>(world.settings);
    buyer.app.Provide<MiniContainer, SimulatedContainerApp>(buyer.app, MiniContainer::Kind::Wechat,
                                                            SimulatedPayment::Paid);
    for (int times = 0; times < 2; ++times)
        buyer.Buy(*GetMoonDustIapProductByIndex(0), PaymentChannel::MiniWechat);
    CHECK(buyer.shownMessages.toasts == std::vector<std::string>(2, "支付遇到了一些问题……"));
}

TEST_CASE(
    "when the game runs inside another app, a payment that is confirmed late is still credited") {
    const std::string sessionResponse =
        CannedServer::MakeResponse(R"({"code":200,"data":{"sessionKey":"s"}})");
    const std::string creditedResponse =
        CannedServer::MakeResponse(R"({"code":200,"data":{"content":"120"}})");
    const struct {
        std::vector<std::string> serverResponses, toasts;
    } cases[] = {
        {{sessionResponse, unpaid, unpaid, creditedResponse, account}, {}},
        {{sessionResponse, unpaid, unpaid, unpaid, unpaid, unpaid, creditedResponse, account},
         {pending}},
    };
    for (const auto& [answers, toasts] : cases) {
        CannedServer server(answers);
        SignedInBuyer buyer(server);
        buyer.app.Provide<Settings>(SourceFolder() / "content/Settings.txt", "");
        buyer.app.Provide<MiniContainer, SimulatedContainerApp>(
            buyer.app, MiniContainer::Kind::Wechat, SimulatedPayment::Paid);
        buyer.payService.Buy(*GetMoonDustIapProductByIndex(0), PaymentChannel::MiniWechat);
        for (int frame = 0; frame < 8 * 60; ++frame) buyer.Frame();
        CHECK(!buyer.shownMessages.isLoading);
        CHECK(buyer.data.me->moon == 120);
        CHECK(buyer.shownMessages.toasts == toasts);
        CHECK(LoadPendingOrdersOf(buyer.storage, "7").empty());
    }
}
