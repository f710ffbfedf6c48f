#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

class Tables;
enum class HeadType : std::int32_t;
enum class TopType : std::int32_t;
enum class WeaponType : std::int32_t;
struct StructAvatar;
struct StructUser;

struct EquippedItems {
    std::int32_t head = 0, top = 1, bottom = 1, weapon = 1;  // item ids; 0: none
    HeadType headType{};  // how much of the face and hair the head item leaves visible
    TopType topType{};    // whether the top item hides the trousers or skirt
    WeaponType weaponType{};
};

// Returns nothing if an item is missing in the tables.
std::optional<EquippedItems> GetEquippedItems(const StructUser& user, const Tables& tables);

// The models of a dressed figure without its weapons, in the order in which they are added.
struct Outfit {
    std::vector<std::string> modelNames;
    bool showsFace = false;  // whether the face is visible
};

struct OutfitOptions {
    bool forceShowFace = false;  // shows the avatar's face and hair instead of the head item
    // For portraits: the hands are empty, and some tops do not hide the trousers or skirt.
    bool inPortraitMode = false;
    std::string variant;  // suffix of model names: "Doctor" selects a doctor's clothes
};

// Without an avatar, only the equipment is shown. Returns nothing if the avatar has a style or
// colour that this version of the game does not know.
std::optional<Outfit> BuildOutfit(const EquippedItems& equipped, const StructAvatar* avatar,
                                  OutfitOptions options = {});
