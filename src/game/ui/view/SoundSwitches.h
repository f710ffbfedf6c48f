#pragma once

class App;

// Turn music or sound effects on or off, and save this choice.
void TurnMusic(App& app, bool isOn);
void TurnSFX(App& app, bool isOn);
