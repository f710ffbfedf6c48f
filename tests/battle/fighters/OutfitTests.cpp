#include <doctest/doctest.h>

#include "game/battle/fighters/Outfit.h"

static std::string Pieces(const std::optional<Outfit>& outfit) {
    if (!outfit) return "nothing";
    std::string all = outfit->showsFace ? "face:" : "";
    for (const std::string& piece : outfit->pieces) all += " " + piece;
    return all;
}

TEST_CASE("equipment and avatar determine the models of a body") {
    const StructAvatar own{.hair = 3, .eye = 5}, strange{.hair = 12};
    const EquippedItems plain{};
    const EquippedItems helmet{
        .head = 12, .top = 12, .bottom = 12, .headType = HeadType::SHOWBUTSMALL};
    const EquippedItems wings{.head = 14, .headType = HeadType::SHOWBUTVAHAYA};
    const EquippedItems mask{.head = 16, .headType = HeadType::HIDE, .topType = TopType::NoBottom};
    const EquippedItems dress{
        .head = 17, .top = 17, .headType = HeadType::SHOW, .topType = TopType::NoBottomWhenTopDown};
    struct {
        EquippedItems worn;
        const StructAvatar* avatar;
        LookOptions options;
        const char* pieces;
    } cases[] = {
        {plain, &own, {}, "face: Face3 Eye5 Top1 Bottom1"},
        {plain, nullptr, {}, " Top1 Bottom1"},
        {helmet, &own, {}, "face: Face0 Eye5 Head12 Top12 Bottom12"},
        {helmet, &own, {.forceShowFace = true}, "face: Face3 Eye5 Top12 Bottom12"},
        {helmet, nullptr, {}, " Head12 Top12 Bottom12"},
        {wings, &own, {}, "face: Face14 Eye5 Head14 Top1 Bottom1"},
        {mask, &own, {}, " Head16 Top1"},
        {dress, &own, {}, "face: Face3 Eye5 Head17 Top17"},
        {dress, &own, {.inPortraitMode = true}, "face: Face3 Eye5 Head17 Top17 Bottom1"},
        {plain, &strange, {}, "nothing"},
    };
    for (const auto& c : cases) CHECK(Pieces(Dress(c.worn, c.avatar, c.options)) == c.pieces);
}
