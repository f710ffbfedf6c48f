#pragma once
#include "game/data/TreasureIds.h"

class Character;

// Costumes. Most values are the id of the treasure that gives the costume.
enum class StyleType : std::int32_t {
    PATIENT = -1,
    DEFAULT = 0,  // plain clothes, not the player's own
    FISHMANFRIEND = TreasureId::FishmanFriend,
    ACHILLES = TreasureId::HerosHeel,
    FISHMAN = TreasureId::FishmanMask,
    TURKEY = TreasureId::AngryTurkey
};

// Shows a player in a costume instead of their own clothes, until they are dressed again. Also
// works for dead players, and for a PlayerBoss: it always keeps its weapon, and its trousers or
// skirt if the costume has none. `isDoctor` replaces clothes by those of a doctor where such models
// exist.
void ChangeCostume(Character& fighter, StyleType type, bool isDoctor = false);
