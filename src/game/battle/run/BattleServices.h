#pragma once

class App;

// What clients need to enter battles. The app has its Data, Tables and Scenes by then.
void ProvideBattles(App& app);
