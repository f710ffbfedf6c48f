#include "game/battle/rooms/view/PersonView.h"

#include "engine/anim/Machines.h"
#include "engine/screen/stage/Models.h"
#include "game/battle/enemies/view/EnemyLooks.h"
#include "game/battle/fighters/view/Gaze.h"

static const char* MachineOf(const std::string& id) {
    if (id == "502" || id == "507") return "chest";
    return id == "503" ? "503" : "npc";
}

void ShowPerson(Object& person) {
    person.Add<Animator>(person.app.Get<Machines>().Get(MachineOf(person.name)));
    if (!DressByName(person))
        person.Add<Figure>(person.app.Get<Models>().Get(Models::Character, person.name));
    person.Add<Gaze>();
}
