#include "game/battle/fighters/Outfit.h"

#include "game/data/ChangeLookData.h"
#include "game/data/EquipmentRows.h"
#include "game/data/ItemType.h"
#include "game/data/LookItem.h"
#include "game/data/StructAvatar.h"
#include "game/data/StructUser.h"
#include "game/data/Tables.h"

std::optional<EquippedItems> GetEquippedItems(const StructUser& user, const Tables& tables) {
    EquippedItems equipped;
    const std::pair<ItemType, std::int32_t*> slots[] = {{ItemType::HEAD, &equipped.head},
                                                        {ItemType::TOP, &equipped.top},
                                                        {ItemType::BOTTOM, &equipped.bottom},
                                                        {ItemType::WEAPON, &equipped.weapon}};
    for (const auto& [type, id] : slots) {
        if (const std::optional<LookItem>& item = user.equipLook[int(type)]) *id = item->id;
        if (*id == 0) continue;
        const LookMeta* itemData = tables.GetLook(*id, type);
        if (!itemData) return std::nullopt;
        if (type == ItemType::HEAD) equipped.headType = itemData->headType;
        if (type == ItemType::TOP) equipped.topType = itemData->topType;
        if (type == ItemType::WEAPON) equipped.weaponType = itemData->type;
    }
    return equipped;
}

template <class List>
static bool IsValidStyleNumber(const List&, std::int32_t number) {
    return number >= 1 && number <= std::int32_t(std::tuple_size_v<List>);
}

static bool HasKnownStyles(const StructAvatar& avatar) {
    return IsValidStyleNumber(ChangeLookData::hair, avatar.hair) &&
           IsValidStyleNumber(ChangeLookData::eye, avatar.eye) &&
           IsValidStyleNumber(ChangeLookData::hairColor, avatar.hairColor) &&
           IsValidStyleNumber(ChangeLookData::eyeColor, avatar.eyeColor) &&
           IsValidStyleNumber(ChangeLookData::skinColor, avatar.skinColor);
}

// Returns the number of the face model, which includes the hair, or nothing if the head item hides
// the face. `hair` is the player's own hairstyle. Some head items need a face model with other hair
// or none: these models have the number 0 or numbers from 10 on.
static std::optional<std::int32_t> GetFaceNumber(HeadType head, std::int32_t hair) {
    if (head == HeadType::HIDE) return std::nullopt;
    if (head == HeadType::SHOW) return hair;
    return head == HeadType::SHOWBUTSMALL ? 0 : std::int32_t(head);
}

std::optional<Outfit> BuildOutfit(const EquippedItems& equipped, const StructAvatar* avatar,
                                  OutfitOptions options) {
    if (avatar && !HasKnownStyles(*avatar)) return std::nullopt;
    Outfit outfit;
    const auto addModel = [&](const char* kind, std::int32_t id) {
        outfit.modelNames.push_back(kind + std::to_string(id));
    };
    const bool showsNoHeadItem = equipped.head == 0 || options.forceShowFace;
    if (avatar) {
        const auto face =
            GetFaceNumber(showsNoHeadItem ? HeadType::SHOW : equipped.headType, avatar->hair);
        outfit.showsFace = face.has_value();
        if (face) {
            addModel("Face", *face);
            addModel("Eye", avatar->eye);
        }
    }
    if (!showsNoHeadItem) addModel("Head", equipped.head);
    addModel("Top", equipped.top);
    const bool showsBottom =
        equipped.topType == TopType::Normal ||
        (equipped.topType == TopType::NoBottomWhenTopDown && options.inPortraitMode);
    if (showsBottom) addModel("Bottom", equipped.bottom);
    return outfit;
}
