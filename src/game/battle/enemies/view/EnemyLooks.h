#pragma once
#include <filesystem>
#include <glm/glm.hpp>
#include <map>
#include <optional>
#include <string>

#include "game/data/StructUser.h"

class Object;

// What is only seen of a kind of enemy, or of a person. content/looks/enemies.txt explains it.
struct EnemyLook {
    int suit = 0;  // of players; 0: it has a figure of its own
    bool hasBottom = false, hasWeapon = false;
    std::optional<StructAvatar> avatar;  // none: the face is covered
    int bar = 1, bars = 1;
    float cameraHeight = 50;
    std::string effects, odd;
};

class EnemyLooks {
public:
    explicit EnemyLooks(const std::filesystem::path& file);  // throws ContentError

    const EnemyLook& Of(const Object& being) const;  // by its name, which is its number

private:
    std::map<std::string, EnemyLook> looks;
};

// Some people of the dream, and some enemies, wear what players wear. Who does gets a dressed
// figure; false for all others.
bool DressByName(Object& person);

// What the blade of such an enemy leaves in the air.
glm::vec3 SlashColourOf(const Object& enemy);
