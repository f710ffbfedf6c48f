#pragma once
#include "engine/records/Enum.h"

// What kind a piece of equipment is, and so the slot in which it is worn.
ENUM(ItemType, HEAD, TOP, BOTTOM, WEAPON, JEWELRY, RING, PET, MOUNT)

constexpr int slots = 8;
constexpr std::int32_t unequippedPosition = 8;  // of a piece that lies in the inventory

// Plain gems are found, epic and legendary ones come from chests.
ENUM(GemType, NONE, OBSIDIAN, AMBER, DIAMOND, CRYSTAL)
