#pragma once
#include "game/data/Guild.h"
#include "game/ui/view/Screen.h"

// Functions that several guild screens share.

// Shows the guild's name, which sparkles while the guild has its monthly card.
void ShowGuildName(Label& label, const Guild& guild);

// Closes a page of the player's own guild, with a message, when the player is no longer a member.
void CloseOnGuildExit(Screen& page);

Label& AddCardTitle(Rect& card, const std::string& text);
