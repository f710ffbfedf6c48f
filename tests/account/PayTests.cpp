#include "engine/records/Json.h"
#include "game/data/GSubjects.h"
#include "game/start/Platform.h"
#include "game/start/Sdks.h"
#include "game/store/PayService.h"
#include "tests/account/Game.h"

namespace {

// The host app collects as the test says.
struct Buyer : PhonePlayer {
    explicit Buyer(World& world) : PhonePlayer(world, "buyer") {
        app.Provide<GSubjects>();
        app.Provide<AnalyticsSdk>();
        auto& platform = app.Provide<Platform>(app);
        platform.host = [this, &platform](const PlatformMessage& message) {
            if (message.messageId == PLATFORM_MESSAGE_APP_CONVERT_PURCHASE)
                return reports.push_back(message.stringParam1);
            const int answer = message.messageId + 1;
            app.loop.Delay(app, 0.1, [=, this, &platform] {
                platform.OnMessage(R"({"MessageId":")" + std::to_string(answer) +
                                   R"(","Param1":")" + std::to_string(collected) +
                                   R"(","Param2":"0","Param3":"0","StringParam1":"",)"
                                   R"("StringParam2":"","StringParam3":""})");
            });
        };
    }

    void Buy(const IapProduct& product, PaymentChannel channel) {
        pay.Buy(product, channel);
        for (int frame = 0; frame < 100; ++frame) Frame();
        CHECK(!screen.isVeiled);
    }

    PayService& pay = app.Provide<PayService>(app);
    int collected = 0;
    std::vector<std::string> reports;
};

}  // namespace

TEST_CASE("money buys what the game server confirms, by either way to pay") {
    World world;
    Buyer buyer(world);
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
    Buyer buyer(world);
    const int moon = buyer.data.me->moon;
    for (const int collected : {-2, -1}) {
        buyer.collected = collected;
        buyer.Buy(*GetMoonDustIapProductByIndex(5), PaymentChannel::Wechat);
        CHECK(buyer.screen.toasts.size() == (collected == -1 ? 1 : 0));
    }
    CHECK(buyer.data.me->moon == moon);
}
