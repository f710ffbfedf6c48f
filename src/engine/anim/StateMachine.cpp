#include "engine/anim/StateMachine.h"

#include <cmath>

#include "engine/anim/StateMachines.h"
#include "engine/core/Archive.h"

bool TransitionCondition::IsConditionMet(float parameterValue) const {
    if (comparisonOperator == '>') return parameterValue > value;
    if (comparisonOperator == '<') return parameterValue < value;
    const bool isEqual = std::abs(parameterValue - value) < 1e-4f;
    return isEqual == (comparisonOperator == '=');
}

template <class Named>
static int FindIndex(const std::vector<Named>& items, std::string_view name) {
    for (std::size_t i = 0; i < items.size(); ++i)
        if (items[i].name == name) return int(i);
    return -1;
}

int StateMachine::FindParameterIndex(std::string_view name) const {
    return FindIndex(parameters, name);
}
int StateMachine::FindStateIndex(std::string_view name) const { return FindIndex(states, name); }

const StateMachine& StateMachines::Get(const std::string& name) const {
    auto found = machines.find(name);
    if (found == machines.end()) throw ContentError("there is no state machine " + name);
    return found->second;
}

const Hazard& StateMachines::GetHazard(const std::string& name) const {
    auto found = hazards.find(name);
    if (found == hazards.end()) throw ContentError("there is no hazard " + name);
    return found->second;
}
