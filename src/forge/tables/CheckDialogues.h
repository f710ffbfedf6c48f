#pragma once
#include "game/data/Dialogues.h"

// Returns mistakes in dialogues, such as unknown commands and texts that do not fit into the speech
// bubble.
std::vector<std::string> CheckDialogues(const Dialogues& dialogues);
