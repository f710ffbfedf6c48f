#pragma once

class App;

// What each level unlocks. To open it is to see one's own level: it ends the call to do so on the
// home screen.
void OpenLevelScreen(App& app);
