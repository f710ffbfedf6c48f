#pragma once

class App;

// The player turns music or sounds on or off. It stays so.
void TurnMusic(App& app, bool isOn);
void TurnSFX(App& app, bool isOn);
