#pragma once
class GameServer;
struct PlayerRecord;

// Gives the player what they have paid for and not received yet.
void GrantPaidOrders(GameServer& server, PlayerRecord& caller);
