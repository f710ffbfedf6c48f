#include <doctest/doctest.h>

#include <algorithm>
#include <cstring>

#include "engine/core/Archive.h"
#include "engine/core/Files.h"
#include "forge/Commands.h"
#include "tests/SourceFolder.h"
#include "tests/TestFolder.h"

namespace fs = std::filesystem;

struct TableMistake {
    const char *tableFile, *oldText, *newText, *expectedError;
};

// Runs forge on the game's content with one mistake in it. Returns the error message, with LINE in
// place of the mistake's line number: so the test does not depend on the other lines of the file.
static std::string GetBakeError(const TableMistake& mistake, const std::string& kind,
                                void (*bake)(const Arguments&), Arguments otherArguments) {
    const TestFolder folder;
    fs::copy(SourceFolder() / "content" / kind, folder.path / kind);
    std::string text = GetFileContent(folder.path / kind / mistake.tableFile);
    const std::size_t at = text.find(mistake.oldText);
    REQUIRE(at != text.npos);
    const bool isAtLineStart = mistake.oldText[0] == '\n';
    const auto line = 1 + std::count(text.begin(), text.begin() + at + isAtLineStart, '\n');
    text.replace(at, std::string(mistake.oldText).size(), mistake.newText);
    folder.Write(kind + "/" + mistake.tableFile, text);

    otherArguments.insert(otherArguments.begin(), folder.path / kind);
    otherArguments.push_back(folder.path / "share");
    otherArguments.push_back(folder.path / "baked");
    try {
        bake(otherArguments);
    } catch (const ContentError& error) {
        // After an error, no content must be written for the game.
        CHECK(!fs::exists(folder.path / "share"));
        std::string message = error.what();
        const std::string number = ":" + std::to_string(line) + (kind == "tables" ? "," : ":");
        if (const std::size_t found = message.find(number); found != message.npos)
            message.replace(found + 1, number.size() - 2, "LINE");
        return message;
    }
    return "no fault";
}

TEST_CASE("error messages about a table contain the file, line and column") {
    const TableMistake mistakes[] = {
        {"Monster.txt", "滚滚石 | ", "滚滚石 | x", "Monster.txt:LINE, column hp: \"x"},
        {"Monster.txt", "104 |", "204 |", "column ID: the game needs a row with the ID 104"},
        {"Monster.txt", "滚滚石", "滚滚,石",
         "Monster.txt:LINE, column 2: Chinese contains a comma"},
        {"Look.txt", "critical   | SHOW", "critcal | SHOW", "Look.txt:LINE, column 3: \"critcal\""},
        {"Look.txt", "| SHOW  ", "| SHOWX ",
         "Look.txt:LINE, column headType: \"SHOWX\" does not fit"},
        {"Gem.txt", "attack 3", "attack x", "Gem.txt:LINE, column 5: \"x\" is not a number"},
        {"Treasure.txt", "family 19", "family 29", "column Tag1: the families of treasures"},
        {"Medal.txt", "| TREASURE 82", "| TREASURE 83",
         "Medal.txt:LINE, column Content: must be the first"},
        {"Medal.txt", "\n3 |", "\n0 |", "Medal.txt:LINE, column Medal"},
        {"Story.txt", "39+40", "39+99", "Story.txt:LINE, column Pass: the map has no room \"99\""},
        {"Buff.txt", "2 | NORMAL | 1", "2 | NORMAL", "Buff.txt:LINE, column 3: Count is missing"},
        {"Rewards.txt", "150", "151", "worth 928% of their price"},
        {"Festival.txt", "HEAD 7", "HEAD 99", "Festival.txt:LINE, column 1: the game has no item"},
    };
    for (const TableMistake& mistake : mistakes) {
        const std::string error = GetBakeError(mistake, "tables", BakeTables,
                                               {SourceFolder() / "content/grids/PassGrids.txt"});
        CHECK_MESSAGE(error.find(mistake.expectedError) != error.npos, error);
    }
}

TEST_CASE("error messages about a dialogue contain the file and line") {
    const TableMistake mistakes[] = {
        {"story1.txt", "Story CatMove", "Story CatMoove", "story1.txt:LINE: unknown command"},
        {"story1.txt", "-> D500_1_43_wake", "-> D500", "story1.txt:LINE: there is no node D500"},
        {"story1.txt", "node D500_1_43_0", "", "story1.txt:2: the file must start with"},
        {"merchant.txt", "$Merchant == 3", "$Merchant == 99", "no text for $Merchant == 3"},
        {"merchant.txt", "\nend", "\n", "has no \"end\""},
        {"chest.txt", "D502", "D599", "starts the node D502, which is missing"},
    };
    for (const TableMistake& mistake : mistakes) {
        const std::string error = GetBakeError(mistake, "dialogues", BakeDialogues, {});
        CHECK_MESSAGE(error.find(mistake.expectedError) != error.npos, error);
    }
}

TEST_CASE("an unknown name in an animation state machine is reported with its file and line") {
    const TableMistake mistakes[] = {
        {"", "pre .02 DashServer", "pre .02 DashServe", "unknown clip event DashServe"},
        {"", "VFX Burst", "VFX Bursst", "no effect Bursst"},
        {"", "Cast BombPoisons", "Cast Bombs", "no hazard Bombs"},
        {"", "casts BeamLaser", "casts BeamLazer", "no hazard BeamLazer"},
        {"", "from widePoint", "from farPoint", "with the name farPoint"},
        {"", "then Vertical", "then Chop", "no skill Chop"},
    };
    const std::string effects = SourceFolder() / "content/effects/effects.txt";
    const std::string text = GetFileContent(SourceFolder() / "content/looks/machines.txt");
    for (const TableMistake& mistake : mistakes) {
        const TestFolder folder;
        std::string changedText = text;
        const std::size_t at = changedText.find(mistake.oldText);
        REQUIRE(at != changedText.npos);
        folder.Write("machines.txt",
                     changedText.replace(at, std::strlen(mistake.oldText), mistake.newText));
        const auto line = 1 + std::count(text.begin(), text.begin() + std::ptrdiff_t(at), '\n');
        std::string error;
        try {
            CheckStateMachines({(folder.path / "machines.txt").string(), effects, ""});
        } catch (const ContentError& found) {
            error = found.what();
        }
        CHECK_MESSAGE(error.find("machines.txt:" + std::to_string(line)) != error.npos, error);
        CHECK_MESSAGE(error.find(mistake.expectedError) != error.npos, error);
    }
}
