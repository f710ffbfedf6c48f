#pragma once
#include "game/combat/Attribute.h"
#include "game/data/Tables.h"

struct StructUser;

int GetPlayerBaseHPMax(int level);
int GetPlayerBaseAttack(int level);
float GetPlayerBaseAttackSpeed(const Tables& tables,
                               const StructUser& user);  // slower with a staff

// Adds what a piece of equipment gives. Abilities, from key 100 on, are not among the attributes.
void AddValueFromEquip(Attribute::Original& attribute, std::int32_t key, float value);

// What a player brings into a battle: by their level, and what they wear with its gems.
Attribute::Original GetPlayerAttributes(const Tables& tables, const StructUser& user);

// The list of a player's attributes as text with icons.
std::string AttributeSheet(const Attribute::Final& attribute);
