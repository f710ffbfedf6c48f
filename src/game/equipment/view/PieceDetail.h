#pragma once
#include "game/data/StructUser.h"

class App;

// All about a piece of the signed-in player's, who puts it on or takes it off and sees to its gems.
void ShowMyPiece(App& app, const LookItem& piece);

// All about what another player wears. It can only be looked at.
void ShowPieceOf(App& app, const LookItem& piece, const StructUser& owner);

void ShowMyGem(App& app, const LookItem& gem);
