#include "forge/tables/CheckDialogues.h"

#include <algorithm>
#include <set>

#include "game/data/NPCs.h"

namespace {

// A command for the keyword `do` in dialogues, with the number of words that follow it.
struct Command {
    std::string_view who, what;
    std::size_t arguments = 0;
};
constexpr Command commands[] = {{"Dialogue", "Name"},    {"Story", "SetParagraph", 1},
                                {"Story", "ReviveCat"},  {"Story", "CatMove"},
                                {"Story", "JumpNPC"},    {"Story", "Enemy"},
                                {"Story", "Alert", 4},   {"501", "Shop"},
                                {"502", "ChestOpen"},    {"504", "PlayCorgi"},
                                {"505", "PlayCatCloud"}, {"512", "ShowText"}};

bool IsKnown(const std::vector<std::string>& words) {
    if (words.size() < 2) return false;
    if (words[0] == "SFXShort") return words.size() == 2;
    if (words[1] == "GetTreasure")  // an NPC can only give its own treasure
        return words.size() == 3 && std::ranges::any_of(AllNPCs(), [&](const NPCData& person) {
                   return words[0] == std::to_string(person.id) &&
                          words[2] == std::to_string(person.gift);
               });
    return std::ranges::any_of(commands, [&](const Command& command) {
        return command.who == words[0] && command.what == words[1] &&
               command.arguments == words.size() - 2;
    });
}

// The first dialogue nodes of NPCs that speak about the current chapter of a story. These nodes are
// named after the NPC, the story, the room and the paragraph.
constexpr struct {
    std::int32_t person;
    const char* node;
} chapters[] = {{500, "D500_1_43_0"}, {500, "D500_1_44_0"}, {512, "D512_1_44_0"}};

// The treasure that can be received first on each map. Some dialogue must contain each of these
// commands.
constexpr const char* gifts[] = {"503 GetTreasure 119", "511 GetTreasure 120",
                                 "510 GetTreasure 118", "505 GetTreasure 115",
                                 "509 GetTreasure 117"};

constexpr std::size_t lettersOfLines = 48, lettersOfPicks = 10;

std::size_t Letters(const std::string& text) {
    return std::ranges::count_if(text, [](char c) { return (c & 0xc0) != 0x80; });
}

void Replace(std::string& text, const std::string& part, const std::string& by) {
    for (std::size_t at; (at = text.find(part)) != text.npos;) text.replace(at, part.size(), by);
}

std::string Joined(const std::vector<std::string>& words) {
    std::string text;
    for (const std::string& word : words) text += (text.empty() ? "" : " ") + word;
    return text;
}

class Check {
public:
    explicit Check(const Dialogues& dialogues) : dialogues(dialogues) {
        for (const auto& [name, steps] : dialogues.Nodes())
            for (const DialogueStep& step : steps) CheckStep(step);
        for (const NPCData& person : AllNPCs())
            if (!person.dialogInHostStory) CheckStart("D" + std::to_string(person.id), person);
        for (const auto& chapter : chapters) CheckStart(chapter.node, *FindNPCData(chapter.person));
        for (const char* gift : gifts)
            if (!done.contains(gift))
                faults.push_back(std::string("no dialogue contains the command ") + gift);
    }

    std::vector<std::string> faults;

private:
    void CheckStep(const DialogueStep& step) {
        const auto want = [&](bool holds, const std::string& fault) {
            if (!holds) faults.push_back(step.location + ": " + fault);
        };
        if (step.kind == DialogueStep::Do) {
            const std::string command = Joined(step.command);
            want(IsKnown(step.command), "unknown command \"" + command + "\"");
            done.insert(command);
            return;
        }
        want(step.next.empty() || dialogues.Find(step.next), "there is no node " + step.next);

        std::string seen = ExpandMarkup(step.text);
        Replace(seen, "（点击气泡对话）", "");
        Replace(seen, "{$name}", "七个字的名字");
        for (std::size_t start; (start = seen.find('<')) != seen.npos;) {
            const std::size_t end = std::min(seen.find('>', start), seen.size() - 1);
            const std::string tag = seen.substr(start, end - start + 1);
            const bool isKnown = tag == "</color>" || tag == "</size>" ||
                                 tag.starts_with("<color=#") || tag.starts_with("<size=");
            want(isKnown, "unknown tag " + tag);
            seen.erase(start, tag.size());
        }
        const std::size_t room = step.kind == DialogueStep::Pick ? lettersOfPicks : lettersOfLines;
        want(Letters(seen) <= room,
             "the text is longer than " + std::to_string(room) + " characters");
    }

    // Checks that the first node of an NPC exists. If visits to the NPC are counted, the node must
    // contain a text for each of them.
    void CheckStart(const std::string& node, const NPCData& person) {
        const std::vector<DialogueStep>* steps = dialogues.Find(node);
        if (!steps) {
            faults.push_back("the game starts the node " + node + ", which is missing");
            return;
        }
        const std::string counter = std::string("$") + person.visitCountKey;
        for (int visit = 0; *person.visitCountKey && visit < person.dialogCount; ++visit) {
            const auto holds = [&](const DialogueCondition& condition) {
                return condition.variable == counter && condition.IsMet(visit);
            };
            if (std::ranges::none_of(*steps, [&](const DialogueStep& step) {
                    return step.kind == DialogueStep::Say &&
                           std::ranges::all_of(step.conditions, holds);
                }))
                faults.push_back(node + " has no text for " + counter +
                                 " == " + std::to_string(visit));
        }
    }

    const Dialogues& dialogues;
    std::set<std::string> done;
};

}  // namespace

std::vector<std::string> CheckDialogues(const Dialogues& dialogues) {
    return Check(dialogues).faults;
}
