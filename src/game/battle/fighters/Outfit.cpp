#include "game/battle/fighters/Outfit.h"

#include "game/data/ChangeLookData.h"

std::optional<EquippedItems> GetEquippedItems(const StructUser& user, const Tables& tables) {
    EquippedItems worn;
    const std::pair<ItemType, std::int32_t*> pieces[] = {{ItemType::HEAD, &worn.head},
                                                         {ItemType::TOP, &worn.top},
                                                         {ItemType::BOTTOM, &worn.bottom},
                                                         {ItemType::WEAPON, &worn.weapon}};
    for (const auto& [type, id] : pieces) {
        if (const std::optional<LookItem>& item = user.equipLook[int(type)]) *id = item->id;
        if (*id == 0) continue;
        const LookMeta* look = tables.GetLook(*id, type);
        if (!look) return std::nullopt;
        if (type == ItemType::HEAD) worn.headType = look->headType;
        if (type == ItemType::TOP) worn.topType = look->topType;
        if (type == ItemType::WEAPON) worn.weaponType = look->type;
    }
    return worn;
}

template <class List>
static bool Has(const List&, std::int32_t place) {
    return place >= 1 && place <= std::int32_t(std::tuple_size_v<List>);
}

static bool IsKnown(const StructAvatar& avatar) {
    return Has(ChangeLookData::hair, avatar.hair) && Has(ChangeLookData::eye, avatar.eye) &&
           Has(ChangeLookData::hairColor, avatar.hairColor) &&
           Has(ChangeLookData::eyeColor, avatar.eyeColor) &&
           Has(ChangeLookData::skinColor, avatar.skinColor);
}

// Returns the number of the face model that fits a head item, or nothing if the head item hides the
// face. Faces from 10 on have special hair that fits under the item.
static std::optional<std::int32_t> FaceOf(HeadType head, std::int32_t hair) {
    if (head == HeadType::HIDE) return std::nullopt;
    if (head == HeadType::SHOW) return hair;
    return head == HeadType::SHOWBUTSMALL ? 0 : std::int32_t(head);
}

std::optional<Outfit> Dress(const EquippedItems& worn, const StructAvatar* avatar,
                            LookOptions options) {
    if (avatar && !IsKnown(*avatar)) return std::nullopt;
    Outfit outfit;
    const auto wear = [&](const char* kind, std::int32_t id) {
        outfit.pieces.push_back(kind + std::to_string(id));
    };
    const bool isBare = worn.head == 0 || options.forceShowFace;
    if (avatar) {
        const auto face = FaceOf(isBare ? HeadType::SHOW : worn.headType, avatar->hair);
        outfit.showsFace = face.has_value();
        if (face) {
            wear("Face", *face);
            wear("Eye", avatar->eye);
        }
    }
    if (!isBare) wear("Head", worn.head);
    wear("Top", worn.top);
    const bool showsBottom =
        worn.topType == TopType::Normal ||
        (worn.topType == TopType::NoBottomWhenTopDown && options.inPortraitMode);
    if (showsBottom) wear("Bottom", worn.bottom);
    return outfit;
}
