#pragma once
#include "engine/core/App.h"

// Shows an alert with this text and a retry button, and waits until it is closed.
Task<> ShowRetryAlert(App& app, std::string content);

// Runs the work. If it throws, an alert shows the name of the broken file, and the work runs again
// when the player taps "retry". While a browser downloads files for it, `showProgress` is called in
// each frame, see FileIsDownloading.
Task<> RunWithRetries(
    App& app, std::function<void()> work, std::function<void(float)> showProgress = [](float) {});
Task<> RunWithRetriesAsync(App& app, std::function<Task<>()> work);

// From now on, an alert appears when a damaged asset file is found. When the player taps "retry",
// the damaged files are loaded again.
void ReloadDamagedAssets(App& app);
