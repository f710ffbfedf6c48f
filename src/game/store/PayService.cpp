#include "game/store/PayService.h"

#include <cstdlib>

#include "engine/core/WorldTime.h"
#include "game/account/Account.h"
#include "game/account/PlayerScreen.h"
#include "game/account/requests/PaymentRequests.h"
#include "game/data/GSubjects.h"
#include "game/start/Platform.h"
#include "game/start/Sdks.h"
#include "game/store/OpenOrders.h"

void PayService::Buy(const IapProduct& product, PaymentChannel channel, int guildId) {
    app.loop.Run(*this, Sell(product, channel, guildId));
}

Task<> PayService::Sell(const IapProduct& product, PaymentChannel channel, int guildId) {
    const bool isPack = product.packId > 0 && product.id != idSeasonCard;
    if (isPack) {
        Task<Outcome<>> asked = app.Get<Api>().PackIsNotExisted(product.packId, guildId);
        const Outcome<> isOnSale = co_await asked;
        if (!isOnSale) co_return;
    }
    Task<> trade = Trade(product, channel);
    co_await trade;
}

namespace {

// What the host app is to collect, and the number of its answer.
struct Order {
    std::string number;
    PlatformMessage collect;
    std::int32_t answerId;
};

// Moon dust, the season card and packs each have requests of their own.
template <class Data>
Task<Outcome<Data>> Choose(const IapProduct& product, const auto& moon, const auto& card,
                           const auto& pack) {
    if (product.packId == 0) return moon(product.id - 1);
    return product.id == idSeasonCard ? card() : pack(product.packId);
}

Task<std::optional<Order>> OrderByWechat(Api& api, const IapProduct& product) {
    auto asked = Choose<WechatPayData>(
        product, [&](int index) { return api.WechatPrepay(index); },
        [&] { return api.WechatCardPrepay(); },
        [&](int packId) { return api.WechatPackPrepay(packId); });
    const Outcome<WechatPayData> order = co_await asked;
    if (!order) co_return std::nullopt;
    co_return Order{order.data.outTradeNo,
                    {.messageId = PLATFORM_MESSAGE_WECHATPAY,
                     .param1 = std::atoi(order.data.timestamp.c_str()),
                     .stringParam1 = order.data.prepayId,
                     .stringParam2 = order.data.sign,
                     .stringParam3 = order.data.nonceStr},
                    PLATFORM_MESSAGE_WECHATPAY_CALLBACK};
}

Task<std::optional<Order>> OrderByAlipay(Api& api, const IapProduct& product) {
    auto asked = Choose<AlipayData>(
        product, [&](int index) { return api.AlipayPrepay(index); },
        [&] { return api.AlipayCardPrepay(); },
        [&](int packId) { return api.AlipayPackPrepay(packId); });
    const Outcome<AlipayData> order = co_await asked;
    if (!order) co_return std::nullopt;
    co_return Order{order.data.outTradeNo,
                    {.messageId = PLATFORM_MESSAGE_ALIPAY, .stringParam1 = order.data.info},
                    PLATFORM_MESSAGE_ALIPAY_CALLBACK};
}

// Refusals of the player or of all requests say nothing about the order.
template <class T>
bool IsAnswered(const Outcome<T>& outcome) {
    constexpr int notSignedIn = 401, banned = 403, serverFault = 500;
    return outcome || (outcome.ending == Ending::Refused && outcome.code != notSignedIn &&
                       outcome.code != banned && outcome.code < serverFault);
}

}  // namespace

Task<PayService::Confirmation> PayService::Confirm(OpenOrder order) {
    const IapProduct* product = GetIapProductById(order.product);
    auto& api = app.Get<Api>();
    const bool isWechat = order.channel == PaymentChannel::Wechat;
    Confirmation confirmation{.isAnswered = !product};
    if (product && product->packId == 0) {
        auto asked = isWechat ? api.WechatCheckPay(order.number) : api.AlipayCheckPay(order.number);
        const Outcome<MoonData> said = co_await asked;
        confirmation.isAnswered = IsAnswered(said);
        if (said) confirmation.content = std::to_string(said.data.moon);
    } else if (product) {
        auto asked = product->id == idSeasonCard ? (isWechat ? api.WechatCardCheckPay(order.number)
                                                             : api.AlipayCardCheckPay(order.number))
                     : isWechat                  ? api.WechatPackCheckPay(order.number)
                                                 : api.AlipayPackCheckPay(order.number);
        const Outcome<BasicClass> said = co_await asked;
        confirmation.isAnswered = IsAnswered(said);
        if (said) confirmation.content = said.data.content;
    }
    if (confirmation.isAnswered) Forget(app.Get<Storage>(), order);
    co_return confirmation;
}

Task<> PayService::Trade(const IapProduct& product, PaymentChannel channel) {
    constexpr int paid = 0, cancelled = -2;
    std::optional<PlayerWaits> waits(app);
    const Data& data = app.Get<Data>();
    const std::weak_ptr<StructUser> player = data.me;
    const std::string buyer = std::to_string(data.me->userId);
    auto& api = app.Get<Api>();
    auto& storage = app.Get<Storage>();
    auto ordering = channel == PaymentChannel::Wechat ? OrderByWechat(api, product)
                                                      : OrderByAlipay(api, product);
    std::optional<Order> order = co_await ordering;
    Confirmation confirmation;
    if (order) {
        // The game may be ended while the player pays.
        const OpenOrder open{buyer, order->number, product.id, channel};
        Keep(storage, open);
        auto collecting = app.Get<Platform>().Ask(std::move(order->collect), order->answerId);
        const PlatformMessage collected = co_await collecting;
        if (collected.param1 != paid) Forget(storage, open);
        if (collected.param1 == cancelled) co_return;
        // To another player the server would say that there is no such order. The buyer's next
        // start asks for it.
        if (!data.me || std::to_string(data.me->userId) != buyer) co_return;
        if (collected.param1 == paid) {
            auto confirming = Confirm(open);
            confirmation = co_await confirming;
            if (!confirmation.isAnswered) app.loop.Run(*this, AskAgain(open));
        }
    }
    waits.reset();
    if (!data.IsSignedIn(player)) co_return;
    if (!confirmation.content) co_return ToastPlayer(app, "支付遇到了一些问题……");
    Credit({product, channel, *confirmation.content});
}

// While the player stays signed in; the next start asks for what is then still open.
Task<> PayService::AskAgain(OpenOrder order) {
    constexpr double firstPause = 5, longestPause = 60;
    const Data& data = app.Get<Data>();
    const std::weak_ptr<StructUser> player = data.me;
    Confirmation confirmation;
    for (double pause = firstPause; !confirmation.isAnswered;
         pause = std::min(2 * pause, longestPause)) {
        co_await Seconds(app.loop, pause);
        if (!data.IsSignedIn(player)) co_return;
        auto confirming = Confirm(order);
        confirmation = co_await confirming;
    }
    if (confirmation.content && data.IsSignedIn(player))
        Credit({*GetIapProductById(order.product), order.channel, *confirmation.content});
}

Task<> PayService::AskForOpenOrders() {
    auto& storage = app.Get<Storage>();
    for (const OpenOrder& order : OpenOrdersOf(storage, storage.GetString("userId"))) {
        auto confirming = Confirm(order);
        const Confirmation confirmation = co_await confirming;
        if (!confirmation.isAnswered) co_return;  // nor would the next be, and the player waits
        if (confirmation.content)
            found.push_back(
                {*GetIapProductById(order.product), order.channel, *confirmation.content});
    }
}

void PayService::TellOfOpenOrders() {
    for (const Found& one : std::exchange(found, {})) Tell(one);
    const std::string player = std::to_string(app.Get<Data>().me->userId);
    for (const OpenOrder& order : OpenOrdersOf(app.Get<Storage>(), player))
        app.loop.Run(*this, AskAgain(order));
}

void PayService::Credit(const Found& found) {
    app.Get<Account>().Credit(found.product, found.content);
    Tell(found);
}

void PayService::Tell(const Found& found) {
    const auto& [product, channel, content] = found;
    if (product.id == idSeasonCard) app.Get<GSubjects>().seasonCardSubject.Emit();
    bought.Emit(product, content);
    app.Get<Platform>().SendMessageToHost({.messageId = PLATFORM_MESSAGE_APP_CONVERT_PURCHASE,
                                           .param1 = product.amount / 100,
                                           .stringParam1 = product.productId});
    const std::string order = std::to_string(app.Get<Data>().me->userId) + "_" +
                              std::to_string(app.Get<WorldTime>().Now());
    app.Get<AnalyticsSdk>().Charge(order, product.productId, product.amount,
                                   channel == PaymentChannel::Wechat ? "wechat" : "alipay");
}
