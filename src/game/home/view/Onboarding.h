#pragma once

class App;

// The four tasks of a mini game's players, each worth 100 moon dust once.
void OpenOnboarding(App& app);

// What to do where notifications have been refused.
void UnableToNotify(App& app);
