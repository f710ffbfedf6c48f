#include "game/battle/npcs/view/NPCView.h"

#include "engine/anim/Animator.h"
#include "engine/anim/StateMachines.h"
#include "engine/screen/3d/Models.h"
#include "game/battle/fighters/view/EnemyAppearances.h"
#include "game/battle/fighters/view/Gaze.h"
#include "game/battle/rooms/Level.h"
#include "game/data/NPCs.h"

static const char* GetStateMachineName(const Object& npc) {
    const NPCData* npcData = GetNPCData(npc);
    if (npcData && npcData->id == NPCData::Chest) return "chest";
    return npcData && npcData->id == NPCData::Telescope ? "503" : "npc";
}

void ShowNPC(Object& npc) {
    npc.Add<Animator>(npc.app.Get<StateMachines>().Get(GetStateMachineName(npc)));
    if (!TryAddDressedFigure(npc))
        npc.Add<ModelRenderer>(npc.app.Get<Models>().Get(Models::Character, npc.name));
    npc.Add<Gaze>();
}
