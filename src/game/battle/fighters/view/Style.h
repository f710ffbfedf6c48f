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
// player boss keeps its weapon, and its own items where the costume has none. Also works for dead
// players. Only for clients.
void ChangeCostume(Character& fighter, StyleType type, bool isDoctor = false);
