#pragma once
#include <array>
#include <ctime>

#include "game/store/OpenChest.h"
#include "game/store/Products.h"
#include "game/ui/view/Screen.h"

// A screen with the daily gifts of two weeks, starting today. There is one gift for everybody and
// one for owners of a card, which can be bought at the top of the screen. Derived classes define
// which card and gifts these are.
class GiftCalendar : public Screen {
public:
    enum Gift { MonthlyCardGift, FreeGift };  // the value is also the index of the chest
    struct GiftCalendarTexts {
        std::string title;
        const char* subtitleWithoutCard;  // shown below the title without a card
        // Image beside `benefits`. Empty if these lines contain their own images.
        const char* benefitsImage;
        std::array<std::string, 5> benefits;
        const char *priceBefore, *value;
        const char *cardGiftsTitle, *unlockInstructions, *moonGiftText;  // texts above the columns
        // Shown if a player without a card taps a gift for its owners.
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
    // Updates the screen. Derived classes call it when the result of a function below has changed.
    void Refresh();

    virtual std::int64_t GetCardEndTime() const = 0;
    virtual std::int64_t GetLastClaimTime(Gift gift) const = 0;
    // Returns why an unlocked gift cannot be claimed yet, or null.
    virtual const char* GetUnavailableReason(Gift) const { return nullptr; }
    virtual int GuildId() const { return 0; }
    std::int64_t Now() const;

private:
    struct GiftCell {
        Image* picture = nullptr;
        Label* text = nullptr;
        Rect* lockIcon = nullptr;
    };

    void AddCalendarHeader(Rect& content);
    void AddColumnTitles(Rect& content);
    void ShowGiftDays();
    void AddGiftDay(int day);
    GiftCell AddGift(int day, Gift gift);
    void ShowTodaysGift(Gift gift);
    void TryClaimGift(int day, Gift gift);

    bool HasMonthlyCard() const { return Now() < GetCardEndTime(); }
    bool IsAlreadyBought() const { return texts.alreadyBoughtText && HasMonthlyCard(); }
    std::tm GetDate(int day) const;
    const char* GetGiftPicture(Gift gift, int day) const;

    const IapProduct& product;
    const GiftCalendarTexts texts;
    const GachaType chest;
    // Weekday on which the free gift is a moon chest; 0 is Sunday.
    const int extraGiftWeekday;
    Rect* list = nullptr;  // parent of all days
    // Start of the first day that is shown, in Unix seconds.
    std::int64_t firstDayStartTime = 0;
    std::array<GiftCell, 2> today;
    // The button that buys the card, and the tag that advertises its price.
    Rect *buyButton = nullptr, *value = nullptr;
    // Texts that say how long the card is valid, and whether its gifts are unlocked.
    Label *statusLabel = nullptr, *cardGiftsLabel = nullptr;
};
