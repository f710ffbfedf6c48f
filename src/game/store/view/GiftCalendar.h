#pragma once
#include <array>
#include <ctime>

#include "game/kit/view/Screen.h"
#include "game/store/OpenChest.h"
#include "game/store/Products.h"

// Two weeks of gifts from today on, under the card that brings more of them: each day has one for
// all and one for who has the card. Calendars derive from this and say whose gifts they are.
class GiftCalendar : public Screen {
public:
    enum Gift { OfCard, OfAll };  // the index of its chest
    struct Words {
        std::string title;
        const char* noCard;    // below the title
        const char* pictures;  // beside the rights, or empty where the lines have their own
        std::array<std::string, 5> rights;
        const char *priceBefore, *value;
        const char *ofCard, *howToOpen, *dayOfMoon;  // above the columns
        const char* notBought;                       // to a tap on a gift of the card
        const char* sold = nullptr;  // in place of the price, if one card runs at a time
    };

    GiftCalendar(Object& object, const IapProduct& product, Words words, GachaType chest,
                 int dayOfMoon);
    void Start() override;
    void Update() override;

protected:
    void Refresh();  // derived calendars call it when anything of these has changed

    virtual std::int64_t CardEnd() const = 0;
    virtual std::int64_t LastTaken(Gift gift) const = 0;
    virtual const char* WhyNotYet(Gift) const { return nullptr; }  // though it is open
    virtual int GuildId() const { return 0; }
    std::int64_t Now() const;

private:
    struct Place {
        Image* picture = nullptr;
        Label* text = nullptr;
        Rect* lock = nullptr;
    };

    void AddHeader(Rect& content);
    void AddNames(Rect& content);
    void ShowDays();
    void AddDay(int day);
    Place AddGift(int day, Gift gift);
    void ShowToday(Gift gift);
    void Take(int day, Gift gift);

    bool HasCard() const { return Now() < CardEnd(); }
    bool IsSold() const { return words.sold && HasCard(); }
    std::tm DateOf(int day) const;
    const char* PictureOf(Gift gift, int day) const;

    const IapProduct& product;
    const Words words;
    const GachaType chest;
    const int dayOfMoon;        // of the week, when the gift for all is a moon chest
    Rect* list = nullptr;       // of the days
    std::int64_t firstDay = 0;  // where it begins
    std::array<Place, 2> today;
    Rect *buy = nullptr, *value = nullptr;         // the button, and the tag that praises its price
    Label *standing = nullptr, *ofCard = nullptr;  // how the card stands, and its gifts
};
