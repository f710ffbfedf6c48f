#pragma once
#include "game/account/requests/EmptyRequest.h"

// Requests for purchases with real money:
//
// 1. A prepay request opens an order with a payment platform, and the player pays there.
// 2. A check request with the order's number, `outTradeNo`, confirms the payment and grants the
//    goods: moon dust (index 0 to 5), the season card or a pack.
//
// Purchases in the phone's app store have no order: their check contains a receipt instead.
//
// The client can repeat a check at any time: the goods are granted only once. After a successful
// check, it must reload the account to see them.
//
// If a check is refused with "HasBought", the payment must be refunded: the player can no longer
// get the product, for example because they already have it. A code of 500 or more means that the
// game server could not check the order yet.

struct WechatPayData {  // an order, as the payment app needs it
    std::string nonceStr;
    std::string prepayId;
    std::string sign;
    std::string timestamp;  // Unix seconds
    std::string outTradeNo;
    RECORD(WechatPayData, nonceStr, prepayId, sign, timestamp, outTradeNo)
};

struct AlipayData {  // an order, as the payment app needs it
    std::string outTradeNo;
    std::string info;
    RECORD(AlipayData, outTradeNo, info)
};

struct MoonData {  // what a paid order has granted
    std::int32_t moon = 0;
    RECORD(MoonData, moon)
};

template <EndpointPath requestPath, class ResponseData>
struct CheckOrderRequest {  // checks whether an order was paid, and grants the goods
    static constexpr std::string_view path = requestPath.text;
    using Data = ResponseData;
    std::string outTradeNo;
    RECORD(CheckOrderRequest, outTradeNo)
};
using WechatCheckPayRequest = CheckOrderRequest<"/api/pay/wechat/check", MoonData>;
using AlipayCheckPayRequest = CheckOrderRequest<"/api/pay/alipay/check", MoonData>;
using WechatCardCheckPayRequest = CheckOrderRequest<"/api/pay/wechat/card/check", BasicClass>;
using AlipayCardCheckPayRequest = CheckOrderRequest<"/api/pay/alipay/card/check", BasicClass>;
using WechatPackCheckPayRequest = CheckOrderRequest<"/api/pay/wechat/pack/check", BasicClass>;
using AlipayPackCheckPayRequest = CheckOrderRequest<"/api/pay/alipay/pack/check", BasicClass>;
using DouyinCheckPayRequest = CheckOrderRequest<"/api/pay/douyin/check", MoonData>;

template <EndpointPath requestPath, class ResponseData>
struct MoonDustOrderRequest {
    static constexpr std::string_view path = requestPath.text;
    using Data = ResponseData;
    std::int32_t index = 0;
    std::int32_t version = 2;
    RECORD(MoonDustOrderRequest, index, version)
};
using WechatPrepayRequest = MoonDustOrderRequest<"/api/pay/wechat", WechatPayData>;
using AlipayPrepayRequest = MoonDustOrderRequest<"/api/pay/alipay", AlipayData>;

struct AppleCheckPayRequest {  // grants the moon dust that the player has paid for
    static constexpr std::string_view path = "/api/pay/apple/check";
    using Data = MoonData;
    std::string receipt;  // proof of payment from the app store
    std::int32_t version = 2;
    RECORD(AppleCheckPayRequest, receipt, version)
};

using WechatCardPrepayRequest = EmptyRequest<"/api/pay/wechat/card", WechatPayData>;
using AlipayCardPrepayRequest = EmptyRequest<"/api/pay/alipay/card", AlipayData>;

template <EndpointPath requestPath>
struct CheckReceiptRequest {  // grants the goods that the player has paid for
    static constexpr std::string_view path = requestPath.text;
    using Data = BasicClass;
    std::string receipt;  // proof of payment from the app store
    RECORD(CheckReceiptRequest, receipt)
};
using AppleCardCheckPayRequest = CheckReceiptRequest<"/api/pay/apple/card/check">;
using ApplePackCheckPayRequest = CheckReceiptRequest<"/api/pay/apple/pack/check">;

struct PackIsNotExistedRequest {  // checks that the player can buy the pack now
    static constexpr std::string_view path = "/api/pack/existed";
    using Data = NoData;
    std::int32_t pack = 0;
    std::optional<std::int32_t> guildId;  // only for the guild's monthly card
    RECORD(PackIsNotExistedRequest, pack, guildId)
};

template <EndpointPath requestPath, class ResponseData>
struct PackOrderRequest {
    static constexpr std::string_view path = requestPath.text;
    using Data = ResponseData;
    std::int32_t pack = 0;
    RECORD(PackOrderRequest, pack)
};
using WechatPackPrepayRequest = PackOrderRequest<"/api/pay/wechat/pack", WechatPayData>;
using AlipayPackPrepayRequest = PackOrderRequest<"/api/pay/alipay/pack", AlipayData>;

// After the purchase of a guild's monthly card, the content of the response is this record as JSON.
// The numbers are the new totals, not what was added. Except for the card, they belong to the
// player who has bought it.
struct GuildMonthlyCardPurchaseData {
    std::int64_t monthlyCardExpiredAt = 0;  // Unix seconds
    std::int32_t moon = 0;
    std::int32_t contribution = 0;
    std::int32_t rewardProgress = 0;  // towards the next guild reward, in percent
    RECORD(GuildMonthlyCardPurchaseData, monthlyCardExpiredAt, moon, contribution, rewardProgress)
};

struct MiniPrepayClass {  // signatures for a payment if the game runs inside another app
    std::string paySig;
    std::string signature;
    std::string sessionKey;
    RECORD(MiniPrepayClass, paySig, signature, sessionKey)
};

struct MiniPrePayRequest {  // opens an order if the game runs inside Wechat
    static constexpr std::string_view path = "/api/pay/mini";
    using Data = MiniPrepayClass;
    std::string code;      // one-time code for signing in
    std::string signData;  // description of the order, as JSON
    std::string outTradeNo;
    std::int32_t type = 0;   // kind of product: see MiniGameProduct
    std::int32_t index = 0;  // which product of this kind
    std::int32_t version = 2;
    RECORD(MiniPrePayRequest, code, signData, outTradeNo, type, index, version)
};

struct MiniPrePayDouyinRequest {  // opens an order if the game runs inside Douyin
    static constexpr std::string_view path = "/api/pay/mini/douyin";
    using Data = NoData;
    std::string outTradeNo;
    std::int32_t type = 0;
    std::int32_t index = 0;
    RECORD(MiniPrePayDouyinRequest, outTradeNo, type, index)
};

struct CheckPaymentMiniRequest {
    static constexpr std::string_view path = "/api/pay/mini/check";
    using Data = BasicClass;
    std::string sessionKey;
    std::string outTradeNo;
    std::int32_t version = 1;
    RECORD(CheckPaymentMiniRequest, sessionKey, outTradeNo, version)
};

struct CheckPaymentMiniDouyinRequest {
    static constexpr std::string_view path = "/api/pay/mini/douyin/check";
    using Data = BasicClass;
    std::string outTradeNo;
    std::int32_t version = 1;
    RECORD(CheckPaymentMiniDouyinRequest, outTradeNo, version)
};

// An order that the player has paid in the support chat of a platform. The game server does not
// support such orders yet: it refuses the request.
struct JSReceiptClass {
    std::int32_t type = 0;
    std::int32_t index = 0;
    std::string content;  // the platform's proof of the payment
    RECORD(JSReceiptClass, type, index, content)
};

using GetJSReceiptRequest = EmptyRequest<"/api/pay/js/receipt", JSReceiptClass>;

struct DouyinPrepayRet {  // an order, as the payment app needs it
    std::string cpOrderId;
    std::string sdkOpenId;  // the player's id on the platform
    std::string productId, productName, productDesc;
    std::string callbackUrl;  // address that the platform notifies of the payment
    std::string sdkParam;     // text that the payment app needs
    RECORD(DouyinPrepayRet, cpOrderId, sdkOpenId, productId, productName, productDesc, callbackUrl,
           sdkParam)
};

struct DouyinPrepayRequest {  // orders moon dust
    static constexpr std::string_view path = "/api/pay/douyin";
    using Data = DouyinPrepayRet;
    std::int32_t index = 0;
    std::string risk_control_info;  // data with which the platform detects fraud
    std::int32_t version = 2;
    RECORD(DouyinPrepayRequest, index, risk_control_info, version)
};

// Returns the number under which the game server stores an order of a player who uses the game
// inside another app. There the client chooses the number of the order, so different players could
// use the same one. The user ID makes it unique.
inline std::string MiniOrderNumber(std::int32_t userId, const std::string& outTradeNo) {
    return std::to_string(userId) + ":" + outTradeNo;
}

// Reports that the player has paid for an order. Sent by the simulated payment app; production
// builds do not have this endpoint.
struct OrderPaidRequest {
    static constexpr std::string_view path = "/test/paid";
    using Data = NoData;
    std::string outTradeNo;
    std::string proof;  // result of PlatformToken("paid", outTradeNo, key)
    RECORD(OrderPaidRequest, outTradeNo, proof)
};
