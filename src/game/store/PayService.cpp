#include "game/store/PayService.h"

#include <cstdlib>

#include "engine/core/WorldTime.h"
#include "game/account/Account.h"
#include "game/account/PlayerScreen.h"
#include "game/account/requests/PaymentRequests.h"
#include "game/data/GSubjects.h"
#include "game/start/Platform.h"
#include "game/start/Sdks.h"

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
    Task<std::optional<std::string>> trade = Trade(product, channel);
    const std::optional<std::string> content = co_await trade;
    if (!content) co_return;
    app.Get<Account>().Credit(product, *content);
    if (product.id == idSeasonCard) app.Get<GSubjects>().seasonCardSubject.Emit();
    bought.Emit(product, *content);
    Report(product, channel);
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

// What the order has brought, once it is paid.
Task<std::optional<std::string>> Confirm(Api& api, const IapProduct& product,
                                         PaymentChannel channel, std::string number) {
    const bool isWechat = channel == PaymentChannel::Wechat;
    if (product.packId == 0) {
        auto asked = isWechat ? api.WechatCheckPay(number) : api.AlipayCheckPay(number);
        const Outcome<MoonData> confirmed = co_await asked;
        if (!confirmed) co_return std::nullopt;
        co_return std::to_string(confirmed.data.moon);
    }
    auto asked = product.id == idSeasonCard
                     ? (isWechat ? api.WechatCardCheckPay(number) : api.AlipayCardCheckPay(number))
                 : isWechat ? api.WechatPackCheckPay(number)
                            : api.AlipayPackCheckPay(number);
    const Outcome<BasicClass> confirmed = co_await asked;
    if (!confirmed) co_return std::nullopt;
    co_return confirmed.data.content;
}

}  // namespace

Task<std::optional<std::string>> PayService::Trade(const IapProduct& product,
                                                   PaymentChannel channel) {
    constexpr int paid = 0, cancelled = -2;
    const PlayerWaits waits(app);
    const Data& data = app.Get<Data>();
    const std::weak_ptr<StructUser> player = data.me;
    auto& api = app.Get<Api>();
    auto ordering = channel == PaymentChannel::Wechat ? OrderByWechat(api, product)
                                                      : OrderByAlipay(api, product);
    std::optional<Order> order = co_await ordering;
    std::optional<std::string> content;
    if (order) {
        auto collecting = app.Get<Platform>().Ask(std::move(order->collect), order->answerId);
        const PlatformMessage collected = co_await collecting;
        if (collected.param1 == cancelled) co_return std::nullopt;
        if (collected.param1 == paid) {
            auto confirming = Confirm(api, product, channel, order->number);
            content = co_await confirming;
        }
    }
    if (!data.IsSignedIn(player)) co_return std::nullopt;
    if (!content) ToastPlayer(app, "支付遇到了一些问题……");
    co_return content;
}

void PayService::Report(const IapProduct& product, PaymentChannel channel) const {
    app.Get<Platform>().SendMessageToHost({.messageId = PLATFORM_MESSAGE_APP_CONVERT_PURCHASE,
                                           .param1 = product.amount / 100,
                                           .stringParam1 = product.productId});
    const std::string order = std::to_string(app.Get<Data>().me->userId) + "_" +
                              std::to_string(app.Get<WorldTime>().Now());
    app.Get<AnalyticsSdk>().Charge(order, product.productId, product.amount,
                                   channel == PaymentChannel::Wechat ? "wechat" : "alipay");
}
