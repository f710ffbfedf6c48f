#pragma once

class App;
struct GuildPkDefenceResponse;
struct GuildPkReport;

// The player's own guild or, for who has none, the guilds to join and the way to found one.
void OpenGuild(App& app);

// The three steps in which a player founds a guild. What was entered waits in GuildService.
void GuildCreateName(App& app);

void SearchGuild(App& app);  // to apply by its number

// Of the player's own guild; the last three are for its leader.
void OpenGuildGifts(App& app);  // of the day; GuildService must have asked for the guild
void OpenGuildApplies(App& app);
void EditGuildName(App& app);
void EditGuildAnnounce(App& app);

// Asks for the war that the player's guild is in, and opens its screen. Tells why there is none.
void OpenGuildWar(App& app);

// Who defends the guild in its war. Its leader chooses them: for today, or once somebody has
// attacked it, for tomorrow.
void ShowGuildWarDefence(App& app);
void ShowGuildWarDefence(App& app, GuildPkDefenceResponse defence);

// The last meetings of the player's guild, and the attacks of each.
void ShowReport(App& app);
void ShowReport(App& app, const GuildPkReport& latest);
