#pragma once
#include "game/store/Products.h"

class App;

// Asks the player how to pay, and sells. Closing the question buys nothing.
void Buy(App& app, const IapProduct& product, int guildId = 0);
