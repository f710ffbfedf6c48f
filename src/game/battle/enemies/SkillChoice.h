#pragma once
#include <functional>
#include <string_view>
#include <vector>

#include "engine/anim/Machine.h"

// Which attack of an enemy comes next: attacks and rests take turns, and what was used sits out a
// while. On the server.
class SkillSelector {
public:
    explicit SkillSelector(const StateMachine& machine);

    static constexpr int rest = -1;
    int current = rest;  // in the machine's skills

    // The current one is over. `chance` is a number from 1 to 100.
    using Test = std::function<bool(const Skill&)>;
    void Next(int chance, const Test& isTargetInArea);

    // Whatever would come, this is next. False when there is none of that name.
    bool Select(std::string_view name);

private:
    int Find(std::string_view name) const;
    int Choose(int chance, const Test& isTargetInArea) const;
    void Select(int skill);

    const StateMachine& machine;
    std::vector<int> cooldowns;  // choices that each still sits out
};
