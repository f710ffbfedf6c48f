/*
 * Dresses a fighter in a costume by filling a temporary user with just the avatar and the items of
 * one table row, and handing that user to the DressedFigure. The equipment owner's own data is
 * only read, so dressing from it again brings the real clothes back. The animation shape, a statue
 * of a dead player and the smoke of the turkey follow once the new clothes are on.
 */
#include "game/battle/fighters/view/Style.h"

#include <algorithm>

#include "engine/screen/3d/RunningEffect.h"
#include "game/battle/fighters/Anim.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/view/DeathView.h"
#include "game/battle/fighters/view/DressedFigure.h"
#include "game/data/LookItem.h"
#include "game/data/StructUser.h"

namespace {

struct Style {
    StyleType type;
    // Ids of the costume's items. 0 means no head item, a plain top or bottom, and the player's own
    // weapon.
    std::int32_t head, top, bottom, weapon;
};
constexpr Style styles[] = {{StyleType::DEFAULT, 0, 0, 0, 0},
                            {StyleType::FISHMAN, 11, 11, 11, 0},
                            {StyleType::ACHILLES, 12, 12, 12, 8},
                            {StyleType::TURKEY, 23, 23, 0, 0},
                            {StyleType::PATIENT, 0, 1, 1, 1}};

}  // namespace

void ChangeCostume(Character& fighter, StyleType type, bool isDoctor) {
    // Both types share one table row and one animation shape, so the type is replaced before the
    // lookup and before Shape.
    if (type == StyleType::FISHMANFRIEND) type = StyleType::FISHMAN;
    const auto* found = std::ranges::find(styles, type, &Style::type);
    // A type without a row gets the first row, which therefore has to stay the plain one.
    const Style& style = found == std::end(styles) ? styles[0] : *found;
    const StructUser& originalUser = *fighter.GetEquipmentOwner();
    StructUser user;
    user.avatar = originalUser.avatar;
    const auto equip = [&user](ItemType type, std::int32_t itemId) {
        if (itemId != 0) user.equipLook.Set(int(type), LookItem{.id = itemId, .typeItem = type});
    };
    equip(ItemType::HEAD, style.head);
    equip(ItemType::TOP, style.top);
    const auto getOwnItemId = [&originalUser](ItemType type) {
        const auto& piece = originalUser.equipLook[int(type)];
        return piece ? piece->id : 0;
    };
    const bool keepsOwnItems = !fighter.IsPlayer();
    // For TURKEY, whose bottom is 0, a player gets a plain bottom while a boss keeps its own.
    equip(ItemType::BOTTOM,
          style.bottom == 0 && keepsOwnItems ? getOwnItemId(ItemType::BOTTOM) : style.bottom);
    // For ACHILLES a player holds weapon 8 and a boss its own weapon; for TURKEY both keep their
    // own.
    equip(ItemType::WEAPON,
          style.weapon == 0 || keepsOwnItems ? getOwnItemId(ItemType::WEAPON) : style.weapon);
    fighter.object.Find<DressedFigure>()->Dress(user, {.variant = isDoctor ? "Doctor" : ""});
    fighter.anim.Shape(static_cast<int>(type));
    if (auto* deathView = fighter.object.Find<DeathView>()) deathView->UpdateStatueOfDeadPlayer();
    if (type == StyleType::TURKEY) PlayEffect(fighter.object, "FoodSmoke", {0, 1, 0});
}
