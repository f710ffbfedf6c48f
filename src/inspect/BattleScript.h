#pragma once
#include <filesystem>
#include <memory>
#include <string>
#include <vector>

#include "simulation/SimBattle.h"

class CommandArguments;

// Plays battles by commands, without a screen and as fast as it can: a server and a client for each
// player. Words of its own say who plays and where; all others are those of every running battle.
class BattleScript {
public:
    explicit BattleScript(std::filesystem::path folder) : folder(std::move(folder)) {}

    std::string RunCommand(
        const std::string& line);  // what it prints; throws when it cannot be done

    std::unique_ptr<SimBattle> battle;
    std::map<int, SimOptions::SimPlayer>
        guests;  // of the next one; without any, two newcomers play

private:
    struct Word;
    static const Word words[];

    void Prepare(CommandArguments& order);
    void PrepareSnowballs(CommandArguments& order);
    void Begin(SimOptions next);
    void SetPlayer(CommandArguments& order);
    void SetBoss(CommandArguments& order);
    void Start(CommandArguments& order);
    SimOptions::SimPlayer ReadGuest(const std::string& name) const;
    void Wait(const std::function<bool()>& isDone);

    const std::filesystem::path folder;  // where the accounts lie
    std::optional<SimOptions> setup;     // of the battle that comes next
};

std::string InspectBattle(const std::vector<std::string>& arguments);
