#pragma once
#include <filesystem>
#include <memory>
#include <string>
#include <vector>

#include "simulation/SimBattle.h"

class CommandArguments;

// Plays battles from a script of commands, without a screen and as fast as possible. The server and
// all clients run in this process. Before a battle, special commands choose its map, players, boss
// and first room. All others are the developers' commands that can be used in any battle.
class BattleScript {
public:
    explicit BattleScript(std::filesystem::path folder) : folder(std::move(folder)) {}

    // Returns the command's output. Throws an exception if the command fails.
    std::string RunCommand(const std::string& line);

    std::unique_ptr<SimBattle> battle;
    // The players of the next battle, by their number. If empty, two beginners play.
    std::map<int, SimOptions::SimPlayer> players;

private:
    struct ScriptCommand;
    static const ScriptCommand scriptCommands[];

    void PrepareBattle(CommandArguments& arguments);
    void PrepareSnowballBattle(CommandArguments& arguments);
    void SetSimOptions(SimOptions newOptions);
    void LoadPlayerAccount(CommandArguments& arguments);
    void LoadAccountCopiedByBoss(CommandArguments& arguments);
    void StartBattle(CommandArguments& arguments);
    SimOptions::SimPlayer ReadSimPlayer(const std::string& name) const;
    void RunBattleUntil(const std::function<bool()>& isDone);

    const std::filesystem::path folder;  // contains the script; accounts are searched here first
    std::optional<SimOptions> options;
};

std::string RunBattleScript(const std::vector<std::string>& arguments);
