#pragma once
#include "game/data/Dialogues.h"

// Whether texts fit, commands exist, and everyone has something to say at each visit. A line a
// fault.
std::vector<std::string> CheckDialogues(const Dialogues& dialogues);
