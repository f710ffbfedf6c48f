#include "forge/tables/Inspect.h"

#include <algorithm>

#include "engine/anim/Machines.h"
#include "engine/core/Archive.h"
#include "engine/core/Share.h"
#include "engine/records/Json.h"
#include "forge/tables/CheckDialogues.h"
#include "forge/tables/CheckTables.h"
#include "game/battle/rooms/PassGrids.h"
#include "game/data/Tables.h"

// Whoever has a row and no machine would end the run in which it appears.
static std::vector<std::string> CheckEnemies(const std::filesystem::path& share) {
    std::vector<std::string> faults;
    const Machines machines(share / "Machines.txt");
    const Tables tables(share);
    for (const MonsterData& enemy : tables.GetMonsters())
        if (!machines.All().contains(std::to_string(enemy.id)))
            faults.push_back("Monster-Main.csv: " + std::to_string(enemy.id) +
                             " has no machine in Machines.txt");
    return faults;
}

std::string InspectCheck(const std::vector<std::string>& arguments) {
    const std::filesystem::path share = ShareFolder();
    std::vector<std::string> faults;
    for (const TableFault& fault : CheckTables(share, PassGrids(share / "PassGrids.txt"))) {
        const std::string line = fault.row < 0 ? "" : ":" + std::to_string(fault.row + 2);
        faults.push_back(fault.file + line + ", column " + fault.column + ": " + fault.wish);
    }
    if (faults.empty()) std::ranges::copy(CheckEnemies(share), std::back_inserter(faults));
    std::ranges::copy(CheckDialogues(Dialogues(share / "Dialogues")), std::back_inserter(faults));

    if (std::ranges::count(arguments, "--json") > 0) return records::ToJson(faults) + "\n";
    if (faults.empty()) return "All is well.\n";
    std::string text;
    for (const std::string& fault : faults) text += "\n" + fault;
    throw ContentError(text);
}
