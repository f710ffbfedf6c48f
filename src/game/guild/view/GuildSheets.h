#pragma once

class App;

// Small panels around guilds: to apply by a guild's number, and for leaders to name their own and
// to write its announcement.
void SearchGuild(App& app);
void EditGuildName(App& app);
void EditGuildAnnounce(App& app);
