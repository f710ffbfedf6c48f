#include "game/store/SevenDaysRules.h"

static const char* EpicChance(int level) {
    static constexpr struct {
        int from;
        const char* chance;
    } steps[] = {{30, "5%"}, {20, "4%"}, {15, "3%"}, {10, "2%"}, {5, "1%"}};
    for (const auto& [from, chance] : steps)
        if (level >= from) return chance;
    return "0%";
}

std::string SevenDaysRules(int playerLevel) {
    return "第 1、3、5、6 天可获得 <sprite name=\"star\">星尘宝箱\n"
           "包含 7 个装备，其中 <color=#6CC5EE>稀有</color> 概率 16%\n"
           "<color=#AC91FF>史诗</color> 概率随你的等级成长\n"
           "（当前为 " +
           std::string(EpicChance(playerLevel)) +
           "）\n\n"
           "第 2、4 天可获得 1 个 <sprite name=\"moon\">月尘宝箱\n"
           "6.8% 概率包含 1 <color=#FFA867>传说</color> 装备\n"
           "必定包含 1 <color=#AC91FF>史诗</color> 及以上装备\n\n"
           "第 7 天可获得 20 个 <sprite name=\"moon\">月尘宝箱\n"
           "每个宝箱有 6.8% 概率开出 <color=#FFA867>传说</color> 装备\n"
           "必定包含 20 <color=#AC91FF>史诗</color> 及以上装备";
}
