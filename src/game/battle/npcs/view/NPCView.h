#pragma once
class Object;

// Adds the model and the animations of an NPC to its object, whose name must be the id of the NPC.
void ShowNPC(Object& npc);
