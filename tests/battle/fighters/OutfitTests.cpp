#include <doctest/doctest.h>

#include "game/battle/fighters/Outfit.h"
#include "game/data/EquipmentRows.h"
#include "game/data/StructAvatar.h"
#include "game/data/StructUser.h"

static std::string DescribeOutfit(const std::optional<Outfit>& outfit) {
    if (!outfit) return "nothing";
    std::string description = outfit->showsFace ? "face:" : "";
    for (const std::string& modelName : outfit->modelNames) description += " " + modelName;
    return description;
}

TEST_CASE("a fighter's body is built from the models of the equipped items and the avatar") {
    const StructAvatar avatar{.hair = 3, .eye = 5}, invalidAvatar{.hair = 12};
    const EquippedItems noItems{};
    const EquippedItems helmet{
        .head = 12, .top = 12, .bottom = 12, .headType = HeadType::SHOWBUTSMALL};
    const EquippedItems wings{.head = 14, .headType = HeadType::SHOWBUTVAHAYA};
    const EquippedItems mask{.head = 16, .headType = HeadType::HIDE, .topType = TopType::NoBottom};
    const EquippedItems dress{
        .head = 17, .top = 17, .headType = HeadType::SHOW, .topType = TopType::NoBottomWhenTopDown};
    struct {
        EquippedItems equippedItems;
        const StructAvatar* avatar;
        OutfitOptions options;
        const char* modelNames;
    } cases[] = {
        {noItems, &avatar, {}, "face: Face3 Eye5 Top1 Bottom1"},
        {noItems, nullptr, {}, " Top1 Bottom1"},
        {helmet, &avatar, {}, "face: Face0 Eye5 Head12 Top12 Bottom12"},
        {helmet, &avatar, {.forceShowFace = true}, "face: Face3 Eye5 Top12 Bottom12"},
        {helmet, nullptr, {}, " Head12 Top12 Bottom12"},
        {wings, &avatar, {}, "face: Face14 Eye5 Head14 Top1 Bottom1"},
        {mask, &avatar, {}, " Head16 Top1"},
        {dress, &avatar, {}, "face: Face3 Eye5 Head17 Top17"},
        {dress, &avatar, {.inPortraitMode = true}, "face: Face3 Eye5 Head17 Top17 Bottom1"},
        {noItems, &invalidAvatar, {}, "nothing"},
    };
    for (const auto& c : cases)
        CHECK(DescribeOutfit(BuildOutfit(c.equippedItems, c.avatar, c.options)) == c.modelNames);
}
