#include "game/battle/enemies/SkillChoice.h"

#include <algorithm>

SkillChoice::SkillChoice(const Machine& machine)
    : machine(machine), intervals(machine.skills.size()) {
    if (machine.skills.empty()) return;
    const auto first = std::ranges::find(machine.skills, true, &Skill::isFirst);
    Take(first == machine.skills.end() ? 0 : static_cast<int>(first - machine.skills.begin()));
}

int SkillChoice::Find(std::string_view name) const {
    const auto found = std::ranges::find(machine.skills, name, &Skill::name);
    return found == machine.skills.end() ? rest : static_cast<int>(found - machine.skills.begin());
}

bool SkillChoice::Take(std::string_view name) {
    const int skill = Find(name);
    if (skill != rest) Take(skill);
    return skill != rest;
}

void SkillChoice::Next(int chance, const Test& isTargetInArea) {
    if (current == rest) {
        const int next = Choose(chance, isTargetInArea);
        if (next != rest) Take(next);
    } else if (const std::string& next = machine.skills[current].next; !next.empty()) {
        Take(Find(next));
    } else {
        current = rest;
    }
}

int SkillChoice::Choose(int chance, const Test& isTargetInArea) const {
    std::vector<int> all, ready;
    for (int i = 0; i < static_cast<int>(machine.skills.size()); ++i) {
        const Skill& skill = machine.skills[i];
        if (!skill.isChosen) continue;
        all.push_back(i);
        if (intervals[i] < 1 && (!skill.needsTarget || isTargetInArea(skill))) ready.push_back(i);
    }
    if (!ready.empty()) return ready[static_cast<std::size_t>(chance) % ready.size()];
    return all.empty() ? rest : all.front();
}

void SkillChoice::Take(int skill) {
    current = skill;
    for (int& interval : intervals) --interval;
    if (skill != rest) intervals[skill] = machine.skills[skill].maxInterval;
}
