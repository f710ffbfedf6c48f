#pragma once
class GameServer;
struct PlayerRecord;

// Gives the player everything that they have paid for and not received yet.
void GrantPaidOrders(GameServer& server, PlayerRecord& caller);
