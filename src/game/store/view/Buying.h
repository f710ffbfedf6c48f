#pragma once
#include <string>

#include "engine/screen/canvas/Rect.h"
#include "game/store/Prices.h"
#include "game/store/Products.h"

class App;

// Shown in place of the packs of moon dust where players cannot buy them.
constexpr auto moonDustNotSoldText = "月尘不出售，\n升级、打排位赛、邀请好友可获得。";

// Starts a purchase. In a mini game, its container handles the payment. Otherwise the player first
// chooses the payment method, and can still cancel.
void Buy(App& app, const IapProduct& product, int guildId = 0);

// Returns whether the player has enough dust. If not, shows a message, or a dialog that sells moon
// dust.
bool CheckCanPay(App& app, const Price& price);

// Shows the former price of an offer, crossed out.
void AddStruckThroughPrice(Rect& place, const std::string& price, Color textColor, Color line);
// Returns the text of a button that sells a product and also shows its former price. The text
// leaves space for AddDiscountTag, which adds the former price once the button has this text.
std::string GetDiscountButtonText(const IapProduct& product);
void AddDiscountTag(Rect& button, const std::string& priceBefore);
