#pragma once
#include <array>
#include <ctime>

#include "game/data/DailyGifts.h"
#include "game/store/OpenChest.h"
#include "game/store/Products.h"
#include "game/ui/view/Screen.h"

// A screen with the daily gifts of two weeks, starting today. Each day has a free gift, and one
// that requires a card. The card can be bought at the top of the screen. Derived classes define
// which card and gifts these are.
class GiftCalendar : public Screen {
public:
    struct GiftCalendarTexts {
        std::string title;
        const char* subtitleWithoutCard;  // others see here how many days their card is valid
        // Picture with icons beside `benefits`. Empty if the texts in `benefits` contain icons
        // themselves.
        const char* cardBenefitsImage;
        std::array<std::string, 5> benefits;  // what buyers of the card get
        const char* priceBefore;              // former price of the card, in yuan
        const char* value;                    // text of a tag beside the price: "great value"
        const char* cardGiftsTitle;           // above the column of gifts for owners of the card
        const char* unlockInstructions;       // below `cardGiftsTitle` for players without a card
        // Text above the column of free gifts. It says on which weekday the free gift is a moon
        // chest.
        const char* moonChestWeekdayText;
        // Shown if a player without the card taps a gift for its owners.
        const char* cardRequiredText;
        // Shown instead of the price while the player has a card. Null if another card can be
        // bought then.
        const char* alreadyBoughtText = nullptr;
    };

    GiftCalendar(Object& object, const IapProduct& product, GiftCalendarTexts texts,
                 GachaType chest, int extraGiftWeekday);
    void Start() override;
    void Update() override;

protected:
    // Updates the screen. Derived classes call this when a virtual function below would return a
    // new result.
    void Refresh();

    virtual std::int64_t GetCardEndTime() const = 0;  // in Unix seconds
    virtual std::int64_t GetLastClaimTime(DailyGift gift) const = 0;
    // Returns why an unlocked gift cannot be claimed yet, or null.
    virtual const char* GetUnavailableReason(DailyGift) const { return nullptr; }
    virtual int GuildId() const { return 0; }  // the guild that gives the gifts; 0: none
    std::int64_t Now() const;

private:
    struct GiftCell {
        Image* picture = nullptr;
        Label* text = nullptr;
        Rect* lockIcon = nullptr;
    };

    void AddCalendarHeader(Rect& content);
    void AddColumnTitles(Rect& content, float top);
    float GetColumnLeft(DailyGift gift) const;  // in layout units
    void RebuildCalendarDays();
    void AddCalendarDay(int day);
    GiftCell AddGift(int day, DailyGift gift);
    void ShowCardStatus();
    void ShowTodaysGift(DailyGift gift);
    void TryClaimGift(int day, DailyGift gift);

    bool HasMonthlyCard() const { return Now() < GetCardEndTime(); }
    bool IsAlreadyBought() const { return texts.alreadyBoughtText && HasMonthlyCard(); }
    std::tm GetDate(int day) const;
    const char* GetGiftPicture(DailyGift gift, int day) const;

    const IapProduct& product;
    const GiftCalendarTexts texts;
    const GachaType chest;  // DAILYGIFT, or GUILD_DAILY for the gifts of a guild
    // On this weekday, the free gift is a moon chest. 0 is Sunday.
    const int extraGiftWeekday;
    // False if players can neither use nor buy the card. The screen then only has the free gifts.
    bool isCardShown = true;
    Rect* list = nullptr;
    std::int64_t firstDayStartTime = 0;  // first day on the screen, in Unix seconds
    std::array<GiftCell, 2> today;       // index: DailyGift
    Rect* buyButton = nullptr;
    Rect* value = nullptr;            // tag that advertises the card's price
    Label* statusLabel = nullptr;     // how long the card is valid
    Label* cardGiftsLabel = nullptr;  // whether the card's gifts are unlocked
};
