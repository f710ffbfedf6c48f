#include "forge/tables/CheckDialogues.h"

#include <algorithm>
#include <set>

#include "game/data/NPCs.h"

namespace {

// A command that can follow the keyword `do` in a dialogue: a target, an action and arguments.
struct DialogueCommand {
    std::string_view commandTarget;  // an NPC's id, or a part of the game such as "Story"
    std::string_view commandAction;
    std::size_t argumentCount = 0;
};
constexpr DialogueCommand commands[] = {{"Dialogue", "Name"},    {"Story", "SetParagraph", 1},
                                        {"Story", "ReviveCat"},  {"Story", "CatMove"},
                                        {"Story", "JumpNPC"},    {"Story", "Enemy"},
                                        {"Story", "Alert", 4},   {"501", "Shop"},
                                        {"502", "ChestOpen"},    {"504", "PlayCorgi"},
                                        {"505", "PlayCatCloud"}, {"512", "ShowText"}};

bool IsKnownDialogueCommand(const std::vector<std::string>& words) {
    if (words.size() < 2) return false;
    if (words[0] == "SFXShort") return words.size() == 2;
    if (words[1] == "GetTreasure")  // each NPC can only give one treasure, its own
        return words.size() == 3 && std::ranges::any_of(GetAllNPCs(), [&](const NPCData& npc) {
                   return words[0] == std::to_string(npc.id) &&
                          words[2] == std::to_string(npc.giftTreasureId);
               });
    return std::ranges::any_of(commands, [&](const DialogueCommand& command) {
        return command.commandTarget == words[0] && command.commandAction == words[1] &&
               command.argumentCount == words.size() - 2;
    });
}

// Some NPCs have a dialogue of their own for a certain part of a story. These are the nodes where
// such dialogues begin. The name of a node consists of the NPC, the story, the room and the
// paragraph.
constexpr struct {
    std::int32_t npcId;
    const char* firstDialogueNode;
} storyNodes[] = {{500, "D500_1_43_0"}, {500, "D500_1_44_0"}, {512, "D512_1_44_0"}};

// For each map, the command with which the NPC of the event room gives the player a treasure. Some
// dialogue must contain this command, or players could never get the treasure.
constexpr const char* requiredGifts[] = {"503 GetTreasure 119", "511 GetTreasure 120",
                                         "510 GetTreasure 118", "505 GetTreasure 115",
                                         "509 GetTreasure 117"};

constexpr std::size_t maxLineLength = 48, maxPickLength = 10;

std::size_t CountCharacters(const std::string& text) {
    return std::ranges::count_if(text, [](char c) { return (c & 0xc0) != 0x80; });
}

void ReplaceAll(std::string& text, const std::string& part, const std::string& replacement) {
    for (std::size_t at; (at = text.find(part)) != text.npos;)
        text.replace(at, part.size(), replacement);
}

std::string JoinWords(const std::vector<std::string>& words) {
    std::string text;
    for (const std::string& word : words) text += (text.empty() ? "" : " ") + word;
    return text;
}

class DialogueCheck {
public:
    explicit DialogueCheck(const Dialogues& dialogues) : dialogues(dialogues) {
        for (const auto& [name, steps] : dialogues.Nodes())
            for (const DialogueStep& step : steps) CheckDialogueStep(step);
        for (const NPCData& npc : GetAllNPCs())
            if (!npc.dialogInHostStory) CheckDialogueStart("D" + std::to_string(npc.id), npc);
        for (const auto& chapter : storyNodes)
            CheckDialogueStart(chapter.firstDialogueNode, *FindNPCData(chapter.npcId));
        for (const char* gift : requiredGifts)
            if (!commandsInDialogues.contains(gift))
                faults.push_back(std::string("no dialogue contains the command ") + gift);
    }

    std::vector<std::string> faults;

private:
    void CheckDialogueStep(const DialogueStep& step) {
        const auto expect = [&](bool holds, const std::string& fault) {
            if (!holds) faults.push_back(step.sourceLocation + ": " + fault);
        };
        if (step.kind == DialogueStep::RunCommand) {
            const std::string command = JoinWords(step.command);
            expect(IsKnownDialogueCommand(step.command), "unknown command \"" + command + "\"");
            commandsInDialogues.insert(command);
            return;
        }
        expect(step.nextDialogueNode.empty() || dialogues.FindDialogueNode(step.nextDialogueNode),
               "there is no node " + step.nextDialogueNode);

        std::string visibleText = ExpandMarkup(step.text);
        ReplaceAll(visibleText, "（点击气泡对话）", "");
        ReplaceAll(visibleText, "{$name}", "七个字的名字");
        for (std::size_t start; (start = visibleText.find('<')) != visibleText.npos;) {
            const std::size_t end = std::min(visibleText.find('>', start), visibleText.size() - 1);
            const std::string tag = visibleText.substr(start, end - start + 1);
            const bool isKnown = tag == "</color>" || tag == "</size>" ||
                                 tag.starts_with("<color=#") || tag.starts_with("<size=");
            expect(isKnown, "unknown tag " + tag);
            visibleText.erase(start, tag.size());
        }
        const std::size_t maxLength =
            step.kind == DialogueStep::OfferChoice ? maxPickLength : maxLineLength;
        expect(CountCharacters(visibleText) <= maxLength,
               "the text is longer than " + std::to_string(maxLength) + " characters");
    }

    // Checks that the first node of an NPC exists. If visits to the NPC are counted, the node must
    // contain a text for each of them.
    void CheckDialogueStart(const std::string& firstDialogueNode, const NPCData& npc) {
        const std::vector<DialogueStep>* steps = dialogues.FindDialogueNode(firstDialogueNode);
        if (!steps) {
            faults.push_back("the game starts the node " + firstDialogueNode +
                             ", which is missing");
            return;
        }
        const std::string counter = std::string("$") + npc.nextDialogueStorageKey;
        for (int visit = 0; *npc.nextDialogueStorageKey && visit < npc.dialogCount; ++visit) {
            const auto holds = [&](const DialogueCondition& condition) {
                return condition.variable == counter && condition.IsMet(visit);
            };
            if (std::ranges::none_of(*steps, [&](const DialogueStep& step) {
                    return step.kind == DialogueStep::SpeakLine &&
                           std::ranges::all_of(step.conditions, holds);
                }))
                faults.push_back(firstDialogueNode + " has no text for " + counter +
                                 " == " + std::to_string(visit));
        }
    }

    const Dialogues& dialogues;
    std::set<std::string> commandsInDialogues;
};

}  // namespace

std::vector<std::string> CheckDialogues(const Dialogues& dialogues) {
    return DialogueCheck(dialogues).faults;
}
