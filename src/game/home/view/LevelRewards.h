#pragma once

class App;

// What each level brings: moon dust for all, and more for who has bought the second column.
void OpenLevelRewards(App& app);
