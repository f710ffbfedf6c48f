#pragma once

class App;

// Turn music or sound effects on or off, and save this choice.
void SetMusicEnabled(App& app, bool isOn);
void SetSFXEnabled(App& app, bool isOn);
