#pragma once

class App;

// All suits, with the pieces of them that the player has. As a reward it offers the legendary ones,
// of which the player takes one piece.
enum class TypeEquipDex { DEX, CUMULATIVE, LEVELREWARD, SEASONALRANKREWARD };

// `level` and `seasonalBattle` tell which step of its track the reward is.
void ShowEquipDex(App& app, TypeEquipDex type = TypeEquipDex::DEX, int level = 0,
                  int seasonalBattle = 0);
