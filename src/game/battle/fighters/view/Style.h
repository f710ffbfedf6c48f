#pragma once
#include "game/data/TreasureNames.h"

class Character;

// Costumes, most of them by the treasure that brings them.
enum class StyleType : std::int32_t {
    PATIENT = -1,
    DEFAULT = 0,  // no costume, but no clothes either
    FISHMANFRIEND = TreasureId::FishmanFriend,
    ACHILLES = TreasureId::HerosHeel,
    FISHMAN = TreasureId::FishmanMask,
    TURKEY = TreasureId::AngryTurkey
};

// Dresses a player so in place of its own clothes, until it is dressed again. It stays as it is, be
// it fallen or not. The player boss keeps its weapon, and what the costume leaves out. On clients.
void ChangeStyle(Character& fighter, StyleType type, bool isDoctor = false);
