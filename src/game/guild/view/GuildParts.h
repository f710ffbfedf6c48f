#pragma once
#include "game/data/Guild.h"
#include "game/ui/view/Screen.h"

// What the screens around guilds have in common.

// The name sparkles while the guild has its monthly card.
void ShowGuildName(Label& label, const Guild& guild);

// Ends a page of the player's own guild once they are in it no more, and says so.
void CloseOnGuildExit(Screen& page);

// Title of a card, in its top left corner.
Label& AddCardTitle(Rect& card, const std::string& text);
