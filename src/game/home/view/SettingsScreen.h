#pragma once

class App;

void OpenSettings(App& app);

// The players' group outside of the game, if the game server knows one.
void JumpToQQGroup(App& app);
