#pragma once

class App;

// Adds the services that all screens need. The app must have its Canvas before.
void AddUiServices(App& app);
