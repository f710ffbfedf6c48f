#pragma once

class App;

// Registers the main scene and provides its services. The app must already have the services
// Storage, Data and Scenes.
void AddHomeServices(App& app);
