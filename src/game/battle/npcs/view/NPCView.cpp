#include "game/battle/npcs/view/NPCView.h"

#include "engine/anim/StateMachines.h"
#include "engine/screen/3d/Models.h"
#include "game/battle/fighters/view/EnemyAppearances.h"
#include "game/battle/fighters/view/Gaze.h"
#include "game/battle/rooms/Level.h"
#include "game/data/NPCs.h"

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
