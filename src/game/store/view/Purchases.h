#pragma once

class PayService;

// Shows an alert for each product that the player has bought for real money. Alerts that the player
// has not closed are shown again later. Also removes offers that can be bought only once, after the
// player has bought them.
void ShowPurchaseAlerts(PayService& service);
