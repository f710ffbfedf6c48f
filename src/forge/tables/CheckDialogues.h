#pragma once
#include "game/data/Dialogues.h"

// Checks that texts fit into the speech bubble, that commands exist, and that each NPC has a text
// for each visit. Returns one line per mistake.
std::vector<std::string> CheckDialogues(const Dialogues& dialogues);
