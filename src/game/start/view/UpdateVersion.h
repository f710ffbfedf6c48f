#pragma once
class App;

// Shows an alert that the player cannot close. Its button leads to the new version.
void UpdateVersion(App& app);  // tells the player that this version of the game is too old
