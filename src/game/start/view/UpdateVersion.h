#pragma once
class App;

// Tells the player that this version is too old for the game server. The alert cannot be closed;
// its button leads to the new version.
void UpdateVersion(App& app);
