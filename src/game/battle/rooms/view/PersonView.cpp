#include "game/battle/rooms/view/PersonView.h"

#include "engine/anim/Machines.h"
#include "engine/screen/stage/Models.h"
#include "game/battle/enemies/view/EnemyLooks.h"
#include "game/battle/fighters/view/Gaze.h"
#include "game/battle/rooms/Level.h"
#include "game/data/People.h"

static const char* MachineOf(const Object& npc) {
    const Person* person = PersonOf(npc);
    if (person && person->id == Person::Chest) return "chest";
    return person && person->id == Person::Telescope ? "503" : "npc";
}

void ShowPerson(Object& person) {
    person.Add<Animator>(person.app.Get<Machines>().Get(MachineOf(person)));
    if (!DressByName(person))
        person.Add<Figure>(person.app.Get<Models>().Get(Models::Character, person.name));
    person.Add<Gaze>();
}
