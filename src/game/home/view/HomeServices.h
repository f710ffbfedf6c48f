#pragma once

class App;

// Gives a phone the main scene and what it needs, once the app has its account, screens and Scenes.
void ProvideHome(App& app);
