#pragma once

class App;

// The daily gifts of the player's own guild, which GuildService must have asked for.
void OpenGuildGifts(App& app);
