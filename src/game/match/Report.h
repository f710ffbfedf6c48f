#pragma once
class App;

enum class ReportReason { Harassment, Idling };

// Tells the game server about the companion, with what the companion has said in this battle.
void SendReport(App& app, ReportReason reason);
