#pragma once
#include <filesystem>
#include <map>

#include "engine/anim/StateMachine.h"

// The state machines and hazards of all actors, by name.
class StateMachines {
public:
    explicit StateMachines(const std::filesystem::path& file);  // throws ContentError

    const StateMachine& Get(const std::string& name) const;  // throws ContentError
    const std::map<std::string, StateMachine>& All() const { return machines; }
    const Hazard& GetHazard(const std::string& name) const;  // throws ContentError
    const std::map<std::string, Hazard>& Hazards() const { return hazards; }

private:
    std::map<std::string, StateMachine> machines;
    std::map<std::string, Hazard> hazards;
};
