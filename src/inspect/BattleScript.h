#pragma once
#include <filesystem>
#include <memory>
#include <string>
#include <vector>

#include "battles/Battle.h"

class Order;

// Plays battles by commands, without a screen and as fast as it can: a server and a client for each
// player. Words of its own say who plays and where; all others are those of every running battle.
class BattleScript {
public:
    explicit BattleScript(std::filesystem::path folder) : folder(std::move(folder)) {}

    std::string Do(const std::string& line);  // what it prints; throws when it cannot be done

    std::unique_ptr<Battle> battle;
    std::map<int, Setup::Guest> guests;  // of the next one; without any, two newcomers play

private:
    struct Word;
    static const Word words[];

    void Prepare(Order& order);
    void PrepareSnowballs(Order& order);
    void Begin(Setup next);
    void Seat(Order& order);
    void SeatBoss(Order& order);
    void Start(Order& order);
    Setup::Guest ReadGuest(const std::string& name) const;
    void Wait(const std::function<bool()>& isDone);

    const std::filesystem::path folder;  // where the accounts lie
    std::optional<Setup> setup;          // of the battle that comes next
};

std::string InspectBattle(const std::vector<std::string>& arguments);
