#pragma once
#include <string>
#include <vector>

// Lets bots play many battles with the current tables, and summarises the results.
std::string InspectGameBalance(const std::vector<std::string>& arguments);

// Lets bots play many ranked duels, and summarises the results. In each duel, a bot fights against
// a boss that represents another player. Both have the same equipment.
std::string InspectDuelBalance(const std::vector<std::string>& arguments, bool asJson);
