#pragma once
#include <optional>

#include "game/data/StructUser.h"
#include "game/data/Tables.h"

// What somebody wears, and which models make the body of it. Battles and menus share this.

struct EquippedItems {  // ids of equipment, and what the tables say of these pieces
    std::int32_t head = 0, top = 1, bottom = 1, weapon = 1;  // 0: none
    HeadType headType{};
    TopType topType{};
    WeaponType weaponType{};
};

// Nothing when the tables lack a piece.
std::optional<EquippedItems> GetEquippedItems(const StructUser& user, const Tables& tables);

// Models of the look group, in the order in which they are put on.
struct Outfit {
    std::vector<std::string> pieces;
    bool showsFace = false;  // which takes the avatar's hair and eyes
};

struct LookOptions {
    bool forceShowFace = false;   // the own face and hair instead of any head piece
    bool inPortraitMode = false;  // some tops show what is below them only there
    std::string variant;          // of the pieces that have it, such as "Doctor"
};

// Without an avatar only the pieces themselves are shown. Nothing comes back when the avatar asks
// for a style or colour that this version does not know.
std::optional<Outfit> Dress(const EquippedItems& worn, const StructAvatar* avatar,
                            LookOptions options = {});
