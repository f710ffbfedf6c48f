#include "forge/tables/Inspect.h"

#include <algorithm>

#include "engine/core/Archive.h"
#include "engine/core/Share.h"
#include "engine/records/Json.h"
#include "forge/tables/CheckDialogues.h"
#include "forge/tables/CheckTables.h"
#include "game/battle/rooms/PassGrids.h"

std::string InspectCheck(const std::vector<std::string>& arguments) {
    const std::filesystem::path share = ShareFolder();
    std::vector<std::string> faults;
    for (const TableFault& fault : CheckTables(share, PassGrids(share / "PassGrids.txt"))) {
        const std::string line = fault.row < 0 ? "" : ":" + std::to_string(fault.row + 2);
        faults.push_back(fault.file + line + ", column " + fault.column + ": " + fault.wish);
    }
    std::ranges::copy(CheckDialogues(Dialogues(share / "Dialogues")), std::back_inserter(faults));

    if (std::ranges::count(arguments, "--json") > 0) return records::ToJson(faults) + "\n";
    if (faults.empty()) return "All is well.\n";
    std::string text;
    for (const std::string& fault : faults) text += "\n" + fault;
    throw ContentError(text);
}
