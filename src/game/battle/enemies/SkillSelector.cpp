#include "game/battle/enemies/SkillSelector.h"

#include <algorithm>

SkillSelector::SkillSelector(const StateMachine& stateMachine)
    : stateMachine(stateMachine), skillCooldowns(stateMachine.skills.size()) {
    if (stateMachine.skills.empty()) return;
    const auto first = std::ranges::find(stateMachine.skills, true, &Skill::isOpeningSkill);
    SelectSkill(first == stateMachine.skills.end()
                    ? 0
                    : static_cast<int>(first - stateMachine.skills.begin()));
}

int SkillSelector::FindSkillIndex(std::string_view name) const {
    const auto found = std::ranges::find(stateMachine.skills, name, &Skill::name);
    return found == stateMachine.skills.end()
               ? restSkillIndex
               : static_cast<int>(found - stateMachine.skills.begin());
}

bool SkillSelector::SelectSkill(std::string_view name) {
    const int index = FindSkillIndex(name);
    if (index != restSkillIndex) SelectSkill(index);
    return index != restSkillIndex;
}

void SkillSelector::SelectNextSkill(int randomPercent, const SkillFilter& isTargetInArea) {
    if (currentIndex == restSkillIndex) {
        const int nextIndex = ChooseRandomSkill(randomPercent, isTargetInArea);
        if (nextIndex != restSkillIndex) SelectSkill(nextIndex);
    } else if (const std::string& nextName = stateMachine.skills[currentIndex].nextSkill;
               !nextName.empty()) {
        SelectSkill(FindSkillIndex(nextName));
    } else {
        currentIndex = restSkillIndex;
    }
}

int SkillSelector::ChooseRandomSkill(int randomPercent, const SkillFilter& isTargetInArea) const {
    std::vector<int> selectable, available;
    for (int i = 0; i < static_cast<int>(stateMachine.skills.size()); ++i) {
        const Skill& skill = stateMachine.skills[i];
        if (!skill.canBeSelectedDirectly) continue;
        selectable.push_back(i);
        if (skillCooldowns[i] < 1 && (!skill.needsTargetInArea || isTargetInArea(skill)))
            available.push_back(i);
    }
    if (!available.empty())
        return available[static_cast<std::size_t>(randomPercent) % available.size()];
    return selectable.empty() ? restSkillIndex : selectable.front();
}

void SkillSelector::SelectSkill(int index) {
    currentIndex = index;
    for (int& cooldown : skillCooldowns) --cooldown;
    if (index != restSkillIndex) skillCooldowns[index] = stateMachine.skills[index].maxInterval;
}
