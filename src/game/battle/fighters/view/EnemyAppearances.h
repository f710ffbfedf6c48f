#pragma once
#include <filesystem>
#include <glm/glm.hpp>
#include <map>
#include <optional>
#include <string>

#include "engine/records/Enum.h"
#include "game/data/StructAvatar.h"

class Object;

// Visuals that only one kind of enemy has. SpecialVisuals.cpp implements them.
ENUM(SpecialVisual, NONE, HeadOfGiant, StarOfBull, FaceOfDragon, BreathOfDreamer)

// The appearance of a kind of enemy or NPC. content/looks/enemies.txt explains the values.
struct EnemyAppearance {
    int suitId = 0;  // id of the suit that the enemy wears; 0: it has its own model
    bool hasBottomClothes = false, wieldsWeapon = false;
    std::optional<StructAvatar> avatar;  // hair, eyes and skin; empty if the face is covered
    int healthBarPosition = 1, healthBarCount = 1;  // for several bosses that fight together
    float cameraHeight = 50;                        // in the fight against this boss
    std::string effectSuffix;  // selects this enemy's version of effects, such as "2"
    SpecialVisual specialVisual{};
};

class EnemyAppearances {
public:
    explicit EnemyAppearances(const std::filesystem::path& file);  // throws ContentError

    // finds the appearance by the object's name, which is the id of its kind
    const EnemyAppearance& Get(const Object& enemy) const;

private:
    std::map<std::string, EnemyAppearance> appearances;
};

// Some enemies and NPCs wear the equipment of players. Adds a DressedFigure to such an object;
// returns false for all others.
bool TryAddDressedFigure(Object& object);

// Returns the colour of the trail that the enemy's weapon leaves.
glm::vec3 GetSlashColour(const Object& enemy);
