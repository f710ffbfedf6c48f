#include "game/levels/view/PersonView.h"

#include "game/combat/view/DressedFigure.h"

namespace {

struct Dressed {
    const char* id;
    int suit;
    bool hasBottom;
    std::optional<StructAvatar> avatar;  // none: the face is covered
};
const Dressed dressedPeople[] = {
    {"509", 17, false, StructAvatar{3, 1, 1, 1, 1}},
    {"510", 7, false, {}},
    {"511", 16, true, {}},
    {"513", 13, true, StructAvatar{1, 5, 8, 2, 5}},
    {"514", 14, true, StructAvatar{1, 7, 1, 1, 1}},
};

}  // namespace

static const Dressed* FindDressed(const std::string& id) {
    for (const Dressed& dressed : dressedPeople)
        if (dressed.id == id) return &dressed;
    return nullptr;
}

static void Dress(Object& person, const Dressed& dressed) {
    StructUser user;
    const auto wear = [&](ItemType type) {
        user.equipLook.Set(int(type), LookItem{.id = dressed.suit, .typeItem = type});
    };
    wear(ItemType::HEAD);
    wear(ItemType::TOP);
    if (dressed.hasBottom) wear(ItemType::BOTTOM);
    std::optional<Worn> worn = WornBy(user, person.app.Get<Tables>());
    if (!worn) return;
    worn->weapon = 0;
    person.Add<DressedFigure>(Models::Character, dressed.id)
        .Dress(*worn, dressed.avatar ? &*dressed.avatar : nullptr);
}

static const char* MachineOf(const std::string& id) {
    if (id == "502" || id == "507") return "chest";
    return id == "503" ? "503" : "npc";
}

void ShowPerson(Object& person) {
    const std::string& id = person.name;
    person.Add<Animator>(person.app.Get<Machines>().Get(MachineOf(id)));
    if (const Dressed* dressed = FindDressed(id)) return Dress(person, *dressed);
    person.Add<Figure>(person.app.Get<Models>().Get(Models::Character, id));
}
