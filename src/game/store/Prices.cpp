#include "game/store/Prices.h"

#include "game/data/Quality.h"
#include "game/store/Products.h"

int StoreCost(int index, TypeStore type) {
    const auto pick = [index](int first, int second, int others) {
        return index == 0 ? first : index == 1 ? second : others;
    };
    switch (type) {
        case TypeStore::PROMOBEFORE:
            return pick(100, 200, 800);
        case TypeStore::PROMO:
            return pick(50, 100, 200);
        case TypeStore::STARDREAM: {
            constexpr int prices[] = {0, 8, 40, 60, 80, 100};
            return index >= 0 && index < std::ssize(prices) ? prices[index] : 0;
        }
        case TypeStore::MOONDREAM:
            return index == 2 ? 800 : pick(55, 500, 500);
        case TypeStore::STAR:
            return pick(36, 300, 2700);
        case TypeStore::GEMCASE:
            return index == 2 ? 800 : 100;
        default:
            return GetMoonDustIapProductByIndex(index >= 0 && index < 5 ? index : 5)->amount / 100;
    }
}

int StoreGain(int index) { return index == 0 ? 300 : index == 1 ? 3000 : 30000; }

Price GetGemSlotUnlockPrice(int quality) {
    return quality == Quality::Legendary ? Price{MoneyType::Moon, 10} : Price{MoneyType::Star, 20};
}

std::string GetRichTextByMoneyType(MoneyType type) {
    return type == MoneyType::Star ? RichTextStar : RichTextMoon;
}

std::string GetPriceText(const Price& price) {
    return GetRichTextByMoneyType(price.type) + std::to_string(price.amount);
}

std::string ShowPrice(int amountCNY) { return "￥" + std::to_string(amountCNY); }
