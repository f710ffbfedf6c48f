#pragma once
#include "game/data/Guild.h"
#include "game/kit/view/UiKit.h"

// What the screens around guilds have in common.

// The name sparkles while the guild has its monthly card.
void ShowGuildName(Label& label, const Guild& guild);

// Title of a card, in its top left corner.
Label& AddCardTitle(Rect& card, const std::string& text);
