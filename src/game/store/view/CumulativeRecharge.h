#pragma once

class App;

// Shows the total payments for which the player gets a legendary item: all that they have reached,
// and the next few.
void ShowPaymentRewards(App& app);
