#include "game/battle/rooms/view/PersonView.h"

#include "engine/anim/Machines.h"
#include "engine/screen/stage/Models.h"
#include "game/battle/enemies/view/EnemyLooks.h"
#include "game/battle/fighters/view/Gaze.h"
#include "game/battle/rooms/Level.h"
#include "game/data/People.h"

static const char* MachineOf(const Object& npc) {
    const NPCData* person = PersonOf(npc);
    if (person && person->id == NPCData::Chest) return "chest";
    return person && person->id == NPCData::Telescope ? "503" : "npc";
}

void ShowNPC(Object& person) {
    person.Add<Animator>(person.app.Get<StateMachines>().Get(MachineOf(person)));
    if (!TryAddDressedFigure(person))
        person.Add<ModelRenderer>(person.app.Get<Models>().Get(Models::Character, person.name));
    person.Add<Gaze>();
}
