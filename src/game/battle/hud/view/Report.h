#pragma once
#include <string>

class App;
enum class ReportReason;

// Reports the companion to the game server, with their chat messages from this battle.
void SendReport(App& app, ReportReason reason);
// Stores a chat message of the companion, in case the player reports the companion later.
void AddDialogue(App& app, std::string content);
