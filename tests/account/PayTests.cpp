#include "engine/records/Json.h"
#include "game/data/GSubjects.h"
#include "game/start/Platform.h"
#include "game/start/Sdks.h"
#include "game/store/OpenOrders.h"
#include "tests/account/Game.h"
#include "tests/web/CannedServer.h"

namespace {

// A phone whose host app collects as the test says.
template <class Player>
struct Buyer : Player {
    template <class... From>
    explicit Buyer(From&&... from) : Player(std::forward<From>(from)...) {
        this->app.template Provide<GSubjects>();
        this->app.template Provide<AnalyticsSdk>();
        platform.host = [this](const PlatformMessage& message) {
            if (message.messageId == PLATFORM_MESSAGE_APP_CONVERT_PURCHASE)
                return reports.push_back(message.stringParam1);
            const int answer = message.messageId + 1;
            this->app.loop.Delay(this->app, 0.1, [=, this] {
                platform.OnMessage(R"({"MessageId":")" + std::to_string(answer) +
                                   R"(","Param1":")" + std::to_string(collected) +
                                   R"(","Param2":"0","Param3":"0","StringParam1":"",)"
                                   R"("StringParam2":"","StringParam3":""})");
            });
        };
    }

    void Buy(const IapProduct& product, PaymentChannel channel) {
        pay.Buy(product, channel);
        for (int frame = 0; frame < 100; ++frame) this->Frame();
        CHECK(!this->screen.isVeiled);
    }

    Platform& platform = this->app.template Provide<Platform>(this->app);
    PayService& pay = this->app.template Provide<PayService>(this->app);
    int collected = 0;
    std::vector<std::string> reports;
};

// One who has signed in to a server that says what the test wants.
struct Buying : Buyer<Phone> {
    explicit Buying(const CannedServer& server) : Buyer(server.Address()) {
        app.log.enable = false;
        storage.SetString("userId", "7");
        data.me = std::make_shared<StructUser>();
        data.me->userId = 7;
    }
};

const std::string order = CannedServer::Answer(
    R"({"code":200,"data":{"outTradeNo":"N1","prepayId":"p","timestamp":"1"}})");
const std::string fault = CannedServer::Answer(R"({"code":500,"message":"ServerFault"})");
const std::string paid = CannedServer::Answer(R"({"code":200,"data":{"moon":120}})");

}  // namespace

TEST_CASE("money buys what the game server confirms, by either way to pay") {
    World world;
    Buyer<PhonePlayer> buyer(world, "buyer");
    for (const PaymentChannel channel : {PaymentChannel::Wechat, PaymentChannel::Alipay}) {
        buyer.Buy(*GetMoonDustIapProductByIndex(0), channel);
        buyer.Buy(*GetIapProductById(idSeasonCard), channel);
        buyer.Buy(*GetIapProductByPackId(PackOldPlayer), channel);
    }
    CHECK(buyer.screen.toasts == std::vector<std::string>{"已经买过了……"});  // today's pack
    CHECK(buyer.reports == std::vector<std::string>{"60MoonDust", "SeasonPass", "15Pack",
                                                    "60MoonDust", "SeasonPass"});
    const auto own = Picture(buyer.data);
    REQUIRE(buyer.Await(buyer.api.InfoMe()));
    CHECK(own == Picture(buyer.data));
}

TEST_CASE("a purchase that fails or is cancelled brings nothing") {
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

TEST_CASE("an order whose confirmation got lost is asked for until the game server has answered") {
    CannedServer server({order, CannedServer::hangUp, fault, paid});
    Buying buyer(server);
    buyer.Buy(*GetMoonDustIapProductByIndex(0), PaymentChannel::Wechat);
    CHECK(buyer.screen.toasts == std::vector<std::string>{"支付遇到了一些问题……"});
    for (int frame = 0; frame < 20 * 60 && buyer.data.me->moon == 0; ++frame) buyer.Frame();
    CHECK(buyer.data.me->moon == 120);
    CHECK(buyer.reports.size() == 1);
    CHECK(OpenOrdersOf(buyer.storage, "7").empty());
}

TEST_CASE("the next start asks for an open order, before the account is loaded") {
    CannedServer before({order, CannedServer::hangUp}), after({fault, paid});
    Buying buyer(before);
    buyer.Buy(*GetMoonDustIapProductByIndex(0), PaymentChannel::Wechat);

    Buying next(after);
    next.storage.SetString("openOrders", buyer.storage.GetString("openOrders"));
    next.Await(next.pay.AskForOpenOrders());
    CHECK(OpenOrdersOf(next.storage, "7").size() == 1);
    next.Await(next.pay.AskForOpenOrders());
    CHECK(OpenOrdersOf(next.storage, "7").empty());
    next.pay.TellOfOpenOrders();
    CHECK(next.reports == std::vector<std::string>{"60MoonDust"});
    CHECK(next.data.me->moon == 0);  // the account comes with it
}
