#pragma once

class App;

// The players of the highest levels, or of the best equipment: in the own province and in the
// world.
void OpenRank(App& app, bool isLevel);
