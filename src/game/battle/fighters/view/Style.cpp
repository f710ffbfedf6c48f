#include "game/battle/fighters/view/Style.h"

#include <algorithm>

#include "engine/screen/stage/RunningEffect.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/view/DeathLook.h"
#include "game/battle/fighters/view/DressedFigure.h"

namespace {

// Looks by their ids; 0: none, or the own weapon.
struct Style {
    StyleType type;
    std::int32_t head, top, bottom, weapon;
};
constexpr Style styles[] = {{StyleType::DEFAULT, 0, 0, 0, 0},
                            {StyleType::FISHMAN, 11, 11, 11, 0},
                            {StyleType::ACHILLES, 12, 12, 12, 8},
                            {StyleType::TURKEY, 23, 23, 0, 0},
                            {StyleType::PATIENT, 0, 1, 1, 1}};

}  // namespace

void ChangeStyle(Player& player, StyleType type, bool isDoctor) {
    if (type == StyleType::FISHMANFRIEND) type = StyleType::FISHMAN;
    const auto* found = std::ranges::find(styles, type, &Style::type);
    const Style& style = found == std::end(styles) ? styles[0] : *found;
    StructUser user;
    user.avatar = player.userData->avatar;
    const auto wear = [&user](ItemType type, std::int32_t look) {
        if (look != 0) user.equipLook.Set(int(type), LookItem{.id = look, .typeItem = type});
    };
    wear(ItemType::HEAD, style.head);
    wear(ItemType::TOP, style.top);
    wear(ItemType::BOTTOM, style.bottom);
    const auto& own = player.userData->equipLook[int(ItemType::WEAPON)];
    wear(ItemType::WEAPON, style.weapon != 0 ? style.weapon : own ? own->id : 0);
    player.object.Find<DressedFigure>()->Dress(user, {.variant = isDoctor ? "Doctor" : ""});
    player.anim.Shape(static_cast<int>(type));
    if (auto* look = player.object.Find<DeathLook>()) look->Dress();
    if (type == StyleType::TURKEY) PlayEffect(player.object, "FoodSmoke", {0, 1, 0});
}
