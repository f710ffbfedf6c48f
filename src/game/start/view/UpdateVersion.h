#pragma once
class App;

// This version is too old for the game server. All that is left is to get the new one.
void UpdateVersion(App& app);
