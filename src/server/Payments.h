#pragma once
class GameServer;
struct PlayerRecord;

// Gives the player everything that they have paid for and not received yet. This also works if they
// have lost the phone that placed the order.
void GrantPaidOrders(GameServer& server, PlayerRecord& caller);
