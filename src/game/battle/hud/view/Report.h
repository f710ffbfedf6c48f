#pragma once
#include <string>

class App;

enum class ReportReason { Harassment, Idling };

// Reports the companion to the game server, with their chat messages from this battle.
void SendReport(App& app, ReportReason reason);
void AddDialogue(App& app, std::string content);  // stores a message of the companion for a report
