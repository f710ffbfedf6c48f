#include "game/data/DialogueRunner.h"

#include <algorithm>

void DialogueRunner::Start(const std::string& node) {
    Stop();
    steps = dialogues.FindDialogueNode(node);
    AdvanceToNextLine();
}

void DialogueRunner::Stop() {
    steps = nullptr;
    dialogueStepIndex = 0;
    optionTargetNodes.clear();
    currentLine.reset();
}

void DialogueRunner::Next() {
    if (optionTargetNodes.empty()) AdvanceToNextLine();
}

void DialogueRunner::ChooseDialogueOption(std::size_t option) {
    if (option >= optionTargetNodes.size()) return;
    const std::string node = optionTargetNodes[option];
    node.empty() ? Stop() : Start(node);
}

bool DialogueRunner::AreConditionsMet(const DialogueStep& step) const {
    return std::ranges::all_of(step.conditions, [this](const DialogueCondition& condition) {
        const auto variable = dialogueNumberVariables.find(condition.variable);
        return condition.IsMet(variable == dialogueNumberVariables.end() ? 0 : variable->second);
    });
}

std::string DialogueRunner::GetDisplayText(const DialogueStep& step) const {
    std::string text = step.text;
    for (const auto& [name, value] : dialogueTextVariables) {
        const std::string placeholder = "{" + name + "}";
        // Continue after the inserted value: it can contain the placeholder, too, because players
        // choose their own names.
        for (std::size_t position = 0; (position = text.find(placeholder, position)) != text.npos;
             position += value.size())
            text.replace(position, placeholder.size(), value);
    }
    return ExpandMarkup(std::move(text));
}

// Continues until there is a line to show, and executes the commands before it.
void DialogueRunner::AdvanceToNextLine() {
    currentLine.reset();
    while (steps && dialogueStepIndex < steps->size()) {
        const DialogueStep& step = (*steps)[dialogueStepIndex];
        if (!AreConditionsMet(step)) {
            ++dialogueStepIndex;
            continue;
        }
        if (currentLine && step.kind != DialogueStep::OfferChoice) return;
        ++dialogueStepIndex;
        if (step.kind == DialogueStep::RunCommand) {
            handleDialogueCommand(step.command);
        } else if (step.kind == DialogueStep::SpeakLine) {
            currentLine = {step.speaker, GetDisplayText(step), {}};
        } else {
            if (!currentLine) currentLine.emplace();
            currentLine->options.push_back(GetDisplayText(step));
            optionTargetNodes.push_back(step.nextDialogueNode);
        }
    }
    if (!currentLine) Stop();
}
