#pragma once
#include <cstdint>
#include <filesystem>
#include <map>
#include <string>
#include <vector>

// All dialogues with NPCs, which can also be animals or things, read from text files. A dialogue
// starts at a node and runs its steps in order. Steps whose conditions are not met are skipped;
// consecutive `pick` steps are the options of one choice.
//
//     node D501
//     if $Merchant == 0
//       say 商人: 初次见面！
//       say A line without a name tells what happens.
//     end
//     pick "看看货" -> D501_shop
//     pick "下次吧" if $Merchant > 0
//     node D501_shop
//     do 501 Shop

struct DialogueCondition {
    std::string variable;
    std::string comparisonOperator;  // ==, !=, <, <=, > or >=
    std::int32_t number = 0;
    bool IsMet(double value) const;
};

struct DialogueStep {
    enum Kind { SpeakLine, OfferChoice, RunCommand } kind{};
    std::vector<DialogueCondition> conditions;  // the step is skipped unless all of them are met
    std::string speaker, text;                  // the player's name replaces {$name} in the text
    std::string nextDialogueNode;  // node to which a `pick` leads; "" ends the dialogue
    // The words of a `do` step: an NPC's ID or a part of the game such as Story, then an action and
    // its arguments. If the first word is SFXShort, the second one is a sound to play.
    std::vector<std::string> command;
    std::string sourceLocation;  // file and line, for error messages
};

// Replaces the tags of dialogue files, such as <orange> or <先知>, with the markup that labels
// understand.
std::string ExpandMarkup(std::string text);

class Dialogues {
public:
    // Reads all .txt files of a folder. Throws ContentError at the first mistake.
    explicit Dialogues(const std::filesystem::path& folder);

    const std::vector<DialogueStep>* FindDialogueNode(const std::string& node) const;
    const std::map<std::string, std::vector<DialogueStep>>& Nodes() const { return dialogueNodes; }

private:
    void ParseDialogueFile(const std::filesystem::path& file);

    std::map<std::string, std::vector<DialogueStep>> dialogueNodes;
};
