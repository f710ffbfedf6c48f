#pragma once

class App;
struct GuildPkReport;

// The last meetings of the player's guild, and the attacks of each.
void ShowReport(App& app);
void ShowReport(App& app, const GuildPkReport& latest);
