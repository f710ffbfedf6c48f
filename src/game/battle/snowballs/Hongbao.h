#pragma once
#include <cstdint>
#include <glm/glm.hpp>
#include <optional>
#include <vector>

#include "engine/records/Enum.h"

class SeededRandom;

// What a red envelope gives for the next throw.
ENUM(HongbaoType, NONE, CAT, RPG, FIREWORK, SNOWBALLBIG)

// What the envelopes of a player give, one after another and then from the start again. All peers
// draw the same from the battle's seed, and each player has other luck.
std::vector<HongbaoType> GetHongbaoAbilities(std::int32_t seed, bool isP1);

// On the player's half of the field, a few steps away from where it stands. Nothing when chance
// finds no such place.
std::optional<glm::vec2> FindHongbaoPlace(bool isP1, glm::vec3 player, SeededRandom& random);
