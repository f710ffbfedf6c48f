#include "game/store/ChestRules.h"

#include <cstdio>

#include "game/battle/setup/RunReward.h"
#include "game/data/Progress.h"
#include "game/data/Quality.h"
#include "game/store/Prices.h"

static constexpr std::string_view epic = "<color=#AC91FF>史诗</color>";
static constexpr std::string_view legend = "<color=#FFA867>传说</color>";

static std::string Join(std::initializer_list<std::string_view> parts) {
    std::string text;
    for (const std::string_view part : parts) text += part;
    return text;
}

static std::string Number(int number) { return std::to_string(number); }

static std::string Percent(double percent, int digits = 0) {
    char text[16];
    std::snprintf(text, sizeof text, "%.*f%%", digits, percent);
    return text;
}

static std::string RareOdds() {
    return Join({"其中 <color=#6CC5EE>稀有</color> 概率 ", Percent(rarePercent)});
}

std::string LegendOdds() { return Percent(LegendPercent(), 1); }

std::string EpicOdds(int playerLevel) {
    return Join({epic, " 概率随你的等级成长\n（当前为 ", Percent(EpicPercent(playerLevel)), "）"});
}

std::string StarChestRules(int playerLevel) {
    std::string pieces;
    for (const StarChest& chest : starChests) {
        if (!pieces.empty()) pieces += " / ";
        pieces += Number(chest.pieces);
    }
    return Join({RichTextStar, "星尘宝箱分别可开出\n", pieces, " 个装备\n", RareOdds(), "\n\n",
                 EpicOdds(playerLevel)});
}

std::string MoonChestRules() {
    return Join({"开启 1 次\n", legend, " 装备含保底概率 ", LegendOdds(), "\n（基础概率 ",
                 Percent(LegendPerMille(0) / 10.0), "）\n必定包含 1 ", epic,
                 " 及以上装备\n\n开启 10 次\n每个宝箱有 ", LegendOdds(), " 概率开出 ", legend,
                 " 装备\n必定包含 10 ", epic, " 及以上装备\n\n每天最多开启 ",
                 Number(moonChestsEachDay), " 次"});
}

static std::string Fragments(int draws, const GemDraw& draw) {
    return Join({Number(draws * draw.min), " ~ ", Number(draws * draw.max), " ",
                 draw.quality == Quality::Legendary ? legend : epic, " 宝石碎片"});
}

std::string GemCaseRules() {
    std::string rules;
    for (int index = 0; const auto& [draws, draw] : gemCases) {
        rules += Join({index == 0 ? "" : "\n", index == 0 ? RichTextStar : RichTextMoon, " ",
                       Number(StoreCost(index, TypeStore::GEMCASE)), " 宝石宝箱有\n",
                       Fragments(draws, draw), "\n"});
        ++index;
    }
    return rules;
}

std::string WinChestRules(int playerLevel, bool hasSeasonCard) {
    const int wins = BattleCountEachDay * GetWinReward(hasSeasonCard).wins;
    return Join({"集齐胜场可获得奖励\n每天最多 ", Number(wins / winsForChest),
                 " 次\n\n装备宝箱\n可开出 ", Number(piecesInGifts), " 个装备，", RareOdds(), "\n",
                 EpicOdds(playerLevel), "\n\n宝石宝箱\n", Percent(100 - luckyGemsPercent), " 概率 ",
                 Fragments(1, usualGems), "\n", Percent(luckyGemsPercent), " 概率 ",
                 Fragments(1, luckyGems)});
}

std::string SevenDaysRules(int playerLevel) {
    constexpr std::string_view chest = " 个 <sprite name=\"moon\">月尘宝箱\n";
    return Join({"第 1、3、5、6 天可获得 <sprite name=\"star\">星尘宝箱\n包含 ",
                 Number(piecesInGifts),
                 " 个装备，",
                 RareOdds(),
                 "\n",
                 EpicOdds(playerLevel),
                 "\n\n第 2、4 天可获得 1",
                 chest,
                 LegendOdds(),
                 " 概率包含 1 ",
                 legend,
                 " 装备\n必定包含 1 ",
                 epic,
                 " 及以上装备\n\n第 7 天可获得 20",
                 chest,
                 "每个宝箱有 ",
                 LegendOdds(),
                 " 概率开出 ",
                 legend,
                 " 装备\n必定包含 20 ",
                 epic,
                 " 及以上装备"});
}

static std::string CertainWithin(int guarantee, std::string_view what, int left) {
    return Join({Number(guarantee), " 次内必出", what,
                 left <= 1 ? "（本次必出）" : Join({"（还剩 ", Number(left), " 次）"})});
}

std::string MoonChestGuaranteeText(const StructDream& dream) {
    const bool hasWish = dream.wishSuitId != 0;
    return Join(
        {CertainWithin(legendGuarantee, "传说", ChestsToLegend(dream)), "\n",
         hasWish ? CertainWithin(wishGuarantee, "心愿", ChestsToWish(dream)) : "未添加心愿，",
         "<link=\"addWish\"><color=#6CC5EE>", hasWish ? "查看" : "去添加", "</color></link>"});
}
