#pragma once

class PayService;

// Tells the player what they have bought for real money, until they close the message. Also ends
// offers that can be bought only once.
void AnnouncePurchases(PayService& service);
