#pragma once

class App;

// The services that all screens need. The app has its Canvas by then.
void ProvideKit(App& app);
