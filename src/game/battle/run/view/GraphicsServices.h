#pragma once
class App;

// Loads what the 3D scenes need: models, effects and the themes of the rooms. Call this once for
// each client, after it has created its AssetGroups and Canvas. From then on the Stage of the
// current scene is drawn below the user interface.
void RegisterGraphicsServices(App& app);
