#include "game/store/ChestRules.h"

#include <cstdio>

#include "game/battle/setup/RunReward.h"
#include "game/data/Progress.h"
#include "game/data/Quality.h"
#include "game/store/Prices.h"

static constexpr std::string_view epicText = "<color=#AC91FF>史诗</color>";
static constexpr std::string_view legendText = "<color=#FFA867>传说</color>";

static std::string Join(std::initializer_list<std::string_view> parts) {
    std::string text;
    for (const std::string_view part : parts) text += part;
    return text;
}

static std::string ToText(int number) { return std::to_string(number); }

static std::string FormatPercent(double percent, int digits = 0) {
    char text[16];
    std::snprintf(text, sizeof text, "%.*f%%", digits, percent);
    return text;
}

static std::string GetRareOddsText() {
    return Join({"其中 <color=#6CC5EE>稀有</color> 概率 ", FormatPercent(rarePercent)});
}

std::string GetLegendItemOddsText() { return FormatPercent(GetAverageLegendItemPercent(), 1); }

std::string GetEpicItemOddsText(int playerLevel) {
    return Join({epicText, " 概率随你的等级成长\n（当前为 ",
                 FormatPercent(GetEpicItemPercent(playerLevel)), "）"});
}

std::string GetStarChestRulesText(int playerLevel) {
    std::string itemCounts;
    for (const StarChest& chest : starChests) {
        if (!itemCounts.empty()) itemCounts += " / ";
        itemCounts += ToText(chest.itemCount);
    }
    return Join({RichTextStar, "星尘宝箱分别可开出\n", itemCounts, " 个装备\n", GetRareOddsText(),
                 "\n\n", GetEpicItemOddsText(playerLevel)});
}

std::string GetMoonChestRulesText() {
    return Join({"开启 1 次\n", legendText, " 装备含保底概率 ", GetLegendItemOddsText(),
                 "\n（基础概率 ", FormatPercent(GetLegendItemChancePerMille(0) / 10.0),
                 "）\n必定包含 1 ", epicText, " 及以上装备\n\n开启 10 次\n每个宝箱有 ",
                 GetLegendItemOddsText(), " 概率开出 ", legendText, " 装备\n必定包含 10 ", epicText,
                 " 及以上装备\n\n每天最多开启 ", ToText(maxMoonChestsPerDay), " 次"});
}

static std::string GetFragmentsText(int drawCount, const GemDraw& draw) {
    return Join({ToText(drawCount * draw.min), " ~ ", ToText(drawCount * draw.max), " ",
                 draw.quality == Quality::Legendary ? legendText : epicText, " 宝石碎片"});
}

std::string GetGemCaseRulesText() {
    std::string rules;
    for (int index = 0; const auto& [drawCount, draw] : gemCases) {
        rules += Join({index == 0 ? "" : "\n", index == 0 ? RichTextStar : RichTextMoon, " ",
                       ToText(StoreCost(index, TypeStore::GEMCASE)), " 宝石宝箱有\n",
                       GetFragmentsText(drawCount, draw), "\n"});
        ++index;
    }
    return rules;
}

std::string GetWinChestRulesText(int playerLevel, bool hasSeasonCard) {
    const int wins = BattleCountEachDay * GetWinReward(hasSeasonCard).wins;
    return Join({"集齐胜场可获得奖励\n每天最多 ", ToText(wins / winsPerChest),
                 " 次\n\n装备宝箱\n可开出 ", ToText(itemsInGiftChest), " 个装备，",
                 GetRareOddsText(), "\n", GetEpicItemOddsText(playerLevel), "\n\n宝石宝箱\n",
                 FormatPercent(100 - luckyGemsPercent), " 概率 ", GetFragmentsText(1, usualGems),
                 "\n", FormatPercent(luckyGemsPercent), " 概率 ", GetFragmentsText(1, luckyGems)});
}

std::string GetFirstWeekGiftRulesText(int playerLevel) {
    constexpr std::string_view chest = " 个 <sprite name=\"moon\">月尘宝箱\n";
    return Join({"第 1、3、5、6 天可获得 <sprite name=\"star\">星尘宝箱\n包含 ",
                 ToText(itemsInGiftChest),
                 " 个装备，",
                 GetRareOddsText(),
                 "\n",
                 GetEpicItemOddsText(playerLevel),
                 "\n\n第 2、4 天可获得 1",
                 chest,
                 GetLegendItemOddsText(),
                 " 概率包含 1 ",
                 legendText,
                 " 装备\n必定包含 1 ",
                 epicText,
                 " 及以上装备\n\n第 7 天可获得 20",
                 chest,
                 "每个宝箱有 ",
                 GetLegendItemOddsText(),
                 " 概率开出 ",
                 legendText,
                 " 装备\n必定包含 20 ",
                 epicText,
                 " 及以上装备"});
}

static std::string GetGuaranteeText(int guarantee, std::string_view prize, int left) {
    return Join({ToText(guarantee), " 次内必出", prize,
                 left <= 1 ? "（本次必出）" : Join({"（还剩 ", ToText(left), " 次）"})});
}

std::string GetMoonChestGuaranteeText(const StructDream& dream) {
    const bool hasWish = dream.wishSuitId != 0;
    return Join(
        {GetGuaranteeText(maxChestsUntilLegend, "传说", GetMoonChestsUntilLegendItem(dream)), "\n",
         hasWish ? GetGuaranteeText(maxChestsUntilWish, "心愿", GetMoonChestsUntilWishedItem(dream))
                 : "未添加心愿，",
         "<link=\"addWish\"><color=#6CC5EE>", hasWish ? "查看" : "去添加", "</color></link>"});
}
