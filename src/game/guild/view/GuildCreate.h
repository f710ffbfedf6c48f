#pragma once

class App;

// The three steps in which a player founds a guild. What was entered waits in GuildService.
void GuildCreateName(App& app);
