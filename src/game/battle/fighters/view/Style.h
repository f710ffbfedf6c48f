#pragma once
#include "game/data/TreasureIds.h"

class Character;

// Most values are the id of the treasure that gives the costume.
enum class StyleType : std::int32_t {  // costumes
    PATIENT = -1,
    DEFAULT = 0,  // no costume, and no clothes either
    FISHMANFRIEND = TreasureId::FishmanFriend,
    ACHILLES = TreasureId::HerosHeel,
    FISHMAN = TreasureId::FishmanMask,
    TURKEY = TreasureId::AngryTurkey
};

// Shows a player in a costume instead of their own clothes, until they are dressed again. The
// player boss, who fights with a player's equipment, always keeps its weapon, and its trousers or
// skirt if the costume has none. `isDoctor` selects the doctor's version of the clothes. Also works
// for dead players. Only for clients.
void ChangeCostume(Character& fighter, StyleType type, bool isDoctor = false);
