#pragma once
#include <string>

#include "engine/core/Task.h"

class App;

// Every way to sign in ends here: the player stays signed in, and goes home.
void GetTokenAndLoad(App& app, const std::string& token, const std::string& userId);

// For a container's build, whose own sign-in gives a code.
Task<> LoginDouyinMiniApi(App& app, std::string code);
