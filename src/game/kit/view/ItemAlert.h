#pragma once
#include <functional>

#include "game/data/StructUser.h"

class App;

// All about a piece: the player's own if they have it, else as it would begin.
void ShowLookItemInfoAlert(App& app, const LookItem& piece, const std::string& button = "好",
                           std::function<void()> onClick = {});

bool ItemHasGot(const StructUser& user, const LookItem& piece);
