#pragma once
class App;

// The alert cannot be closed; its button leads to the new version.
void UpdateVersion(App& app);  // tells the player that this version is too old
