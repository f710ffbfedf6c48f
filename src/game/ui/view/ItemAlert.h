#pragma once
#include <functional>

#include "game/data/StructUser.h"

class Alert;
class App;

// All about a piece: the player's own if they have it, else as it would begin. Nothing opens for
// one of a later version.
Alert* ShowLookItemInfoAlert(App& app, const LookItem& piece, const std::string& button = "好",
                             std::function<void()> onClick = {});

// The piece as the player has it, worn or not; null when they don't.
const LookItem* FindOwnedItem(const StructUser& user, const LookItem& piece);
inline bool ItemHasGot(const StructUser& user, const LookItem& piece) {
    return FindOwnedItem(user, piece);
}
