#pragma once
#include <functional>
#include <string_view>
#include <vector>

#include "engine/anim/StateMachine.h"

// Chooses an enemy's next attack on the server. Attacks and rests alternate, and an attack that was
// used is not available for the next choices.
class SkillSelector {
public:
    explicit SkillSelector(const StateMachine& machine);

    static constexpr int rest = -1;
    int current = rest;  // index in the machine's skills, or `rest`

    // Called when the current skill or rest is over: chooses the next one. `chance` is a random
    // number from 1 to 100.
    using Test = std::function<bool(const Skill&)>;
    void Next(int chance, const Test& isTargetInArea);

    // Makes this skill the next one. Returns false if there is no skill of that name.
    bool Select(std::string_view name);

private:
    int Find(std::string_view name) const;
    int Choose(int chance, const Test& isTargetInArea) const;
    void Select(int skill);

    const StateMachine& machine;
    std::vector<int> cooldowns;  // for each skill: for how many choices it is still unavailable
};
