#include "game/battle/enemies/view/EnemyLooks.h"

#include "engine/core/Archive.h"
#include "engine/core/Words.h"
#include "engine/screen/stage/Palette.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/view/DressedFigure.h"

static StructAvatar ReadAvatar(Words& line) {
    StructAvatar avatar;
    for (std::int32_t* part :
         {&avatar.hair, &avatar.hairColor, &avatar.eye, &avatar.eyeColor, &avatar.skinColor})
        *part = static_cast<std::int32_t>(line.Number());
    return avatar;
}

static OddLook ReadOdd(const std::string& name) {
    for (const records::Enumerator& look : records::enumeratorsOf<OddLook>)
        if (look.name == name) return static_cast<OddLook>(look.value);
    throw ContentError("no enemy looks like " + name);
}

static void ReadBar(Words& line, EnemyLook& look) {
    look.bar = static_cast<int>(line.Number());
    if (!line.Take("of")) throw ContentError("of how many bars?");
    look.bars = static_cast<int>(line.Number());
    if (look.bars > 4) throw ContentError("there is room for four bars");
    if (look.bar < 1 || look.bar > look.bars) throw ContentError("no such place among these bars");
}

static void ReadTrait(Words& line, EnemyLook& look) {
    const std::string word = line.Next();
    if (word == "wears") {
        look.suit = static_cast<int>(line.Number());
        look.hasBottom = line.Take("bottom");
        look.hasWeapon = line.Take("weapon");
    } else if (word == "face") {
        look.avatar = ReadAvatar(line);
    } else if (word == "bar") {
        ReadBar(line, look);
    } else if (word == "camera") {
        look.cameraHeight = line.Float();
    } else if (word == "effects") {
        look.effects = line.Next();
    } else if (word == "odd") {
        look.odd = ReadOdd(line.Next());
    } else {
        throw ContentError("unknown word " + word);
    }
}

EnemyLooks::EnemyLooks(const std::filesystem::path& file) {
    ReadLines(file, [this](Words& line) {
        EnemyLook& look = looks[line.Next()];
        while (!line.Done()) ReadTrait(line, look);
    });
}

const EnemyLook& EnemyLooks::Of(const Object& being) const {
    static const EnemyLook usual;
    const auto found = looks.find(being.name);
    return found == looks.end() ? usual : found->second;
}

glm::vec3 SlashColourOf(const Object& enemy) {
    int weapon = enemy.app.Get<EnemyLooks>().Of(enemy).suit;
    if (const StructUser* recorded = enemy.Find<Character>()->Wearer())
        if (const auto& own = recorded->equipLook[int(ItemType::WEAPON)]) weapon = own->id;
    const LookMeta* look = enemy.app.Get<Tables>().GetLook(weapon, ItemType::WEAPON);
    return look ? FromHex(look->slashColor) : glm::vec3(1);
}

bool DressByName(Object& object) {
    const EnemyLook& look = object.app.Get<EnemyLooks>().Of(object);
    if (look.suit == 0) return false;
    StructUser user;
    const auto wear = [&](ItemType type) {
        user.equipLook.Set(int(type), LookItem{.id = look.suit, .typeItem = type});
    };
    wear(ItemType::HEAD);
    wear(ItemType::TOP);
    if (look.hasBottom) wear(ItemType::BOTTOM);
    if (look.hasWeapon) wear(ItemType::WEAPON);
    std::optional<Worn> worn = WornBy(user, object.app.Get<Tables>());
    if (!worn) throw ContentError(object.name + " wears what the tables lack");
    if (!look.hasWeapon) worn->weapon = 0;
    auto& figure = object.Add<DressedFigure>(Models::Character, object.name);
    if (!figure.Dress(*worn, look.avatar ? &*look.avatar : nullptr))
        throw ContentError(object.name + " wears what has no model");
    return true;
}
