#pragma once
#include <cstdint>
#include <filesystem>
#include <map>
#include <string>
#include <vector>

// What everyone in the dream has to say. A talk starts at a node and goes through its steps,
// leaving out those whose conditions fail; picks in a row are one choice.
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
    std::string variable;    // with its $
    std::string comparison;  // ==, !=, <, <=, > or >=
    std::int32_t number = 0;
    bool IsMet(double value) const;
};

struct DialogueStep {
    enum Kind { Say, Pick, Do } kind{};
    std::vector<DialogueCondition> conditions;  // all must hold
    std::string speaker, text;                  // {$name} stands for a variable
    std::string next;                           // the node of a pick; empty: the talk ends
    std::vector<std::string> command;  // the object that does it, except for sounds, what, and how
    std::string location;              // file and line, for messages
};

// Words as players read them: what scripts write as <orange> or <先知>, in the game's markup.
std::string ExpandMarkup(std::string text);

class Dialogues {
public:
    // Reads all files of a folder. Throws ContentError, naming file and line.
    explicit Dialogues(const std::filesystem::path& folder);

    const std::vector<DialogueStep>* Find(const std::string& node) const;
    const std::map<std::string, std::vector<DialogueStep>>& Nodes() const { return nodes; }

private:
    void Read(const std::filesystem::path& file);

    std::map<std::string, std::vector<DialogueStep>> nodes;
};
