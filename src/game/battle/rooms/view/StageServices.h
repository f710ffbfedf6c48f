#pragma once
class App;

// What all pictures of the game's world need: models, effects, and the looks of rooms. Once for
// each client, after its AssetGroups and Canvas. From then on the stage that a scene provides is
// seen below the interface.
void ProvideStage(App& app);
