#pragma once
class App;

// What all pictures of the game's world need: models, effects, and the looks of rooms. Once for
// each client, after its AssetGroups and Window.
void ProvideStage(App& app);
