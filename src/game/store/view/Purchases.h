#pragma once

class PayService;

// Shows an alert for each product that the player has bought for real money. Alerts that the player
// has not closed are shown again later. Also tells Offers which packs were bought, so that the home
// screen stops offering them: that for new players for good, the other one for the day.
void ShowPurchaseAlerts(PayService& service);
