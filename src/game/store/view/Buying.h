#pragma once
#include <string>

#include "game/store/Products.h"

class App;
class Rect;

// Asks the player how to pay, and sells. Closing the question buys nothing.
void Buy(App& app, const IapProduct& product, int guildId = 0);

// The price before, struck through, on a button that leaves room for it: "      ￥68".
void AddDiscount(Rect& button, const std::string& priceBefore);
