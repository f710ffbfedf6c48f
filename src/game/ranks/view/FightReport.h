#pragma once
#include <functional>
#include <string>

class Component;

// What a player sees when the game server has not taken the result of a fight: why, and the way
// home.
void LeaveFight(Component& reporter, const std::string& why, const char* button);

// Nobody has answered: they report again, or leave. What was kept is sent whenever the game server
// can be reached again.
void OfferRetry(Component& reporter, std::function<void()> report);
