#include <doctest/doctest.h>

#include <set>

#include "engine/core/Logger.h"
#include "engine/core/ResourceFolder.h"
#include "game/data/DialogueRunner.h"
#include "game/data/NPCs.h"
#include "tests/TestFolder.h"

namespace {

// Plays a dialogue with each option of its first choice, and records the commands that it executes.
struct DialogueChecker {
    explicit DialogueChecker(double visit = 0) : visitCount(visit) {}

    void PlayAllOptions(const std::string& node, const std::string& counter) {
        runner.dialogueNumberVariables["$" + counter] = visitCount;
        runner.Start(node);
        for (int lines = 0; runner.CurrentLine() && runner.CurrentLine()->options.empty();
             ++lines) {
            REQUIRE(lines < 10);
            CHECK(!runner.CurrentLine()->text.empty());
            runner.Next();
        }
        const std::size_t options = runner.CurrentLine() ? runner.CurrentLine()->options.size() : 0;
        for (std::size_t i = 0; i < options; ++i) {
            runner.Start(node);
            while (runner.CurrentLine()->options.empty()) runner.Next();
            runner.Next();  // must not skip a line at which the player has to choose
            REQUIRE(runner.CurrentLine()->options.size() == options);
            runner.ChooseDialogueOption(i);
            for (int lines = 0; runner.CurrentLine() && lines < 10; ++lines)
                runner.CurrentLine()->options.empty() ? runner.Next() : runner.Stop();
            CHECK(!runner.CurrentLine());
        }
    }

    const Dialogues dialogues{ResourceFolder() / "Dialogues"};
    std::set<std::string> commands;
    DialogueRunner runner{dialogues, [this](const auto& words) { commands.insert(words[1]); }};
    double visitCount;
};

}  // namespace

TEST_CASE("every NPC has a dialogue for each visit, and every dialogue ends") {
    for (const NPCData& person : GetAllNPCs()) {
        if (person.dialogInHostStory) continue;
        CAPTURE(person.id);
        DialogueChecker checker;
        for (int visit = 0; visit < person.dialogCount; ++visit) {
            checker.visitCount = visit;
            checker.PlayAllOptions("D" + std::to_string(person.id), person.nextDialogueStorageKey);
        }
        CHECK(checker.commands.contains("Shop") == (person.id == 501));
        CHECK(checker.commands.contains("ChestOpen") == (person.id == 502));
        CHECK(checker.commands.contains("GetTreasure") == (person.giftTreasureId != 0));
    }
}

TEST_CASE("every dialogue in the game's files can be reached by a player") {
    DialogueChecker checker;
    std::vector<std::string> nodesToPlay = {"D500_1_43_0", "D500_1_44_0", "D512_1_44_0"};
    for (const NPCData& person : GetAllNPCs())
        if (!person.dialogInHostStory) nodesToPlay.push_back("D" + std::to_string(person.id));
    std::set<std::string> reached;
    while (!nodesToPlay.empty()) {
        const std::string node = nodesToPlay.back();
        nodesToPlay.pop_back();
        if (node.empty() || !reached.insert(node).second) continue;
        CAPTURE(node);
        checker.PlayAllOptions(node, "");
        for (const DialogueStep& step : *checker.dialogues.FindDialogueNode(node)) {
            if (step.kind == DialogueStep::OfferChoice)
                nodesToPlay.push_back(step.nextDialogueNode);
            if (step.kind == DialogueStep::RunCommand && step.command[1] == "SetParagraph")
                nodesToPlay.push_back(node.substr(0, node.rfind('_') + 1) + step.command[2]);
        }
    }
    for (const auto& [node, steps] : checker.dialogues.Nodes()) {
        CAPTURE(node);
        CHECK(reached.contains(node));
    }
}

TEST_CASE("an NPC has a new dialogue for each visit, and starts again after the last one") {
    const TestFolder folder;
    const Logger log;
    Storage storage(folder.path, log);
    const auto visit = [&](std::int32_t id) {
        return SetDialogLoopCount(storage, *FindNPCData(id));
    };
    for (int i = 0; i < 41; ++i) CHECK(visit(501) == i);
    // NPC 506 is the same merchant as 501, but on the lake. Both share one count of visits.
    CHECK(visit(506) == 1);
    for (int i = 0; i < 32; ++i) visit(510);
    CHECK(visit(510) == 2);
    CHECK(visit(502) == 0);
    CHECK(!storage.HasKey(""));
    for (int i = 3; i < 32; ++i) SetDialogLoopCount(storage, *FindNPCData(510), true);
    CHECK(visit(510) == 0);  // test mode repeats all dialogues, from the first one
}

TEST_CASE("a player can have the name that stands for the player's name in dialogues") {
    DialogueChecker checker;
    checker.runner.dialogueTextVariables["$name"] = "{$name}";
    checker.runner.Start("D500_1_44_1");
    CHECK(checker.runner.CurrentLine()->text == "门在那边。去吧，{$name}，做个好梦。");
}
