#pragma once
#include <string>

class App;

// Who made the game, and whose work is in it.
void OpenCredits(App& app);

// A page of the game server, such as the user agreement.
void OpenWeb(App& app, const std::string& url);
