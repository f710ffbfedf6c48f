#pragma once

class App;
struct GuildPkDefenceResponse;
struct GuildPkReport;

// Opens the player's own guild or, without one, a list of guilds to join with a button to create
// one.
void OpenGuild(App& app);

// Opens the first of three steps to create a guild. GuildService stores what the player enters.
void StartGuildCreation(App& app);

void SearchGuild(App& app);  // lets the player enter a guild's id and apply

// Open screens of the player's own guild. The last three are for its leader.
void OpenGuildGifts(App& app);  // daily gifts; the guild's details must be loaded
void OpenGuildApplies(App& app);
void EditGuildName(App& app);
void EditGuildAnnounce(App& app);

// Loads the current guild war and opens its screen, or tells the player why that is not possible.
void OpenGuildWar(App& app);

// Shows the members who defend the guild in the war. The leader can change them. After the first
// attack on them, this only takes effect on the next day.
void ShowGuildDefenders(App& app);
void ShowGuildDefenders(App& app, GuildPkDefenceResponse defence);

void ShowReport(App& app);  // shows the guild's latest opponents and the attacks of both guilds
void ShowReport(App& app, const GuildPkReport& latest);
