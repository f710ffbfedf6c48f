#pragma once
#include <array>
#include <string>

#include "engine/records/Enum.h"

// The sections of the store: promotions, star chests (STARDREAM), moon chests (MOONDREAM), moon
// dust, star dust and gem chests. PROMOBEFORE is not a section: it stands for the crossed-out
// prices of promotions.
ENUM(TypeStore, PROMOBEFORE, PROMO, STARDREAM, MOONDREAM, MOON, STAR, GEMCASE)

ENUM(MoneyType, Moon, Star)

struct Price {
    MoneyType type;
    // Amount of dust that the player pays. Moon dust itself is sold for real money: its price is in
    // yuan.
    int amount;
    bool operator==(const Price&) const = default;
};

// Amount of moon dust in each pack. The last number is for the season card, which also contains
// moon dust.
inline constexpr std::array listMoonDust{60, 360, 900, 1800, 5000, 10500, 680};
// The same for the first purchase of each pack.
inline constexpr std::array listMoonDustDouble{120, 600, 1360, 2560, 6560, 12960, 680};

int StoreCost(int index, TypeStore type);  // price of an offer in this section of the store
int StoreGain(int index);                  // amount of star dust in a pack
Price GetGemSlotUnlockPrice(int quality);  // `quality` is that of the item

constexpr auto RichTextMoon = R"(<sprite name="moon">)";
constexpr auto RichTextStar = R"(<sprite name="star">)";
constexpr auto SignMultiplication = "×";
constexpr auto notEnoughStarText = R"(<sprite name="star">星尘不够……)";

std::string GetRichTextByMoneyType(MoneyType type);  // the currency's icon, as markup
std::string GetPriceText(const Price& price);
std::string ShowPrice(int amountCNY);  // returns a text such as "￥6"
