#pragma once

class App;

// Why the player opens the list of suits: to look at all of them, or to choose an item from the
// legendary suits as a reward.
enum class CodexPurpose {
    DEX,         // shows all suits, and which of their items the player owns
    CUMULATIVE,  // reward for the total amount of the player's purchases
    LEVELREWARD,
    SEASONALRANKREWARD
};

// Opens the list of suits. `level` is only needed for LEVELREWARD, and `seasonalBattle`, a number
// of ranked duels, only for SEASONALRANKREWARD.
void ShowEquipmentCodex(App& app, CodexPurpose type = CodexPurpose::DEX, int level = 0,
                        int seasonalBattle = 0);
