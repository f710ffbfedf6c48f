#pragma once
#include "game/data/StructUser.h"

class App;

// Opens an alert about an item of the signed-in player. They can equip or unequip it there, and
// change its gems.
void ShowMyPiece(App& app, const LookItem& piece);

// Opens an alert about an equipped item of another player, without any actions.
void ShowPieceOf(App& app, const LookItem& piece, const StructUser& owner);

void ShowMyGem(App& app, const LookItem& gem);
