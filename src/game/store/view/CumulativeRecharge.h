#pragma once

class App;

// The sums of money at which the player chooses a legendary piece: those reached, and the next few.
void ShowCumulativeRecharge(App& app);
