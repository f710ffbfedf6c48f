#include <doctest/doctest.h>

#include <set>

#include "engine/core/Logger.h"
#include "engine/core/ResourceFolder.h"
#include "game/data/DialogueRunner.h"
#include "game/data/NPCs.h"
#include "tests/TestFolder.h"

namespace {

// Plays a dialogue with every option and records the commands that it executes.
struct Talks {
    explicit Talks(double visit = 0) : visit(visit) {}

    void Try(const std::string& node, const std::string& counter) {
        runner.numbers["$" + counter] = visit;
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
            runner.Next();  // must not skip the options
            REQUIRE(runner.CurrentLine()->options.size() == options);
            runner.Choose(i);
            for (int lines = 0; runner.CurrentLine() && lines < 10; ++lines)
                runner.CurrentLine()->options.empty() ? runner.Next() : runner.Stop();
            CHECK(!runner.CurrentLine());
        }
    }

    const Dialogues dialogues{ResourceFolder() / "Dialogues"};
    std::set<std::string> done;
    DialogueRunner runner{dialogues, [this](const auto& words) { done.insert(words[1]); }};
    double visit;
};

}  // namespace

TEST_CASE("every NPC has a dialogue for each visit, and every dialogue ends") {
    for (const NPCData& person : AllNPCs()) {
        if (person.dialogInHostStory) continue;
        CAPTURE(person.id);
        Talks talks;
        for (int visit = 0; visit < person.dialogCount; ++visit) {
            talks.visit = visit;
            talks.Try("D" + std::to_string(person.id), person.visitCountKey);
        }
        CHECK(talks.done.contains("Shop") == (person.id == 501));
        CHECK(talks.done.contains("ChestOpen") == (person.id == 502));
        CHECK(talks.done.contains("GetTreasure") == (person.gift != 0));
    }
}

TEST_CASE("every dialogue can be reached") {
    Talks talks;
    std::vector<std::string> ways = {"D500_1_43_0", "D500_1_44_0", "D512_1_44_0"};
    for (const NPCData& person : AllNPCs())
        if (!person.dialogInHostStory) ways.push_back("D" + std::to_string(person.id));
    std::set<std::string> reached;
    while (!ways.empty()) {
        const std::string node = ways.back();
        ways.pop_back();
        if (node.empty() || !reached.insert(node).second) continue;
        CAPTURE(node);
        talks.Try(node, "");
        for (const DialogueStep& step : *talks.dialogues.Find(node)) {
            if (step.kind == DialogueStep::Pick) ways.push_back(step.next);
            if (step.kind == DialogueStep::Do && step.command[1] == "SetParagraph")
                ways.push_back(node.substr(0, node.rfind('_') + 1) + step.command[2]);
        }
    }
    for (const auto& [node, steps] : talks.dialogues.Nodes()) {
        CAPTURE(node);
        CHECK(reached.contains(node));
    }
}

TEST_CASE("visits to an NPC are counted, and its dialogues repeat after the last one") {
    const TestFolder folder;
    const Logger log;
    Storage storage(folder.path, log);
    const auto visit = [&](std::int32_t id) {
        return SetDialogLoopCount(storage, *FindNPCData(id));
    };
    for (int i = 0; i < 41; ++i) CHECK(visit(501) == i);
    CHECK(visit(506) == 1);  // the same merchant on the lake, with the same count
    for (int i = 0; i < 32; ++i) visit(510);
    CHECK(visit(510) == 2);
    CHECK(visit(502) == 0);
    CHECK(!storage.HasKey(""));
    for (int i = 3; i < 32; ++i) SetDialogLoopCount(storage, *FindNPCData(510), true);
    CHECK(visit(510) == 0);  // test mode repeats all dialogues, from the first one
}
