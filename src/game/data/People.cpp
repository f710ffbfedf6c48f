#include "game/data/People.h"

#include <algorithm>

#include "game/data/TreasureNames.h"

using enum Person::LookAtPlayerType;

static constexpr Person people[] = {
    {.id = Person::Cat,
     .willLookAtPlayer = BODY,
     .bodyRadius = 0.6f,
     .heightOS = 16,
     .dialogInHostStory = true},
    {Person::Merchant, HEAD, 1.51f, 16, "Merchant", 41, 1},
    {Person::Chest, NONE, 1, 16},
    {Person::Telescope, NONE, 2.5f, 16, "Telescope", 13, 0, Found::PieceOfSky},
    {Person::Corgi, BODY, 1.07f, 12},
    {Person::CatCloud, HEADNOLIMIT, 1.7f, 20, "", 1, 0, Found::SoftPaws},
    {Person::Waterfall, NONE, 0, 8, "WaterfallSecret", 1, 0, Found::FishmanMask},
    {Person::Isil, HEAD, 1.5f, 24, "Isil", 26, 1, Found::MoonSpoon},
    {Person::Prophet, HEAD, 0.7f, 12, "Prophet", 32, 2, Found::GreatLuck},
    {Person::DarkKnight, HEAD, 0.7f, 18, "DarkKnight", 36, 1, Found::Cocoa},
    {Person::Altar, NONE, 0, 16, "AltarLine", 1, 0, 0, true},
    {Person::UniverseKnight, BODY, 0.7f, 18, "UniverseKnight", 31, 1},
    {Person::Vahaya, HEAD, 0.7f, 12, "Vahaya", 26, 1, Found::Shawl},
};

std::span<const Person> AllPeople() { return people; }

const Person* FindPerson(std::int32_t id) {
    if (id == Person::MerchantOfLake) id = Person::Merchant;
    if (id == Person::ChestOfLake) id = Person::Chest;
    const auto* person = std::ranges::find(people, id, &Person::id);
    return person == std::end(people) ? nullptr : person;
}

bool IsGift(std::int32_t treasure) {
    return treasure != 0 && std::ranges::count(people, treasure, &Person::gift) > 0;
}

int SetDialogLoopCount(Storage& storage, const Person& person, bool isTest) {
    if (!*person.counter) return 0;
    const int visit = storage.GetInt(person.counter, 0);
    const int first = isTest ? 0 : person.again;
    storage.SetInt(person.counter, visit + 1 < person.visits ? visit + 1 : first);
    return visit;
}
