#pragma once

class PayService;

// Tells the player what money has bought, wherever they are by then, and ends offers that are for
// once.
void FollowPurchases(PayService& service);
