#pragma once
#include <functional>
#include <optional>

#include "game/data/Dialogues.h"

// Leads a player through a dialogue, one line at a time. A line can have options to choose from.
class DialogueRunner {
public:
    using CommandHandler = std::function<void(const std::vector<std::string>& words)>;
    DialogueRunner(const Dialogues& dialogues, CommandHandler handleDialogueCommand)
        : dialogues(dialogues), handleDialogueCommand(std::move(handleDialogueCommand)) {}

    void Start(const std::string& node);  // ends at once if there is no such dialogue node
    void Next();  // shows the next line, unless the player has to choose an option
    void ChooseDialogueOption(std::size_t option);
    void Stop();

    struct DialogueLine {
        std::string speaker, text;         // variables in the text are already replaced
        std::vector<std::string> options;  // the player's possible answers; empty without a choice
    };
    const std::optional<DialogueLine>& CurrentLine() const { return currentLine; }

    std::map<std::string, double> dialogueNumberVariables;  // by name, such as "$Merchant"
    std::map<std::string, std::string> dialogueTextVariables;

private:
    void AdvanceToNextLine();
    bool AreConditionsMet(const DialogueStep& step) const;
    std::string GetDisplayText(const DialogueStep& step) const;

    const Dialogues& dialogues;
    const CommandHandler handleDialogueCommand;
    const std::vector<DialogueStep>* steps = nullptr;
    std::size_t dialogueStepIndex = 0;
    // The node to which each option leads; "" ends the dialogue.
    std::vector<std::string> optionTargetNodes;
    std::optional<DialogueLine> currentLine;
};
