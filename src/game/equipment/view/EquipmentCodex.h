#pragma once

class App;

// Shows all suits, and which of their items the player owns. Except for DEX, the types are rewards:
// the panel then shows only the legendary suits, and the player selects one item.
enum class CodexPurpose { DEX, CUMULATIVE, LEVELREWARD, SEASONALRANKREWARD };

// `level` and `seasonalBattle` say which reward of a reward track the player claims.
void ShowEquipmentCodex(App& app, CodexPurpose type = CodexPurpose::DEX, int level = 0,
                        int seasonalBattle = 0);
