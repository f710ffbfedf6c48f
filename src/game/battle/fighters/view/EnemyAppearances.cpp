#include "game/battle/fighters/view/EnemyAppearances.h"

#include "engine/core/Archive.h"
#include "engine/core/Tokenizer.h"
#include "engine/screen/3d/Palette.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/view/DressedFigure.h"

static StructAvatar ReadAvatar(Tokenizer& line) {
    StructAvatar avatar;
    for (std::int32_t* part :
         {&avatar.hair, &avatar.hairColor, &avatar.eye, &avatar.eyeColor, &avatar.skinColor})
        *part = static_cast<std::int32_t>(line.NextNumber());
    return avatar;
}

static SpecialVisual ReadOdd(const std::string& name) {
    for (const records::Enumerator& look : records::enumeratorsOf<SpecialVisual>)
        if (look.name == name) return static_cast<SpecialVisual>(look.value);
    throw ContentError("unknown special visual " + name);
}

static void ReadBar(Tokenizer& line, EnemyAppearance& look) {
    look.barPosition = static_cast<int>(line.NextNumber());
    if (!line.Take("of")) throw ContentError("expected: bar NUMBER of COUNT");
    look.barCount = static_cast<int>(line.NextNumber());
    if (look.barCount > 4) throw ContentError("there can be at most four bars");
    if (look.barPosition < 1 || look.barPosition > look.barCount)
        throw ContentError("the number of a bar must be from 1 to their count");
}

static void ReadTrait(Tokenizer& line, EnemyAppearance& look) {
    const std::string word = line.Next();
    if (word == "wears") {
        look.suit = static_cast<int>(line.NextNumber());
        look.hasBottom = line.Take("bottom");
        look.hasWeapon = line.Take("weapon");
    } else if (word == "face") {
        look.avatar = ReadAvatar(line);
    } else if (word == "bar") {
        ReadBar(line, look);
    } else if (word == "camera") {
        look.cameraHeight = line.NextFloat();
    } else if (word == "effects") {
        look.effectSuffix = line.Next();
    } else if (word == "odd") {
        look.specialVisual = ReadOdd(line.Next());
    } else {
        throw ContentError("unknown keyword " + word);
    }
}

EnemyAppearances::EnemyAppearances(const std::filesystem::path& file) {
    ForEachLine(file, [this](Tokenizer& line) {
        EnemyAppearance& look = looks[line.Next()];
        while (!line.Done()) ReadTrait(line, look);
    });
}

const EnemyAppearance& EnemyAppearances::Get(const Object& being) const {
    static const EnemyAppearance usual;
    const auto found = looks.find(being.name);
    return found == looks.end() ? usual : found->second;
}

glm::vec3 SlashColourOf(const Object& enemy) {
    int weapon = enemy.app.Get<EnemyAppearances>().Get(enemy).suit;
    if (const StructUser* recorded = enemy.Find<Character>()->GetEquipmentOwner())
        if (const auto& own = recorded->equipLook[int(ItemType::WEAPON)]) weapon = own->id;
    const LookMeta* look = enemy.app.Get<Tables>().GetLook(weapon, ItemType::WEAPON);
    return look ? FromHex(look->slashColor) : glm::vec3(1);
}

bool TryAddDressedFigure(Object& object) {
    const EnemyAppearance& look = object.app.Get<EnemyAppearances>().Get(object);
    if (look.suit == 0) return false;
    StructUser user;
    const auto wear = [&](ItemType type) {
        user.equipLook.Set(int(type), LookItem{.id = look.suit, .typeItem = type});
    };
    wear(ItemType::HEAD);
    wear(ItemType::TOP);
    if (look.hasBottom) wear(ItemType::BOTTOM);
    if (look.hasWeapon) wear(ItemType::WEAPON);
    std::optional<EquippedItems> worn = GetEquippedItems(user, object.app.Get<Tables>());
    if (!worn) throw ContentError(object.name + " wears an item that is not in the tables");
    if (!look.hasWeapon) worn->weapon = 0;
    auto& figure = object.Add<DressedFigure>(Models::Character, object.name);
    if (!figure.Dress(*worn, look.avatar ? &*look.avatar : nullptr))
        throw ContentError(object.name + " wears an item that has no model");
    return true;
}
