#pragma once
#include <string>

#include "engine/screen/canvas/Rect.h"
#include "game/store/Prices.h"
#include "game/store/Products.h"

class App;

// Starts a purchase. In a mini game, its container handles the payment. Otherwise the player first
// chooses the payment method, and can still cancel.
void Buy(App& app, const IapProduct& product, int guildId = 0);

// Returns whether the player has enough dust. If not, shows a message, or a dialog that sells moon
// dust.
bool CheckCanPay(App& app, const Price& price);

// Shows the former price of an offer, crossed out.
void AddStruckThroughPrice(Rect& place, const std::string& price, Color textColor, Color line);
// Shows the former price on a button. The button's own text must leave space for it: "      ￥68".
void AddDiscountTag(Rect& button, const std::string& priceBefore);
