#include "game/battle/fighters/view/DressedPeople.h"

#include <algorithm>

#include "engine/core/Archive.h"
#include "engine/screen/stage/Palette.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/view/DressedFigure.h"

namespace {

struct Person {
    const char* id;
    int suit;
    bool hasBottom, hasWeapon;
    std::optional<StructAvatar> avatar;  // none: the face is covered
};
const Person people[] = {
    {"104", 3, true, true, {}},
    {"106", 4, true, true, {}},
    {"107", 5, false, false, StructAvatar{2, 8, 3, 1, 2}},
    {"116", 9, true, true, StructAvatar{9, 1, 3, 1, 2}},
    {"122", 10, true, true, StructAvatar{9, 1, 3, 1, 2}},
    {"128", 15, true, true, StructAvatar{8, 8, 3, 1, 2}},
    {"140", 20, true, true, StructAvatar{8, 4, 1, 2, 2}},
    {"509", 17, false, false, StructAvatar{3, 1, 1, 1, 1}},
    {"510", 7, false, false, {}},
    {"511", 16, true, false, {}},
    {"513", 13, true, false, StructAvatar{1, 5, 8, 2, 5}},
    {"514", 14, true, false, StructAvatar{1, 7, 1, 1, 1}},
};

}  // namespace

static constexpr int knightsSword = 3;  // the dragon knight's own: no player's clothes fit it

static const Person* PersonOf(const Object& object) {
    return std::ranges::find(people, object.name, &Person::id);
}

glm::vec3 SlashColourOf(const Object& enemy) {
    const Person* person = PersonOf(enemy);
    int weapon = person == std::end(people) ? knightsSword : person->suit;
    if (const StructUser* recorded = enemy.Find<Character>()->Wearer())
        if (const auto& own = recorded->equipLook[int(ItemType::WEAPON)]) weapon = own->id;
    const LookMeta* look = enemy.app.Get<Tables>().GetLook(weapon, ItemType::WEAPON);
    return look ? FromHex(look->slashColor) : glm::vec3(1);
}

bool DressByName(Object& object) {
    const Person* person = PersonOf(object);
    if (person == std::end(people)) return false;
    StructUser user;
    const auto wear = [&](ItemType type) {
        user.equipLook.Set(int(type), LookItem{.id = person->suit, .typeItem = type});
    };
    wear(ItemType::HEAD);
    wear(ItemType::TOP);
    if (person->hasBottom) wear(ItemType::BOTTOM);
    if (person->hasWeapon) wear(ItemType::WEAPON);
    std::optional<Worn> worn = WornBy(user, object.app.Get<Tables>());
    if (!worn) throw ContentError(object.name + " wears what the tables lack");
    if (!person->hasWeapon) worn->weapon = 0;
    auto& figure = object.Add<DressedFigure>(Models::Character, person->id);
    if (!figure.Dress(*worn, person->avatar ? &*person->avatar : nullptr))
        throw ContentError(object.name + " wears what has no model");
    return true;
}
