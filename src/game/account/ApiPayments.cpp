/*
 * Handles purchases through WeChat, Alipay, Apple and Douyin. Where there is a prepay method, it
 * comes first; the player then pays outside this code, and the matching check method asks the
 * server about the order. Nothing is kept between the two steps, so the caller must hold on to the
 * order number or receipt. Purchases by index, the card and the packs each have their own
 * requests.
 */
#include "game/account/Api.h"
#include "game/account/requests/PaymentRequests.h"

// The one pack for which PackIsNotExisted also names the guild.
static constexpr int guildMonthlyCard = 13;

Task<Outcome<WechatPayData>> Api::WechatPrepay(int index) {
    return Ask<WechatPrepayRequest>(index);
}

Task<Outcome<MoonData>> Api::WechatCheckPay(std::string outTradeNo) {
    return Ask<WechatCheckPayRequest>(outTradeNo);
}

Task<Outcome<AlipayData>> Api::AlipayPrepay(int index) { return Ask<AlipayPrepayRequest>(index); }

Task<Outcome<MoonData>> Api::AlipayCheckPay(std::string outTradeNo) {
    return Ask<AlipayCheckPayRequest>(outTradeNo);
}

Task<Outcome<MoonData>> Api::AppleCheckPay(std::string receipt) {
    // Apple has no prepay step here, for the card and packs either: the receipt takes the place of
    // an order number.
    return Ask<AppleCheckPayRequest>(receipt);
}

Task<Outcome<WechatPayData>> Api::WechatCardPrepay() { return Ask<WechatCardPrepayRequest>(); }

Task<Outcome<BasicClass>> Api::WechatCardCheckPay(std::string outTradeNo) {
    return Ask<WechatCardCheckPayRequest>(outTradeNo);
}

Task<Outcome<AlipayData>> Api::AlipayCardPrepay() { return Ask<AlipayCardPrepayRequest>(); }

Task<Outcome<BasicClass>> Api::AlipayCardCheckPay(std::string outTradeNo) {
    return Ask<AlipayCardCheckPayRequest>(outTradeNo);
}

Task<Outcome<BasicClass>> Api::AppleCardCheckPay(std::string receipt) {
    return Ask<AppleCardCheckPayRequest>(receipt);
}

Task<Outcome<>> Api::PackIsNotExisted(int packId, int guildId) {
    std::optional<std::int32_t> guild;
    // For pack 13 and guild 7 the request carries 7. For pack 12 it carries no guild, whatever
    // guildId was passed.
    if (packId == guildMonthlyCard) guild = guildId;
    Outcome<> outcome = co_await Ask<PackIsNotExistedRequest>(packId, guild);
    // Success means that the purchase may go ahead. Every refusal is shown as already bought,
    // whatever its code, and other failures as network trouble. The caller still gets the outcome
    // and need not show a message of its own.
    if (!outcome)
        ToastPlayer(app, outcome.ending == Ending::Refused ? "已经买过了……" : "网络连接坏了……");
    co_return outcome;
}

Task<Outcome<WechatPayData>> Api::WechatPackPrepay(int packId) {
    return Ask<WechatPackPrepayRequest>(packId);
}

Task<Outcome<BasicClass>> Api::WechatPackCheckPay(std::string outTradeNo) {
    return Ask<WechatPackCheckPayRequest>(outTradeNo);
}

Task<Outcome<AlipayData>> Api::AlipayPackPrepay(int packId) {
    return Ask<AlipayPackPrepayRequest>(packId);
}

Task<Outcome<BasicClass>> Api::AlipayPackCheckPay(std::string outTradeNo) {
    return Ask<AlipayPackCheckPayRequest>(outTradeNo);
}

Task<Outcome<BasicClass>> Api::ApplePackCheckPay(std::string receipt) {
    return Ask<ApplePackCheckPayRequest>(receipt);
}

Task<Outcome<MiniPrepayClass>> Api::MiniPrePay(std::string code, std::string signData,
                                               std::string outTradeNo, int index, int type) {
    // The request takes the type before the index, the other way round from this method's
    // parameters. Both are integers, so a mix-up would compile. MiniPrePayDouyin does the same.
    return Ask<MiniPrePayRequest>(code, signData, outTradeNo, type, index);
}

Task<Outcome<>> Api::MiniPrePayDouyin(std::string outTradeNo, int index, int type) {
    return Ask<MiniPrePayDouyinRequest>(outTradeNo, type, index);
}

Task<Outcome<BasicClass>> Api::CheckPaymentMini(std::string sessionKey, std::string outTradeNo) {
    return Ask<CheckPaymentMiniRequest>(sessionKey, outTradeNo);
}

Task<Outcome<BasicClass>> Api::CheckPaymentMiniDouyin(std::string outTradeNo) {
    // Needs no session key, unlike CheckPaymentMini.
    return Ask<CheckPaymentMiniDouyinRequest>(outTradeNo);
}

Task<Outcome<JSReceiptClass>> Api::GetJSReceipt() { return Ask<GetJSReceiptRequest>(); }

Task<Outcome<DouyinPrepayRet>> Api::DouyinPrepay(int index, std::string risk) {
    return Ask<DouyinPrepayRequest>(index, risk);
}

Task<Outcome<MoonData>> Api::DouyinCheckPay(std::string orderId) {
    return Ask<DouyinCheckPayRequest>(orderId);
}
