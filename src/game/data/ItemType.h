#pragma once
#include "engine/records/Enum.h"

// Types of equipment. There is one slot for each type.
ENUM(ItemType, HEAD, TOP, BOTTOM, WEAPON, JEWELRY, RING, PET, MOUNT)

constexpr int itemSlotCount = 8;
constexpr std::int32_t unequippedPosition = 8;  // position of an item that is not equipped

ENUM(WeaponType, NONE = -1, SWORD, STAFF, DUALSWORD)

// Types of gems; each type increases a different attribute.
ENUM(GemType, NONE, OBSIDIAN, AMBER, DIAMOND, CRYSTAL)
