#pragma once
#include <cstdint>
#include <glm/glm.hpp>
#include <optional>
#include <vector>

#include "engine/records/Enum.h"

class SeededRandom;

ENUM(HongbaoType, NONE, CAT, RPG, FIREWORK, SNOWBALLBIG)  // special throws in red envelopes

// Returns the contents of the envelopes that a player picks up, in this order; after the last one
// they start again. All peers compute the same list from the seed of the battle; the two players
// have different lists.
std::vector<HongbaoType> GetHongbaoAbilities(std::int32_t seed, bool isP1);

// Returns a random position for a new red envelope on the player's half of the field, at some
// distance from the player. Returns nothing if no position is found after several attempts.
std::optional<glm::vec2> FindEnvelopePosition(bool isP1, glm::vec3 playerPosition,
                                              SeededRandom& random);
