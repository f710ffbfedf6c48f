#pragma once

class App;

// The player's own guild or, for who has none, the guilds to join and the way to found one.
void OpenGuild(App& app);
