#pragma once

class App;

// The applications to the player's own guild, for its leader.
void OpenGuildApplies(App& app);
