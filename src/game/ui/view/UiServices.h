#pragma once

class App;

// Adds the services that all screens need. The service Canvas must be added first.
void AddUiServices(App& app);
