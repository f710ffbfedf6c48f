#include "game/battle/enemies/SkillSelector.h"

#include <algorithm>

SkillSelector::SkillSelector(const StateMachine& machine)
    : machine(machine), cooldowns(machine.skills.size()) {
    if (machine.skills.empty()) return;
    const auto first = std::ranges::find(machine.skills, true, &Skill::startsFight);
    SelectSkill(first == machine.skills.end() ? 0
                                              : static_cast<int>(first - machine.skills.begin()));
}

int SkillSelector::FindSkillIndex(std::string_view name) const {
    const auto found = std::ranges::find(machine.skills, name, &Skill::name);
    return found == machine.skills.end() ? restIndex
                                         : static_cast<int>(found - machine.skills.begin());
}

bool SkillSelector::SelectSkill(std::string_view name) {
    const int index = FindSkillIndex(name);
    if (index != restIndex) SelectSkill(index);
    return index != restIndex;
}

void SkillSelector::SelectNextSkill(int randomPercent, const SkillFilter& isTargetInArea) {
    if (currentIndex == restIndex) {
        const int nextIndex = ChooseRandomSkill(randomPercent, isTargetInArea);
        if (nextIndex != restIndex) SelectSkill(nextIndex);
    } else if (const std::string& nextName = machine.skills[currentIndex].nextSkill;
               !nextName.empty()) {
        SelectSkill(FindSkillIndex(nextName));
    } else {
        currentIndex = restIndex;
    }
}

int SkillSelector::ChooseRandomSkill(int randomPercent, const SkillFilter& isTargetInArea) const {
    std::vector<int> selectable, available;
    for (int i = 0; i < static_cast<int>(machine.skills.size()); ++i) {
        const Skill& skill = machine.skills[i];
        if (!skill.isSelectable) continue;
        selectable.push_back(i);
        if (cooldowns[i] < 1 && (!skill.needsTargetInArea || isTargetInArea(skill)))
            available.push_back(i);
    }
    if (!available.empty())
        return available[static_cast<std::size_t>(randomPercent) % available.size()];
    return selectable.empty() ? restIndex : selectable.front();
}

void SkillSelector::SelectSkill(int index) {
    currentIndex = index;
    for (int& cooldown : cooldowns) --cooldown;
    if (index != restIndex) cooldowns[index] = machine.skills[index].maxInterval;
}
