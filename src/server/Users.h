#pragma once
#include <optional>
#include <vector>

#include "game/data/ItemScheme.h"

class GameServer;
class Tables;
struct PlayerRecord;
struct StructItem;
struct StructMe;
struct StructProfile;
struct StructUserRaw;
struct TreasureItem;

// Returns the player's profile as others may see it: without star dust and moon dust, so that
// nobody can search for rich players.
StructProfile GetPublicProfileOf(const PlayerRecord& player);

// Returns the player's equipment items, except for those that no longer exist in the game's tables.
// Clients would take them for items of a newer version of the game.
std::vector<StructItem> GetItemsKnownToClients(const Tables& tables, const StructMe& me);

// Describes a player as others see them, with the equipment that they have selected for this
// purpose. Does not fill in `relationship` and `starred`, which depend on the viewer.
StructUserRaw DescribePlayer(GameServer& server, const PlayerRecord& player,
                             ItemSchemeType loadout);

// Returns the treasures with these IDs if a player may choose them for the boss that copies this
// player, or else nothing. Players choose exactly seven different treasures. Stronger tiers of a
// treasure are only allowed together with all lower tiers, which count towards the seven.
std::optional<std::vector<TreasureItem>> FindTreasuresThatBossMayUse(
    const Tables& tables, const std::vector<std::int32_t>& ids);
