#pragma once

class App;

// Commands of developers that only a client with a screen can obey.
void ProvideCommands(App& client);
