#pragma once
#include "game/account/Api.h"

struct IapProduct;
struct ItemRaw;
class Tables;

enum class ProfileText { Name, Me, Daily, Dream };

enum class GachaType { NONE = -1, STARCHEST, MOONCHEST, PROMO, DAILYGIFT, GEM, PACK, GUILD_DAILY };

// What came out of chests, and each piece or gem as it was held before and is now.
struct GachaResult {
    std::vector<LookItem> listDelta, fromItems, toItems;
};

// What the signed-in player does with their account. The game server decides; this peer works the
// same change out on its own picture of the account, in Data, which is not loaded again. Every
// operation goes on to its end, though the screen that awaits it may have closed.
//
// Callers check first what the player can see: prices, levels, what was claimed already.
class Account : public Tracked {
public:
    explicit Account(App& app);

    void AddDust(int star, int moon);  // or takes it, when negative
    void AddMedals(int medals);
    void AddWins(int wins, int points);  // points are for gem chests
    Event<> dustChanged;
    int rewardsOnTheirWay = 0;  // that are still to be added, and the game server has counted

    // Opens a chest, a gift or a gem case, or tells the player why not.
    Task<std::optional<GachaResult>> Draw(GachaType type, int index, bool allOpen = false,
                                          int guildId = 0);
    Task<Outcome<StructUserRaw>> BuyStar(int type);
    Task<Outcome<>> WishFor(int suitId);
    // Takes over what a new game day has brought: offers, gifts, and chests that open again.
    Task<Outcome<StructMe>> BeginDay();
    // What a purchase for money has brought, by the words that confirmed it.
    void Credit(const IapProduct& product, const std::string& content);

    // Equipment changes at once, in the loadout in use; a refusal changes nothing back. While the
    // player looks for a battle, equipment and gems stay as they are, and the player is told so.
    void Wear(int id, ItemType type);
    void TakeOff(ItemType type);  // but never the weapon
    void UseLoadout(int scheme, ItemSchemeType purpose);
    // Places count from 0. Without one, the gem takes the first that is free.
    Task<Outcome<>> UnlockGemSlots(int id, ItemType type);
    Task<Outcome<>> InlayGem(int id, ItemType type, int gem, std::optional<int> place = {});
    Task<Outcome<>> TakeOutGem(int id, ItemType type, int place);

    // Rewards. The answers in numbers tell how much moon dust it was.
    Task<Outcome<BasicClass>> ClaimLevelMoon(int level, bool isPaid);
    Task<Outcome<BasicClass>> ClaimSeasonMoon(int battle, bool isPaid);
    Task<Outcome<BasicClass>> ClaimLevelLegend(int id, ItemType type, int level);
    Task<Outcome<BasicClass>> ClaimSeasonLegend(int id, ItemType type, int battle);
    Task<Outcome<BasicClass>> ClaimRechargeLegend(int id, ItemType type);
    Task<Outcome<SevenDaysGiftMoon>> ClaimMoonGiftOfSeven();
    Task<Outcome<PromotionItemRewardResponse>> ClaimPromotion(int itemId);
    Task<Outcome<BasicClass>> ClaimOnboarding(int position);
    Task<Outcome<BasicClass>> ClaimDuel();  // with snowballs, that the player has won
    Task<Outcome<GuildResponse>> FoundGuild(std::string name, std::string announce,
                                            std::string avatar);
    Task<Outcome<int>> ClaimGuildReward(int guildId);
    Task<Outcome<>> CarryTreasures(std::vector<TreasureMeta> treasures);  // the recorded boss does
    Task<Outcome<>> EarnAchievement(int id);

    // What others see of the player. All but the texts shows at once, and goes back to what it was
    // when the game server refuses. Screens follow GSubjects.
    Task<Outcome<>> WearAchievement(int id);  // or takes it off
    void Write(ProfileText which, std::string text);
    void ChooseGender(std::string gender);  // "男" or "女"
    void ChooseCity(int city);
    Task<Outcome<>> Like(int userId);
    Task<Outcome<>> Dislike(int userId);
    Task<Outcome<>> NameInviter(int userId);  // who has brought them into the game, for moon dust

private:
    using Draws = Task<std::optional<GachaResult>>;
    struct Words {
        std::string_view refusal, text;
        bool isAlert = false;
    };

    Draws OpenStarChest(int index, bool allOpen);
    Draws OpenStarGift();
    Draws OpenMoonChest(bool isOneTime);
    Draws OpenPromo(int index);
    Draws OpenGift(int index);
    Draws OpenGuildGift(int index, int guildId);
    Draws OpenGemCase(int index, bool allOpen);
    GachaResult TakeDraw(const StoreDex& drawn);
    GachaResult TakeItems(const std::vector<ItemRaw>& drawn);
    GachaResult TakeGems(const std::vector<GemItem>& drawn);

    // Once the server has agreed, `take` changes the picture, unless it is another player's by now.
    // When the answer is lost, nobody knows whether it has agreed: the picture is compared soon.
    template <class T, class Take>
    Task<Outcome<T>> Then(Task<Outcome<T>> asked, Take take);
    // The same for draws. The last of the words are for all other refusals.
    template <class T, class Take>
    Draws Drawn(Task<Outcome<T>> asked, std::vector<Words> words, Take take);
    Draws Choose(GachaType type, int index, bool allOpen, int guildId);
    template <class T>
    Task<Outcome<T>> Counted(Task<Outcome<T>> asked) {
        ++changes;
        ++underWay;
        Outcome<T> outcome = co_await asked;
        --underWay;
        co_return outcome;
    }

    Task<Outcome<>> OrUndo(Task<Outcome<>> asked, std::function<void()> undo);
    Task<Outcome<>> Relate(int userId, RelationshipType next, RelationshipType before,
                           Task<Outcome<>> asked);

    int Scheme() const { return data.itemScheme.Get().scheme; }
    StructItem* Find(int id, ItemType type);
    bool MayChange(std::string_view what) const;
    LookItem Add(int id, ItemType type, int count);  // gives the piece as it was before
    void AddTickets(int tickets);
    void TakeDay(const StructMe& me);
    void TakeAll(const StructMe& me);
    bool IsSettled() const;
    Task<> CatchUp();
    void CreditGuildCard(const std::string& content);
    void ItemsChanged();

    App& app;
    Data& data;
    Api& api;
    const Tables& tables;
    int underWay = 0;  // requests that change the account
    int changes = 0;
    bool isCatchingUp = false;
};

template <class T, class Take>
Task<Outcome<T>> Account::Then(Task<Outcome<T>> asked, Take take) {
    const auto work = [](Account& self, Task<Outcome<T>> asked, Take take) -> Task<Outcome<T>> {
        const std::weak_ptr<StructUser> player = self.data.me;
        Task<Outcome<T>> counted = self.Counted(std::move(asked));
        const Outcome<T> outcome = co_await counted;
        if (!self.data.IsSignedIn(player)) co_return outcome;
        if (outcome) take(outcome.data);
        if (!outcome && outcome.ending != Ending::Refused) self.app.loop.Run(self, self.CatchUp());
        co_return outcome;
    };
    return Entrust(app.loop, *this, work(*this, std::move(asked), std::move(take)));
}
