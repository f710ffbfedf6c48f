#pragma once

class App;

// The last meetings of the player's guild, and the attacks of each.
void ShowReport(App& app);
