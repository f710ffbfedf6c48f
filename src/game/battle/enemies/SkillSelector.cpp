#include "game/battle/enemies/SkillSelector.h"

#include <algorithm>

SkillSelector::SkillSelector(const StateMachine& machine)
    : machine(machine), cooldowns(machine.skills.size()) {
    if (machine.skills.empty()) return;
    const auto first = std::ranges::find(machine.skills, true, &Skill::isFirst);
    Select(first == machine.skills.end() ? 0 : static_cast<int>(first - machine.skills.begin()));
}

int SkillSelector::Find(std::string_view name) const {
    const auto found = std::ranges::find(machine.skills, name, &Skill::name);
    return found == machine.skills.end() ? rest : static_cast<int>(found - machine.skills.begin());
}

bool SkillSelector::Select(std::string_view name) {
    const int skill = Find(name);
    if (skill != rest) Select(skill);
    return skill != rest;
}

void SkillSelector::Next(int chance, const Test& isTargetInArea) {
    if (current == rest) {
        const int next = Choose(chance, isTargetInArea);
        if (next != rest) Select(next);
    } else if (const std::string& next = machine.skills[current].next; !next.empty()) {
        Select(Find(next));
    } else {
        current = rest;
    }
}

int SkillSelector::Choose(int chance, const Test& isTargetInArea) const {
    std::vector<int> all, ready;
    for (int i = 0; i < static_cast<int>(machine.skills.size()); ++i) {
        const Skill& skill = machine.skills[i];
        if (!skill.isSelectable) continue;
        all.push_back(i);
        if (cooldowns[i] < 1 && (!skill.needsTarget || isTargetInArea(skill))) ready.push_back(i);
    }
    if (!ready.empty()) return ready[static_cast<std::size_t>(chance) % ready.size()];
    return all.empty() ? rest : all.front();
}

void SkillSelector::Select(int skill) {
    current = skill;
    for (int& interval : cooldowns) --interval;
    if (skill != rest) cooldowns[skill] = machine.skills[skill].maxInterval;
}
