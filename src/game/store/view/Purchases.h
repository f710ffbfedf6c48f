#pragma once

class PayService;

// From now on, shows an alert for each product that the player has bought for real money. Also
// tells Offers which packs were bought.
void ShowPurchaseAlerts(PayService& service);
