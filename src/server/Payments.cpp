// Orders of real money. Here a simulated payer stands for the payment platforms: it has paid every
// order that was opened, by the time that it is checked. In production nobody does that.
#include "engine/codes/Codes.h"
#include "game/account/requests/PaymentRequests.h"
#include "game/account/requests/SignInRequests.h"
#include "game/data/GameDay.h"
#include "game/store/Prices.h"
#include "game/store/Products.h"
#include "server/Areas.h"
#include "server/Guilds.h"
#include "server/Rewards.h"
#include "server/Tokens.h"

struct GuildCardPurchase {
    std::int64_t monthlyCardExpiredAt = 0;
    std::int32_t moon = 0, contribution = 0, rewardProgress = 0;
    RECORD(GuildCardPurchase, monthlyCardExpiredAt, moon, contribution, rewardProgress)
};

static bool CanBuy(GameServer& server, const PlayerRecord& me, std::int32_t pack) {
    switch (pack) {
        case PackNewPlayer:
            return !me.hasNewPlayerPack;
        case PackOldPlayer:
            return !me.day.hasPack;
        case PackLevelReward:
            return me.me.levelReward.unlockedPaid == 0;
        case PackSeasonRankReward:
            return me.seasonalRank.unlockedPaid == 0;
        case PackPromotionActivity:
            return std::ranges::any_of(
                me.me.promotionActivity.promotions, [](const PromotionItem& item) {
                    return item.type == PromotionType::PromotionPayMoonChest &&
                           item.hasPurchased == 0;
                });
        case PackGuildMonthlyCard: {
            const auto guild = GuildOf(server, me);
            return guild && guild->monthlyCardExpiredAt <= server.clock.Now();
        }
        default:
            return false;
    }
}

// What a purchase brings, in the words that the client expects.
static std::string GrantMoon(PlayerRecord& me, std::int32_t index) {
    const bool isFirst = !me.me.dream.HasPurchaseDouble(index);
    const int moon = isFirst ? listMoonDustDouble[index] : listMoonDust[index];
    me.me.dream.SetPurchaseDouble(index);
    me.me.profile.moon += moon;
    return std::to_string(moon);
}

static std::string GrantSeasonCard(PlayerRecord& me, std::int64_t now) {
    constexpr int seconds = 90 * 86400;
    std::int64_t& card = me.me.dream.card;
    card = std::max(card, now) + seconds;
    DoubleLastRun(me);
    me.me.profile.moon += seasonCardMoon;
    return std::to_string(card);
}

static std::string GrantTickets(PlayerRecord& me, int tickets) {
    me.me.dream.moonChest0 += tickets;
    return std::to_string(tickets);
}

static std::string GrantFestivalPack(PlayerRecord& me) {
    constexpr int tickets = 10;
    for (PromotionItem& item : me.me.promotionActivity.promotions)
        if (item.type == PromotionType::PromotionPayMoonChest) item.hasPurchased = 1;
    return GrantTickets(me, tickets);
}

// The whole guild profits; the moon dust and the contribution are the buyer's.
static std::string GrantGuildCard(GameServer& server, PlayerRecord& me) {
    constexpr int seconds = 30 * 86400;
    const std::int64_t now = server.clock.Now();
    me.me.profile.moon += guildCardMoon;
    const auto guild = GuildOf(server, me);
    if (!guild) return "";
    const std::int64_t end =
        std::max(guild->monthlyCardExpiredAt, TimeStampToEndOfDay(now)) + seconds;
    server.file.Do("UPDATE guild SET cardExpiredAt = ?, lastCardAt = ? WHERE id = ?", end, now,
                   guild->id);
    me.guild.contribution += guildCardContribution;
    Reward(server, guild->id, guildCardContribution);
    return records::ToJson(
        GuildCardPurchase{end, me.me.profile.moon, me.guild.contribution, me.guild.rewardProgress});
}

static std::string Grant(GameServer& server, PlayerRecord& me, const IapProduct& product) {
    me.me.recharge.total += product.amount;
    if (product.id == idSeasonCard) return GrantSeasonCard(me, server.clock.Now());
    switch (product.packId) {
        case 0:
            return GrantMoon(me, product.id - 1);
        case PackNewPlayer:
            me.hasNewPlayerPack = true;
            return GrantTickets(me, newPlayerPackTickets);
        case PackOldPlayer:
            me.day.hasPack = true;
            return GrantTickets(me, oldPlayerPackTickets);
        case PackLevelReward:
            me.me.levelReward.unlockedPaid = 1;
            return "";
        case PackSeasonRankReward:
            me.seasonalRank.unlockedPaid = 1;
            return "";
        case PackPromotionActivity:
            return GrantFestivalPack(me);
        default:
            return GrantGuildCard(server, me);
    }
}

// An order's number, or nothing when this cannot be bought.
static std::optional<std::string> Open(GameServer& server, const PlayerRecord& me,
                                       const IapProduct* product, std::string number = {}) {
    constexpr std::size_t longest = 64;
    const bool isPack = product && product->packId > 0 && product->id != idSeasonCard;
    if (!product || (isPack && !CanBuy(server, me, product->packId)) || number.size() > longest)
        return {};
    if (number.empty()) number = RandomText();
    if (!server.file.Do("INSERT OR IGNORE INTO payOrder (number, player, product) VALUES (?, ?, ?)",
                        number, me.Id(), product->id))
        return {};
    return number;
}

// Grants an order's goods, once.
static std::optional<std::string> Confirm(GameServer& server, PlayerRecord& me,
                                          const std::string& number) {
    if (server.isProduction) return {};
    const auto product = server.file.Find<std::int32_t>(
        "SELECT product FROM payOrder WHERE number = ? AND player = ? AND NOT isGranted", number,
        me.Id());
    if (!product) return {};
    server.file.Do("UPDATE payOrder SET isGranted = 1 WHERE number = ?", number);
    return Grant(server, me, *GetIapProductById(*product));
}

static constexpr Refusal cannotBuy{"HasBought"}, notPaid{"NoValidOrder"};

static Reply<WechatPayData> OpenWechat(GameServer& server, const PlayerRecord& me,
                                       const IapProduct* product) {
    const auto number = Open(server, me, product);
    if (!number) return cannotBuy;
    return WechatPayData{.nonceStr = RandomText(),
                         .prepayId = "simulated" + *number,
                         .sign = RandomText(),
                         .timestamp = std::to_string(server.clock.Now()),
                         .outTradeNo = *number};
}

static Reply<AlipayData> OpenAlipay(GameServer& server, const PlayerRecord& me,
                                    const IapProduct* product) {
    const auto number = Open(server, me, product);
    if (!number) return cannotBuy;
    return AlipayData{*number, "simulated=1&out_trade_no=" + *number};
}

static Reply<MoonData> ConfirmMoon(GameServer& server, PlayerRecord& me,
                                   const std::string& number) {
    const auto moon = Confirm(server, me, number);
    if (!moon) return notPaid;
    return MoonData{std::atoi(moon->c_str())};
}

static Reply<BasicClass> ConfirmOther(GameServer& server, PlayerRecord& me,
                                      const std::string& number) {
    const auto content = Confirm(server, me, number);
    if (!content) return notPaid;
    return BasicClass{*content};
}

static Reply<WechatPayData> WechatPrepay(GameServer& server, const PlayerRecord& me,
                                         const WechatPrepayRequest& ask) {
    return OpenWechat(server, me, GetMoonDustIapProductByIndex(ask.index));
}

static Reply<AlipayData> AlipayPrepay(GameServer& server, const PlayerRecord& me,
                                      const AlipayPrepayRequest& ask) {
    return OpenAlipay(server, me, GetMoonDustIapProductByIndex(ask.index));
}

static Reply<WechatPayData> WechatCardPrepay(GameServer& server, const PlayerRecord& me,
                                             const WechatCardPrepayRequest&) {
    return OpenWechat(server, me, GetIapProductById(idSeasonCard));
}

static Reply<AlipayData> AlipayCardPrepay(GameServer& server, const PlayerRecord& me,
                                          const AlipayCardPrepayRequest&) {
    return OpenAlipay(server, me, GetIapProductById(idSeasonCard));
}

static Reply<WechatPayData> WechatPackPrepay(GameServer& server, const PlayerRecord& me,
                                             const WechatPackPrepayRequest& ask) {
    return OpenWechat(server, me, GetIapProductByPackId(ask.pack));
}

static Reply<AlipayData> AlipayPackPrepay(GameServer& server, const PlayerRecord& me,
                                          const AlipayPackPrepayRequest& ask) {
    return OpenAlipay(server, me, GetIapProductByPackId(ask.pack));
}

template <class Request>
static Reply<MoonData> CheckMoon(GameServer& server, PlayerRecord& me, const Request& ask) {
    return ConfirmMoon(server, me, ask.outTradeNo);
}

template <class Request>
static Reply<BasicClass> CheckOther(GameServer& server, PlayerRecord& me, const Request& ask) {
    return ConfirmOther(server, me, ask.outTradeNo);
}

static Reply<> PackIsNotExisted(GameServer& server, const PlayerRecord& me,
                                const PackIsNotExistedRequest& ask) {
    const bool isOwnGuild = ask.pack != PackGuildMonthlyCard || ask.guildId == me.guild.guildId;
    if (!isOwnGuild || !CanBuy(server, me, ask.pack)) return cannotBuy;
    return Done{};
}

// Mini games number their orders themselves, and name products in their own way.
static const IapProduct* MiniProduct(std::int32_t type, std::int32_t index) {
    enum { Moon = 1, SeasonCard = 5, PackOfType = 7 };
    switch (type) {
        case Moon:
            return GetMoonDustIapProductByIndex(index);
        case SeasonCard:
            return GetIapProductById(idSeasonCard);
        case PackOfType:
            return GetIapProductByPackId(index);
        default:
            return nullptr;
    }
}

static std::string SessionOf(const GameServer& server, const std::string& number) {
    return PlatformToken("session", number, server.settings.Text("SignInKey"));
}

static Reply<MiniPrepayClass> MiniPrePay(GameServer& server, const PlayerRecord& me,
                                         const MiniPrePayRequest& ask) {
    const auto number = Open(server, me, MiniProduct(ask.type, ask.index), ask.outTradeNo);
    if (!number) return cannotBuy;
    return MiniPrepayClass{RandomText(), RandomText(), SessionOf(server, *number)};
}

static Reply<> MiniPrePayDouyin(GameServer& server, const PlayerRecord& me,
                                const MiniPrePayDouyinRequest& ask) {
    if (!Open(server, me, MiniProduct(ask.type, ask.index), ask.outTradeNo)) return cannotBuy;
    return Done{};
}

static Reply<BasicClass> CheckPaymentMini(GameServer& server, PlayerRecord& me,
                                          const CheckPaymentMiniRequest& ask) {
    if (ask.sessionKey != SessionOf(server, ask.outTradeNo)) return notPaid;
    return ConfirmOther(server, me, ask.outTradeNo);
}

static Reply<DouyinPrepayRet> DouyinPrepay(GameServer& server, const PlayerRecord& me,
                                           const DouyinPrepayRequest& ask) {
    const IapProduct* product = GetMoonDustIapProductByIndex(ask.index);
    const auto number = Open(server, me, product);
    if (!number) return cannotBuy;
    return DouyinPrepayRet{.cpOrderId = *number,
                           .sdkOpenId = me.me.openId,
                           .productId = product->productId,
                           .productName = product->title,
                           .productDesc = product->title,
                           .sdkParam = "simulated"};
}

// Purchases in a phone's own store come with a receipt instead of an order. A simulated one is the
// product, ":", any text that makes it unique, ":" and the proof of both.
static std::optional<std::string> OpenByReceipt(GameServer& server, const PlayerRecord& me,
                                                const std::string& receipt) {
    const std::size_t first = receipt.find(':'), last = receipt.rfind(':');
    if (last == first || !server.settings.Has("SignInKey")) return {};
    const std::string bought = receipt.substr(0, last);
    if (receipt.substr(last + 1) !=
        PlatformToken("receipt", bought, server.settings.Text("SignInKey")))
        return {};
    return Open(server, me, GetIapProductByProductId(bought.substr(0, first)), SHA256(bought));
}

static Reply<MoonData> AppleCheckPay(GameServer& server, PlayerRecord& me,
                                     const AppleCheckPayRequest& ask) {
    const auto number = OpenByReceipt(server, me, ask.receipt);
    return number ? ConfirmMoon(server, me, *number) : Reply<MoonData>(notPaid);
}

template <class Request>
static Reply<BasicClass> CheckReceipt(GameServer& server, PlayerRecord& me, const Request& ask) {
    const auto number = OpenByReceipt(server, me, ask.receipt);
    return number ? ConfirmOther(server, me, *number) : Reply<BasicClass>(notPaid);
}

// Receipts of purchases that were made in a customer-service chat; there is none here.
static Reply<JSReceiptClass> GetJSReceipt(GameServer&, const PlayerRecord&,
                                          const GetJSReceiptRequest&) {
    return notPaid;
}

static constexpr Endpoint endpoints[] = {
    on<PackIsNotExisted>,
    on<WechatPrepay>,
    on<CheckMoon<WechatCheckPayRequest>>,
    on<WechatCardPrepay>,
    on<CheckOther<WechatCardCheckPayRequest>>,
    on<WechatPackPrepay>,
    on<CheckOther<WechatPackCheckPayRequest>>,
    on<AlipayPrepay>,
    on<CheckMoon<AlipayCheckPayRequest>>,
    on<AlipayCardPrepay>,
    on<CheckOther<AlipayCardCheckPayRequest>>,
    on<AlipayPackPrepay>,
    on<CheckOther<AlipayPackCheckPayRequest>>,
    on<AppleCheckPay>,
    on<CheckReceipt<AppleCardCheckPayRequest>>,
    on<CheckReceipt<ApplePackCheckPayRequest>>,
    on<MiniPrePay>,
    on<CheckPaymentMini>,
    on<MiniPrePayDouyin>,
    on<CheckOther<CheckPaymentMiniDouyinRequest>>,
    on<DouyinPrepay>,
    on<CheckMoon<DouyinCheckPayRequest>>,
    on<GetJSReceipt>,
};

std::span<const Endpoint> PaymentEndpoints() { return endpoints; }
