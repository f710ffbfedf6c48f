#pragma once
#include <array>
#include <string>

#include "engine/records/Enum.h"

// What the store sells, a section each. PROMOBEFORE is the crossed-out price of a promotion.
ENUM(TypeStore, PROMOBEFORE, PROMO, STARDREAM, MOONDREAM, MOON, STAR, GEMCASE)

ENUM(MoneyType, Moon, Star)

struct Price {
    MoneyType type;
    int amount;
    bool operator==(const Price&) const = default;
};

// Packs of moon dust; the last is the season card.
inline constexpr std::array listMoonDust{60, 360, 900, 1800, 5000, 10500, 680};
inline constexpr std::array listMoonDustDouble{120,  600,   1360, 2560,
                                               6560, 12960, 680};  // first purchases

int StoreCost(int index, TypeStore type);
int StoreGain(int index);                  // the star dust of a pack
Price GetGemSlotUnlockPrice(int quality);  // of a piece of equipment

constexpr auto RichTextMoon = R"(<sprite name="moon">)";
constexpr auto RichTextStar = R"(<sprite name="star">)";
constexpr auto SignMultiplication = "×";

std::string GetRichTextByMoneyType(MoneyType type);
std::string RichTextOf(const Price& price);
std::string ShowPrice(int amountCNY);
