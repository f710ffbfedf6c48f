#include "game/data/DialogueRunner.h"

#include <algorithm>

void DialogueRunner::Start(const std::string& node) {
    Stop();
    steps = dialogues.Find(node);
    AdvanceToLine();
}

void DialogueRunner::Stop() {
    steps = nullptr;
    at = 0;
    optionTargets.clear();
    shown.reset();
}

void DialogueRunner::Next() {
    if (optionTargets.empty()) AdvanceToLine();
}

void DialogueRunner::Choose(std::size_t option) {
    if (option >= optionTargets.size()) return;
    const std::string node = optionTargets[option];
    node.empty() ? Stop() : Start(node);
}

bool DialogueRunner::AreConditionsMet(const DialogueStep& step) const {
    return std::ranges::all_of(step.conditions, [this](const DialogueCondition& condition) {
        const auto number = numbers.find(condition.variable);
        return condition.IsMet(number == numbers.end() ? 0 : number->second);
    });
}

std::string DialogueRunner::TextOf(const DialogueStep& step) const {
    std::string text = step.text;
    for (const auto& [name, value] : texts) {
        const std::string place = "{" + name + "}";
        for (std::size_t found; (found = text.find(place)) != text.npos;)
            text.replace(found, place.size(), value);
    }
    return ExpandMarkup(std::move(text));
}

// Continues until there is a line to show. Commands before it are executed; they can start another
// dialogue or end this one.
void DialogueRunner::AdvanceToLine() {
    shown.reset();
    while (steps && at < steps->size()) {
        const DialogueStep& step = (*steps)[at];
        if (!AreConditionsMet(step)) {
            ++at;
            continue;
        }
        if (shown && step.kind != DialogueStep::Pick) return;
        ++at;
        if (step.kind == DialogueStep::Do) {
            command(step.command);
        } else if (step.kind == DialogueStep::Say) {
            shown = {step.speaker, TextOf(step), {}};
        } else {
            if (!shown) shown.emplace();
            shown->options.push_back(TextOf(step));
            optionTargets.push_back(step.next);
        }
    }
    if (!shown) Stop();
}
