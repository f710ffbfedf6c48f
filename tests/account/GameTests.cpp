#include <algorithm>

#include "game/account/requests/PaymentRequests.h"
#include "game/account/requests/StoreRequests.h"
#include "game/battle/run/BattleData.h"
#include "game/data/GemPlaces.h"
#include "game/data/Loadouts.h"
#include "game/data/Suits.h"
#include "game/home/Progress.h"
#include "game/store/Products.h"
#include "server/Rewards.h"
#include "tests/account/Game.h"

template <class T>
static std::string Line(const char* name, const T& value) {
    return name + (": " + records::ToJson(value));
}

std::vector<std::string> Picture(const Data& data) {
    const StructUser& me = *data.me;
    StructDream dream = data.dream.Get();
    for (std::int64_t* time : {&dream.dream0, &dream.dream1, &dream.dream2, &dream.dream3,
                               &dream.dream4, &dream.dream5, &dream.giftStar, &dream.giftMoon})
        *time = *time > dream.timeStamp;
    dream.dreamMoon = dream.battle = dream.battleCount = 0;  // the server's own
    std::vector<std::string> picture{Line("star", me.star),
                                     Line("moon", me.moon),
                                     Line("medal", me.medal.Get()),
                                     Line("medalLast", me.medalLast),
                                     Line("dream", dream),
                                     Line("seven days", data.sevenDaysGift.Get()),
                                     Line("offers", data.promo.Get()),
                                     Line("recharge", data.recharge.Get()),
                                     Line("levels", data.levelReward.Get()),
                                     Line("festival", data.promotionActivity.Get()),
                                     Line("loadouts", data.itemScheme.Get()),
                                     Line("title", me.wearingAchievementId.Get())};
    for (const StructItem& item : data.items) picture.push_back(Line("piece", item));
    for (const GemItem& gem : data.gemsLeft) picture.push_back(Line("gem", gem));
    for (const AchievementItem& item : me.achievementItems.Get())
        picture.push_back(Line("achievement", item.id));
    for (int slot = 0; slot < slots; ++slot)
        if (const auto& piece = me.equipLook[slot]) picture.push_back(Line("worn", piece->id));
    for (const LookItem& piece : me.itemLook.Get()) picture.push_back(Line("held", piece.id));
    return picture;
}

static std::string LinesOnlyIn(const char* whose, const std::vector<std::string>& lines,
                               const std::vector<std::string>& others) {
    std::string text;
    for (const std::string& line : lines)
        if (std::ranges::count(lines, line) != std::ranges::count(others, line))
            text += std::string("\n") + whose + " " + line;
    return text;
}

std::string DifferenceFromServer(PhonePlayer& player) {
    for (int frame = 0; frame < 100; ++frame) player.Frame();  // until all is told
    const auto whole = [&player] {
        std::vector<std::string> lines = Picture(player.data);
        const SeasonalRankStatus& season = player.season.status.Get();
        for (const int value : {season.free, season.paid, season.unlockedPaid, season.legend5})
            lines.push_back(Line("season", value));
        return lines;
    };
    const std::vector<std::string> own = whole();
    REQUIRE(player.Await(player.api.InfoMe()));
    REQUIRE(player.Await(player.season.LoadMySeasonalRank()));
    const std::vector<std::string> fresh = whole();
    return LinesOnlyIn("own", own, fresh) + LinesOnlyIn("fresh", fresh, own);
}

namespace {

// Does whatever comes to its mind, possible or not.
class Monkey {
public:
    Monkey(PhonePlayer& player, int seed) : player(player), chance(seed) {}

    void Act() {
        using Action = void (Monkey::*)();
        constexpr Action actions[] = {&Monkey::Dress,  &Monkey::Dress, &Monkey::Polish,
                                      &Monkey::Polish, &Monkey::Shop,  &Monkey::Claim,
                                      &Monkey::Pay,    &Monkey::Fight};
        (this->*actions[Below(std::size(actions))])();
    }

private:
    int Below(int end) { return std::uniform_int_distribution(0, end - 1)(chance); }
    const StructItem& Piece() { return data.items[Below(int(data.items.size()))]; }
    template <class T>
    void Await(Task<T> work) {
        (void)player.Await(std::move(work));
    }

    // Nobody waits for these.
    void Dress() {
        const StructItem& piece = Piece();
        switch (Below(6)) {
            case 0:
                return account.TakeOff(ItemType(Below(slots)));
            case 1:
                return account.UseLoadout(1 + Below(4), ItemSchemeType(1 + Below(3)));
            default:
                return account.Wear(piece.itemId, piece.type);
        }
    }

    void Polish() {
        const StructItem& piece = Piece();
        const auto [id, type] = std::pair(piece.itemId, piece.type);
        const int gem =
            data.gemsLeft.empty() ? 1 : data.gemsLeft[Below(data.gemsLeft.size())].gemId;
        switch (Below(5)) {
            case 0:
                return Await(account.UnlockGemSlots(id, type));
            case 1:
                return Await(account.TakeOutGem(id, type, Below(3)));
            case 2:
                return Await(account.InlayGem(id, type, gem, Below(3)));
            default:
                return Await(account.InlayGem(id, type, gem));
        }
    }

    void Shop() {
        const bool allOpen = Below(2);
        switch (Below(8)) {
            case 0:
                return Await(account.Draw(GachaType::STARCHEST, Below(7), allOpen));
            case 1:
                return Await(account.Draw(GachaType::MOONCHEST, Below(2) * 3));
            case 2:
                return Await(account.Draw(GachaType::PROMO, Below(3)));
            case 3:
                return Await(account.Draw(GachaType::DAILYGIFT, Below(2)));
            case 4:
                return Await(account.BuyStar(Below(3)));
            case 5:
                return Await(account.WishFor(Below(7)));
            default:
                return Await(account.Draw(GachaType::GEM, Below(4), allOpen));
        }
    }

    void Claim() {
        const LookItem legend = LegendSuits()[Below(6)].Items()[Below(5)];
        switch (Below(10)) {
            case 8:
                return Await(account.ClaimSeasonMoon(5 * (1 + Below(24)), Below(2)));
            case 9:
                return Await(account.ClaimSeasonLegend(legend.id, legend.typeItem, 5));
            case 0:
                return Await(account.ClaimLevelMoon(1 + Below(30), Below(2)));
            case 1:
                return Await(
                    account.ClaimLevelLegend(legend.id, legend.typeItem, 5 + 10 * Below(3)));
            case 2:
                return Await(account.ClaimRechargeLegend(legend.id, legend.typeItem));
            case 3:
                return ClaimGiftOfSeven();
            case 4:
                return Await(account.ClaimPromotion(1 + Below(5)));
            case 5:
                return Await(account.ClaimOnboarding(Below(8)));
            case 6:
                return Await(account.EarnAchievement(100 + Below(6)));
            default:
                return Await(account.WearAchievement(100 + Below(6)));
        }
    }

    void ClaimGiftOfSeven() {
        const int day = data.sevenDaysGift.Get().days;
        if (day == 2 || day == 4 || day == 7) return Await(account.ClaimMoonGiftOfSeven());
        Await(account.Draw(GachaType::STARCHEST, 7));
    }

    void Pay() {
        const IapProduct& product = IapList()[Below(int(IapList().size()))];
        if (product.packId == 0) {
            const auto order = player.Await(api.WechatPrepay(product.id - 1));
            const auto paid = player.Await(api.WechatCheckPay(order.data.outTradeNo));
            if (paid) account.Credit(product, std::to_string(paid.data.moon));
        } else if (product.id == idSeasonCard) {
            const auto order = player.Await(api.AlipayCardPrepay());
            const auto paid = player.Await(api.AlipayCardCheckPay(order.data.outTradeNo));
            if (paid) account.Credit(product, paid.data.content);
        } else {
            const auto order = player.Await(api.AlipayPackPrepay(product.packId));
            const auto paid = player.Await(api.AlipayPackCheckPay(order.data.outTradeNo));
            if (paid) account.Credit(product, paid.data.content);
        }
    }

    // The result screen takes away what the day's limit no longer allows.
    void Fight() {
        GameServer& server = player.world.server;
        const std::int32_t me = data.me->userId;
        const std::int64_t now = player.time.Now();
        StructInfos room;
        PromiseRewards(room, *server.players.Find(me), now);
        if (!server.players.Find(me)->CanWinRewards()) room.medal = room.task = 0;
        CreditRun(server, {}, {{me, RunEnd::Won}});
        server.Keep();
        const RunResult reward =
            RewardOf(RoomOf(player.tables, room, now), IsMySeasonCardValid(data, now));
        account.AddDust(reward.star, 0);
        account.AddMedals(reward.medal);
        if (reward.points > 0) account.AddWins(reward.wins, reward.points);
        Await(api.RewardLimit());
    }

    PhonePlayer& player;
    Data& data = player.data;
    Api& api = player.api;
    Account& account = player.account;
    std::mt19937 chance;
};

}  // namespace

TEST_CASE("after 500 actions the client's picture of the account is the game server's") {
    constexpr int seeds = 20, actions = 500;
    World world;
    for (int seed = 1; seed <= seeds; ++seed) {
        PhonePlayer player(world, "monkey" + std::to_string(seed));
        player.Grant([=](StructMe& me) {
            me.profile.star = me.profile.moon = 500;
            me.profile.medal = 100000;
            me.dream.taskCount = me.dream.gemChest = 20;
            me.dream.moonChest0 = 12;
            me.sevenDays = {.ongoing = true, .days = 1 + seed % 7, .battleCount = 7};
        });
        world.server.players.Change(player.data.me->userId)->seasonalRank.battleTotal = 60;
        world.server.Keep();
        Monkey monkey(player, seed);
        for (int i = 0; i < actions; ++i) monkey.Act();
        CAPTURE(seed);
        CHECK(DifferenceFromServer(player) == "");
    }
}

TEST_CASE("a new player's first week") {
    World world;
    PhonePlayer ann(world, "ann");
    ann.Grant([](StructMe& me) { me.profile.welcome = 0; });
    CHECK(ann.data.nextScene == LoadType::WELCOME);
    CHECK(ann.Await(ann.api.WelcomeRealName("安", "110101199001011237")));
    CHECK(ann.Await(ann.api.WelcomeName("安")));
    CHECK(ann.Await(ann.api.WelcomeAvatar({3, 4, 5, 6, 7})));
    CHECK(ann.Await(ann.api.WelcomeImage()));

    int tickets = 0;
    for (int day = 1; day <= 7; ++day) {
        CAPTURE(day);
        ann.Grant([](StructMe& me) { me.sevenDays.battleCount = 7; });
        CHECK(ann.data.nextScene == LoadType::MAIN);
        CHECK(std::abs(ann.time.Now() - world.server.clock.Now()) <= 2);

        const auto chest = ann.Await(ann.account.Draw(GachaType::STARCHEST, 0));
        REQUIRE(chest);
        const LookItem& piece = chest->toItems[0];
        ann.account.Wear(piece.id, piece.typeItem);
        CHECK(ann.data.me->equipLook[int(piece.typeItem)]->id == piece.id);
        CHECK(!ann.Await(ann.account.Draw(GachaType::STARCHEST, 0)));
        CHECK(ann.screen.toasts.back() == "已经买过了……");
        CHECK(ann.Await(ann.account.Draw(GachaType::STARCHEST, 1)));
        CHECK(ann.Await(ann.account.Draw(GachaType::DAILYGIFT, 1)));

        const bool isMoonDay = day == 2 || day == 4 || day == 7;
        if (isMoonDay) {
            CHECK(ann.Await(ann.account.ClaimMoonGiftOfSeven()));
            tickets += day == 7 ? 20 : 1;
        } else {
            CHECK(ann.Await(ann.account.Draw(GachaType::STARCHEST, 7)));
        }
        CHECK(ann.data.dream.Get().moonChest0 == tickets);
        CHECK(DifferenceFromServer(ann) == "");
        world.server.MoveClock(24 * 3600);
    }
}

TEST_CASE("who signs in with an unknown token is signed out") {
    World world;
    PhonePlayer ann(world, "ann");
    ann.storage.SetString("token", "made up");
    CHECK(!ann.Await(ann.api.InfoMe()));
    CHECK(!ann.data.me);
    CHECK(!ann.storage.HasKey("token"));
    CHECK(ann.data.nextScene == LoadType::LOGIN);
}
