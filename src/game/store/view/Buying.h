#pragma once
#include <functional>
#include <string>

#include "engine/screen/canvas/Rect.h"
#include "game/store/Prices.h"
#include "game/store/Products.h"

class App;

// Asks the player how to pay, and sells. Closing the question buys nothing.
void Buy(App& app, const IapProduct& product, int guildId = 0);

// Buys for dust after a question. Without enough moon dust, the player sees where to get it.
void AskToBuy(App& app, const std::string& question, const Price& price, std::function<void()> buy);
bool CheckCanPay(App& app, const Price& price);

// A price that was: the line through it lies behind, so that it can still be read.
void AddPriceBefore(Rect& place, const std::string& price, Color textColor, Color line);
// The same on a button that leaves room for it: "      ￥68".
void AddDiscount(Rect& button, const std::string& priceBefore);
