#include "game/battle/fighters/view/EnemyAppearances.h"

#include "engine/core/Archive.h"
#include "engine/core/Tokenizer.h"
#include "engine/screen/3d/Palette.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/view/DressedFigure.h"
#include "game/data/EquipmentRows.h"
#include "game/data/StructUser.h"
#include "game/data/Tables.h"

static StructAvatar ReadAvatar(Tokenizer& line) {
    StructAvatar avatar;
    for (std::int32_t* field :
         {&avatar.hair, &avatar.hairColor, &avatar.eye, &avatar.eyeColor, &avatar.skinColor})
        *field = static_cast<std::int32_t>(line.ReadNextNumber());
    return avatar;
}

static SpecialVisual ReadVisualUniqueToOneEnemy(const std::string& name) {
    for (const records::Enumerator& visual : records::enumeratorsOf<SpecialVisual>)
        if (visual.name == name) return static_cast<SpecialVisual>(visual.value);
    throw ContentError("unknown special visual \"" + name +
                       "\" after \"odd\"; the enum SpecialVisual lists them");
}

static void ReadHealthBar(Tokenizer& line, EnemyAppearance& appearance) {
    appearance.healthBarPosition = static_cast<int>(line.ReadNextNumber());
    if (!line.SkipIfNext("of"))
        throw ContentError(
            "a health bar needs the form \"bar NUMBER of COUNT\", such as \"bar 1 of 2\" for the "
            "first of two bosses that fight together");
    appearance.healthBarCount = static_cast<int>(line.ReadNextNumber());
    if (appearance.healthBarCount > 4)
        throw ContentError("in \"bar NUMBER of COUNT\", COUNT can be at most 4");
    if (appearance.healthBarPosition < 1 ||
        appearance.healthBarPosition > appearance.healthBarCount)
        throw ContentError("in \"bar NUMBER of COUNT\", NUMBER must be from 1 to COUNT");
}

static void ReadAppearanceTrait(Tokenizer& line, EnemyAppearance& appearance) {
    const std::string keyword = line.Next();
    if (keyword == "wears") {
        appearance.suitId = static_cast<int>(line.ReadNextNumber());
        appearance.hasBottomClothes = line.SkipIfNext("bottom");
        appearance.wieldsWeapon = line.SkipIfNext("weapon");
    } else if (keyword == "face") {
        appearance.avatar = ReadAvatar(line);
    } else if (keyword == "bar") {
        ReadHealthBar(line, appearance);
    } else if (keyword == "camera") {
        appearance.cameraHeight = line.ReadNextFloat();
    } else if (keyword == "effects") {
        appearance.effectSuffix = line.Next();
    } else if (keyword == "odd") {
        appearance.specialVisual = ReadVisualUniqueToOneEnemy(line.Next());
    } else {
        throw ContentError("unknown keyword \"" + keyword + "\"");
    }
}

EnemyAppearances::EnemyAppearances(const std::filesystem::path& file) {
    ForEachLine(file, [this](Tokenizer& line) {
        EnemyAppearance& appearance = appearances[line.Next()];
        while (!line.IsAtEnd()) ReadAppearanceTrait(line, appearance);
    });
}

const EnemyAppearance& EnemyAppearances::Get(const Object& enemy) const {
    static const EnemyAppearance defaultAppearance;
    const auto found = appearances.find(enemy.name);
    return found == appearances.end() ? defaultAppearance : found->second;
}

glm::vec3 GetSlashColour(const Object& enemy) {
    int weaponId = enemy.app.Get<EnemyAppearances>().Get(enemy).suitId;
    if (const StructUser* recorded = enemy.Find<Character>()->GetEquipmentOwner())
        if (const auto& recordedWeapon = recorded->equipLook[int(ItemType::WEAPON)])
            weaponId = recordedWeapon->id;
    const LookMeta* weaponData = enemy.app.Get<Tables>().GetLook(weaponId, ItemType::WEAPON);
    return weaponData ? ParseHexColour(weaponData->slashColor) : glm::vec3(1);
}

bool TryAddDressedFigure(Object& object) {
    const EnemyAppearance& appearance = object.app.Get<EnemyAppearances>().Get(object);
    if (appearance.suitId == 0) return false;
    StructUser user;
    const auto equip = [&](ItemType type) {
        user.equipLook.Set(int(type), LookItem{.id = appearance.suitId, .typeItem = type});
    };
    equip(ItemType::HEAD);
    equip(ItemType::TOP);
    if (appearance.hasBottomClothes) equip(ItemType::BOTTOM);
    if (appearance.wieldsWeapon) equip(ItemType::WEAPON);
    std::optional<EquippedItems> equipped = GetEquippedItems(user, object.app.Get<Tables>());
    if (!equipped)
        throw ContentError("enemy or NPC " + object.name +
                           " wears an item that is not in the tables");
    if (!appearance.wieldsWeapon) equipped->weapon = 0;
    auto& figure = object.Add<DressedFigure>(Models::Character, object.name);
    if (!figure.Dress(*equipped, appearance.avatar ? &*appearance.avatar : nullptr))
        throw ContentError("enemy or NPC " + object.name + " wears an item that has no model");
    return true;
}
