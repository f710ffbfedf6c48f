#include "game/store/PlaceOrder.h"

#include <cstdlib>
#include <random>

#include "engine/core/WallClock.h"
#include "engine/records/Json.h"
#include "game/account/Api.h"
#include "game/account/requests/PaymentRequests.h"
#include "game/data/Data.h"
#include "game/platform/MiniContainer.h"
#include "game/platform/Platform.h"

namespace {

// Orders a product with the function for its kind: moon dust, the season card or a pack.
template <class Data>
Task<Response<Data>> SendOrderRequest(const IapProduct& product, const auto& moon, const auto& card,
                                      const auto& pack) {
    if (product.packId == 0) return moon(product.id - 1);
    return product.id == idSeasonCard ? card() : pack(product.packId);
}

Task<int> GetResultCode(Task<PlatformMessage> response) { co_return (co_await response).param1; }

std::function<Task<int>()> MakeHostPayment(App& app, PlatformMessage message,
                                           std::int32_t responseId) {
    return [&app, question = std::move(message), responseId] {
        return GetResultCode(app.Get<Platform>().SendRequest(question, responseId));
    };
}

Task<std::optional<PlacedOrder>> OrderByWechat(App& app, IapProduct product) {
    auto& api = app.Get<Api>();
    auto orderRequest = SendOrderRequest<WechatPayData>(
        product, [&](int index) { return api.Call<WechatPrepayRequest>(index); },
        [&] { return api.Call<WechatCardPrepayRequest>(); },
        [&](int packId) { return api.Call<WechatPackPrepayRequest>(packId); });
    const Response<WechatPayData> order = co_await orderRequest;
    if (!order) co_return std::nullopt;
    PlatformMessage message{.messageId = PLATFORM_MESSAGE_WECHATPAY,
                            .param1 = std::atoi(order.data.timestamp.c_str()),
                            .stringParam1 = order.data.prepayId,
                            .stringParam2 = order.data.sign,
                            .stringParam3 = order.data.nonceStr};
    co_return PlacedOrder{
        order.data.outTradeNo, "",
        MakeHostPayment(app, std::move(message), PLATFORM_MESSAGE_WECHATPAY_CALLBACK)};
}

Task<std::optional<PlacedOrder>> OrderByAlipay(App& app, IapProduct product) {
    auto& api = app.Get<Api>();
    auto orderRequest = SendOrderRequest<AlipayData>(
        product, [&](int index) { return api.Call<AlipayPrepayRequest>(index); },
        [&] { return api.Call<AlipayCardPrepayRequest>(); },
        [&](int packId) { return api.Call<AlipayPackPrepayRequest>(packId); });
    const Response<AlipayData> order = co_await orderRequest;
    if (!order) co_return std::nullopt;
    PlatformMessage message{.messageId = PLATFORM_MESSAGE_ALIPAY, .stringParam1 = order.data.info};
    co_return PlacedOrder{
        order.data.outTradeNo, "",
        MakeHostPayment(app, std::move(message), PLATFORM_MESSAGE_ALIPAY_CALLBACK)};
}

// Places an order in a mini game. There, the client creates the order number, not the game server.
Task<std::optional<PlacedOrder>> OrderInContainer(App& app, IapProduct product) {
    auto& api = app.Get<Api>();
    auto& container = app.Get<MiniContainer>();
    const auto [type, index] = ToMiniGameProduct(product);
    PlacedOrder order;
    order.number = std::to_string(app.Get<Data>().MyUserId()) + "_" +
                   std::to_string(app.Get<WallClock>().Now()) + "_" +
                   std::to_string(std::random_device{}());
    MiniGamePayment payment;
    payment.signData = records::ToJson(SignData{
        .goodsPrice = product.amount, .outTradeNo = order.number, .productId = product.productId});
    if (container.kind == MiniContainer::Kind::Douyin) {
        const Response<> response =
            co_await api.Call<MiniPrePayDouyinRequest>(order.number, type, index);
        if (!response) co_return std::nullopt;
    } else {
        std::string code = co_await container.Login();
        const Response<MiniPrepayClass> response = co_await api.Call<MiniPrePayRequest>(
            std::move(code), payment.signData, order.number, type, index);
        if (!response) co_return std::nullopt;
        order.sessionKey = response.data.sessionKey;
        payment.paySig = response.data.paySig;
        payment.signature = response.data.signature;
    }
    order.startPayment = [&container, payment] { return container.Pay(payment); };
    co_return order;
}

}  // namespace

Task<std::optional<PlacedOrder>> PlaceOrder(App& app, const IapProduct& product,
                                            PaymentChannel channel) {
    switch (channel) {
        case PaymentChannel::Wechat:
            return OrderByWechat(app, product);
        case PaymentChannel::Alipay:
            return OrderByAlipay(app, product);
        default:
            return OrderInContainer(app, product);
    }
}
