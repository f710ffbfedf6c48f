// Creates the tables for the progress of players: what each level unlocks, how strong enemies and
// items are, and the rewards for levels and ranked battles.
#include <cmath>

#include "forge/tables/TableWriter.h"

static void AddMedalTable(const std::filesystem::path& folder, TableWriters& tables) {
    TableWriter& table = tables.emplace_back("Medal", "ID Level Medal Type Content");
    int id = 0, level = 0;
    for (const TableSourceLine& line : ReadTableSource(folder / "Medal.txt")) {
        ++level;
        if (line.cells.size() == 1) table.AddRow(line, {++id, level, line[0], "NONE", "0"});
        for (std::size_t cell = 1; cell < line.cells.size(); ++cell) {
            const std::vector<std::string> unlocked = line.SplitCell(cell, 2);
            table.AddRow(line, {++id, level, line[0], unlocked[0], unlocked[1]});
        }
    }
}

static void AddEnemyAndItemGrowthTable(const std::filesystem::path& folder, TableWriters& tables) {
    const std::vector<TableSourceLine> lines = ReadTableSource(folder / "Growth.txt");
    std::string columns = "Level";
    for (const TableSourceLine& line : lines) columns += " " + line[0];
    TableWriter& table = tables.emplace_back("Growth", columns);
    for (int level = 1; level <= 30; ++level) {
        std::vector<TableWriter::Cell> cells{level};
        for (const TableSourceLine& line : lines) {
            const double first = line.ReadCellNumber(1), last = line.ReadCellNumber(2),
                         exponent = line.ReadCellNumber(3);
            cells.push_back(RoundToThousandths(first + (last - first) *
                                                           std::pow((level - 1) / 29.0, exponent)));
        }
        table.AddRow(lines[0], std::move(cells));
    }
}

// Returns whether the paid reward is a legendary item that the player chooses. Otherwise it is moon
// dust.
static bool IsPaidRewardLegendaryItem(const std::string& track, int step) {
    return step == 5 || (track == "level" && (step == 15 || step == 25));
}

static void AddRewardTables(const std::filesystem::path& folder, TableWriters& tables) {
    const std::string columns = " SpecialAmount SpecialType GeneralAmount GeneralType Description";
    TableWriter levels("LevelReward", "ID Level" + columns);
    TableWriter battles("SeasonalRankReward", "ID Battle" + columns);
    int level = 1, battle = 0, ids[2] = {};
    for (const TableSourceLine& line : ReadTableSource(folder / "Rewards.txt")) {
        const std::vector<std::string> lastStep = line.SplitCell(0, 2);
        const bool isLevel = lastStep[0] == "level";
        if (!isLevel && lastStep[0] != "battle")
            line.ThrowCellError(0, "must start with \"level\" or \"battle\"");
        int& step = isLevel ? level : battle;
        while (step < line.ToInteger(0, lastStep[1])) {
            step += isLevel ? 1 : 5;
            const bool isLegendaryChoice = IsPaidRewardLegendaryItem(lastStep[0], step);
            (isLevel ? levels : battles)
                .AddRow(line, {++ids[isLevel], step, isLegendaryChoice ? "1" : line[1],
                               isLegendaryChoice ? "Equipment" : "Moon", line[2], "Moon", "0"});
        }
    }
    tables.push_back(std::move(levels));
    tables.push_back(std::move(battles));
}

void AddPlayerProgressTables(const std::filesystem::path& folder, TableWriters& tables) {
    AddMedalTable(folder, tables);
    AddEnemyAndItemGrowthTable(folder, tables);
    AddRewardTables(folder, tables);
}
