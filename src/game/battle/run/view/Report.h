#pragma once
#include <string>

class App;

enum class ReportReason { Harassment, Idling };

// Tells the game server about the companion, with what the companion has said in this battle.
void SendReport(App& app, ReportReason reason);
void AddDialogue(App& app, std::string content);  // the companion's next line
