#pragma once
#include <functional>
#include <optional>

#include "game/data/Dialogues.h"

// Takes a player through a talk: a line, or a line with a choice, until it has been read.
class DialogueRunner {
public:
    using Command = std::function<void(const std::vector<std::string>& words)>;
    DialogueRunner(const Dialogues& dialogues, Command command)
        : dialogues(dialogues), command(std::move(command)) {}

    void Start(const std::string& node);  // one that is missing has nothing to say
    void Next();                          // the line has been read; a choice stays
    void Choose(std::size_t option);
    void Stop();

    struct DialogueLine {
        std::string speaker, text;         // as players read it
        std::vector<std::string> options;  // they follow the text
    };
    const std::optional<DialogueLine>& CurrentLine() const { return shown; }

    std::map<std::string, double> numbers;  // variables, with their $
    std::map<std::string, std::string> texts;

private:
    void AdvanceToLine();
    bool AreConditionsMet(const DialogueStep& step) const;
    std::string TextOf(const DialogueStep& step) const;

    const Dialogues& dialogues;
    const Command command;
    const std::vector<DialogueStep>* steps = nullptr;
    std::size_t at = 0;
    std::vector<std::string> optionTargets;  // of the options
    std::optional<DialogueLine> shown;
};
