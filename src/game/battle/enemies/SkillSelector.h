#pragma once
#include <functional>
#include <string_view>
#include <vector>

#include "engine/anim/StateMachine.h"

// Chooses an enemy's next attack on the server. The enemy rests after each attack, unless the
// attack is always followed by another one (Skill::nextSkill). If possible, some other attacks are
// used before the same one is used again (Skill::maxInterval).
class SkillSelector {
public:
    explicit SkillSelector(const StateMachine& stateMachine);

    static constexpr int restSkillIndex = -1;  // stands for a rest between two attacks
    // The chosen skill, as an index in the state machine's list of skills. During a rest, it is
    // `restSkillIndex`.
    int currentIndex = restSkillIndex;

    using SkillFilter = std::function<bool(const Skill&)>;
    // Chooses what follows the current skill or rest. `randomPercent` is a random number from 1 to
    // 100.
    void SelectNextSkill(int randomPercent, const SkillFilter& isTargetInArea);

    // Makes this skill the next one. Returns false if there is no skill of that name.
    bool SelectSkill(std::string_view name);

private:
    int FindSkillIndex(std::string_view name) const;
    int ChooseRandomSkill(int randomPercent, const SkillFilter& isTargetInArea) const;
    void SelectSkill(int index);

    const StateMachine& stateMachine;
    // For each skill: how many times the enemy should choose another skill before this one again.
    std::vector<int> skillCooldowns;
};
