#pragma once
#include <array>
#include <ctime>

#include "game/store/OpenChest.h"
#include "game/store/Products.h"
#include "game/ui/view/Screen.h"

// Two weeks of gifts from today on, under the card that brings more of them: each day has one for
// all and one for who has the card. Calendars derive from this and say whose gifts they are.
class GiftCalendar : public Screen {
public:
    enum Gift { CardGift, FreeGift };  // the index of its chest
    struct Texts {
        std::string title;
        const char* noCard;    // below the title
        const char* pictures;  // beside the rights, or empty where the lines have their own
        std::array<std::string, 5> rights;
        const char *priceBefore, *value;
        const char *ofCard, *howToOpen, *moonGiftText;  // above the columns
        const char* notBought;                          // to a tap on a gift of the card
        const char* alreadyBought = nullptr;  // in place of the price, if one card runs at a time
    };

    GiftCalendar(Object& object, const IapProduct& product, Texts words, GachaType chest,
                 int dayOfMoon);
    void Start() override;
    void Update() override;

protected:
    void Refresh();  // derived calendars call it when anything of these has changed

    virtual std::int64_t CardEnd() const = 0;
    virtual std::int64_t GetLastClaimTime(Gift gift) const = 0;
    virtual const char* GetUnavailableReason(Gift) const { return nullptr; }  // though it is open
    virtual int GuildId() const { return 0; }
    std::int64_t Now() const;

private:
    struct GiftCell {
        Image* picture = nullptr;
        Label* text = nullptr;
        Rect* lock = nullptr;
    };

    void AddHeader(Rect& content);
    void AddNames(Rect& content);
    void ShowDays();
    void AddDay(int day);
    GiftCell AddGift(int day, Gift gift);
    void ShowToday(Gift gift);
    void TryClaim(int day, Gift gift);

    bool HasCard() const { return Now() < CardEnd(); }
    bool IsAlreadyBought() const { return words.alreadyBought && HasCard(); }
    std::tm DateOf(int day) const;
    const char* PictureOf(Gift gift, int day) const;

    const IapProduct& product;
    const Texts words;
    const GachaType chest;
    const int moonWeekday;      // of the week, when the gift for all is a moon chest
    Rect* list = nullptr;       // of the days
    std::int64_t firstDay = 0;  // where it begins
    std::array<GiftCell, 2> today;
    Rect *buy = nullptr, *value = nullptr;  // the button, and the tag that praises its price
    Label *statusLabel = nullptr, *ofCard = nullptr;  // how the card stands, and its gifts
};
