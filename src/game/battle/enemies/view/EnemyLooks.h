#pragma once
#include <filesystem>
#include <glm/glm.hpp>
#include <map>
#include <optional>
#include <string>

#include "engine/records/Enum.h"
#include "game/data/StructUser.h"

class Object;

// What a few kinds show and no other does: the giant's head goes after whom he is after, the bull's
// star hovers at its side until it is thrown, the little dragon frowns as it spits, and before the
// eater of dreams comes into sight, its breath draws them in.
ENUM(SpecialVisual, NONE, HeadOfGiant, StarOfBull, FaceOfDragon, BreathOfDreamer)

// What is only seen of a kind of enemy, or of a person. content/looks/enemies.txt explains it.
struct EnemyAppearance {
    int suit = 0;  // of players; 0: it has a figure of its own
    bool hasBottom = false, hasWeapon = false;
    std::optional<StructAvatar> avatar;  // none: the face is covered
    int barPosition = 1, barCount = 1;
    float cameraHeight = 50;
    std::string effectSuffix;
    SpecialVisual specialVisual{};
};

class EnemyAppearances {
public:
    explicit EnemyAppearances(const std::filesystem::path& file);  // throws ContentError

    const EnemyAppearance& Get(const Object& being) const;  // by its name, which is its number

private:
    std::map<std::string, EnemyAppearance> looks;
};

// Some people of the dream, and some enemies, wear what players wear. Who does gets a dressed
// figure; false for all others.
bool TryAddDressedFigure(Object& person);

// What the blade of such an enemy leaves in the air.
glm::vec3 SlashColourOf(const Object& enemy);
