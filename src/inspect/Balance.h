#pragma once
#include <string>
#include <vector>

// Lets bots play many battles with the current tables, and summarises the results.
std::string InspectBalance(const std::vector<std::string>& arguments);

// Does the same with ranked duels, in which both players have the same equipment: a bot plays
// against the recorded boss of the other player.
std::string InspectDuels(const std::vector<std::string>& arguments, bool asJson);
