#pragma once
#include "engine/core/App.h"

// Tells the player what has failed, and waits until they want to try again.
Task<> AskToRetry(App& app, std::string content);

// Does the work, and does it again after each failure once the player asks for it. They are told
// which file is to blame.
Task<> RunWithRetries(App& app, std::function<void()> work);
Task<> RunWithRetriesAsync(App& app, std::function<Task<>()> work);

// From now on the player is asked to try again once a damaged file is found, too.
void ReloadDamagedAssets(App& app);
